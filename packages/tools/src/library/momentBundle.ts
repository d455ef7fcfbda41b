/*
 * Fetches the archive of a Moment for an agent's step and writes it to the one place in the
 * project that is allowed for it. The arguments are checked first, `answerMoment` then downloads
 * and verifies the bytes, and its error answers become exit codes.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { StepAnswer, StepRequest } from '@vantora/studio-contracts/runs/stepFiles.ts';
import { writeInside } from '@vantora/system/files/insideProject.ts';
import { realPathKey } from '@vantora/system/paths/pathKey.ts';
import { join, resolve } from 'node:path';

import { type MomentBundles, answerMoment, momentAsset } from './momentsRoute.ts';

/** The step "moment-bundle ID SHA256 BYTES DESTINATION": an agent's shell may have no network, and has no right to the library. */
export async function momentBundleStep(
  { args, cwd }: Pick<StepRequest, 'args' | 'cwd'>,
  project: string,
  bundles: MomentBundles | undefined,
  signal: AbortSignal,
): Promise<StepAnswer> {
  const [id, sha256, bytes, destination = ''] = args;
  const asset = momentAsset.safeParse({ id, bundle: { sha256, bytes: Number(bytes) } }).data;
  const path = `.vantora/refs/${asset?.id ?? '<id>'}.tar.gz`;
  // Both sides are compared as real path keys, so another spelling of the same place passes. The
  // write below uses `path`, not the agent's own text.
  if (!asset || args.length !== 4 || realPathKey(resolve(cwd, destination)) !== realPathKey(join(project, path))) {
    throw new Refusal(`moment-bundle: expected <id> <sha256> <bytes> ${path} from the project's folder`);
  }
  const answer = await answerMoment(JSON.stringify(asset), bundles, signal);
  if (!answer.ok) {
    const { error } = (await answer.json()) as { error: string };
    // Code 3 marks what the person may not have or is not connected to; other failures give 1.
    return { stdout: '', stderr: `${error}\n`, code: answer.status === 403 ? 3 : 1 };
  }
  const written = await writeInside(project, path, new Uint8Array(await answer.arrayBuffer()));
  return { stdout: `${written}\n`, stderr: '', code: 0 };
}
