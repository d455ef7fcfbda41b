/*
 * Gets the code of the Moments attached to a request into its project and tells the agent where it
 * lies. `prepareMoments` fetches and unpacks each one, then rewrites its attachment to carry the
 * folder and the whole asset. `momentFolders` and `momentsText` work out the same folders again
 * from the attachments alone, without looking at the disk. Since the folder name contains the
 * bundle's hash, a changed bundle gets a new folder, and one that is complete is not fetched
 * again.
 */
import type { Attachment } from '@vantora/studio-contracts/chat/attachment.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { mkdirInside } from '@vantora/system/files/insideProject.ts';
import { COMPLETE_MARKER, unpackSafely } from '@vantora/system/packs/unpackSafely.ts';
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import type { z } from 'zod';

import type { NewJob } from '@vantora/runs/jobTable.ts';
import { quote } from '@vantora/runs/prompt/quote.ts';
import { momentCopies } from '@vantora/runs/runFolders.ts';
import { type MomentBundles, answerMoment, momentAsset, unreachable } from './momentsRoute.ts';

type MomentAsset = z.infer<typeof momentAsset>;

const downloadMs = 60_000;

/** Beside the film: what the app fetches is no step of its history, and none of its media. */
const folderOf = ({ id, bundle }: MomentAsset): ProjectPath => `${momentCopies}/${id}/${bundle.sha256}`;

/** A page names the Moment in the path, and gives its bundle alone. */
function assetOf({ moment, path }: Attachment): MomentAsset | undefined {
  const id = /^moment:(.+)/.exec(path)?.[1];
  // Takes two shapes. A fresh attachment has a path like `moment:m1` and the bare bundle, so the
  // id comes from the path. One that `prepareMoments` has rewritten holds the whole asset, and its
  // path is a folder by then.
  return momentAsset.safeParse(moment?.bundle ? moment : { id, bundle: moment }).data;
}

/** Where the code of a request's Moments lies in its project, by their ids. */
export function momentFolders(attachments: readonly Attachment[]): Map<string, ProjectPath> {
  // Moments without a valid asset are passed over here; `prepareMoments` is where they are
  // refused.
  const assets = attachments.flatMap((one) => (one.kind === 'moment' && assetOf(one)) || []);
  return new Map(assets.map((asset) => [asset.id, folderOf(asset)]));
}

export function momentsText(attachments: readonly Attachment[]): string {
  const folders = [...momentFolders(attachments).values()];
  if (!folders.length) return '';
  return `Moments that the person has picked, each with its code and notes (REMIX.md): ${folders.map(quote).join(', ')}. Use the moment-film skill. Read these folders; never change them.`;
}

/** Puts a Moment's code into `folder`, unless it is there. */
export async function unpackMoment(asset: MomentAsset, folder: Folder, bundles: MomentBundles | undefined) {
  // The marker is what counts, not the folder itself: a folder without it is fetched and unpacked
  // again.
  if (existsSync(join(folder, COMPLETE_MARKER))) return;
  // One limit of 60 seconds spans the download and the unpacking, as both get this signal.
  const signal = timeLimit(downloadMs);
  const answer = await answerMoment(JSON.stringify(asset), bundles, signal);
  if (!answer.ok) throw new Refusal(((await answer.json()) as { error: string }).error);
  const scratch = await mkdtemp(join(tmpdir(), 'vna-moment-'));
  try {
    const archive = join(scratch, 'bundle.tar.gz');
    await writeFile(archive, new Uint8Array(await answer.arrayBuffer()));
    await mkdir(dirname(folder), { recursive: true });
    await unpackSafely(archive, folder, { name: 'this moment', compression: 'z', signal });
  } finally {
    // Runs after a failure too, so the downloaded archive does not stay behind in the system's
    // temporary folder.
    await rm(scratch, { recursive: true, force: true });
  }
}

/** Fetches the Moments of a request into its project. Without one of them the request is not taken, and can be sent again. */
export async function prepareMoments(
  { attachments = [], engine, projectPath }: Pick<NewJob, 'attachments' | 'engine' | 'projectPath'>,
  bundles: MomentBundles | undefined,
): Promise<Pick<NewJob, 'attachments' | 'notTaken'> | undefined> {
  // `undefined` tells the caller that there is nothing to change in the request.
  if (!attachments.some(({ kind }) => kind === 'moment')) return undefined;
  // Thrown outside the `try`, so it reaches the caller as a refusal and not as a `notTaken`
  // answer.
  if (!bundles) throw new Refusal('Moment downloads are not available in this session.');

  async function fetched(attachment: Attachment): Promise<Attachment> {
    if (attachment.kind !== 'moment') return attachment;
    const asset = assetOf(attachment);
    if (!asset) throw new Refusal('This moment is missing its remix files. Add it again.');
    const path = folderOf(asset);
    // The parent is made through `mkdirInside`, inside the project, and the last part of the path,
    // the hash, is left for the unpacking to fill.
    await unpackMoment(asset, join(await mkdirInside(projectPath, dirname(path)), basename(path)), bundles);
    return { ...attachment, path, moment: asset };
  }
  try {
    const ready: Attachment[] = [];
    // One after another, in the order of the request; the first failure ends the loop. Moments
    // unpacked before it stay on disk with their marker, so sending the request again does not
    // download them twice.
    for (const attachment of attachments) ready.push(await fetched(attachment));
    return { attachments: ready };
  } catch (failure) {
    const { message: detail, name } = failure as Error;
    const isNetwork = detail === unreachable || name === 'TimeoutError';
    // A refusal is worded for the person and shown as it is. The text of other errors goes into
    // `detail` alone.
    const message = isNetwork ? unreachable : failure instanceof Refusal ? detail : 'The Moment could not be unpacked.';
    return { notTaken: { kind: isNetwork ? 'network' : 'failed', engine, message, detail, notTaken: true } };
  }
}
