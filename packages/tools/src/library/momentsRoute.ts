import { Offline } from '@vantora/account/signedInRequest.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { readBody, type request } from '@vantora/system/http/request.ts';
import { createHash } from 'node:crypto';
import { z } from 'zod';

import { parseObject } from '@vantora/agents/parsers/parser.ts';

/** Where the code of Moments lies. `fetch` signs for the person, and refuses what they may not have. */
export interface MomentBundles {
  /** An address, or a path at the service that `fetch` asks. */
  base: string;
  fetch: typeof request;
}

/** The agent names what goes into an address that is asked for in the person's name. */
export const momentAsset = z.object({
  id: z.string().regex(/^[\dA-Za-z][\w-]{0,127}$/),
  bundle: z.object({
    sha256: z.string().regex(/^[\da-f]{64}$/),
    bytes: z
      .int()
      .min(1)
      .max(64 * 1024 * 1024),
  }),
});

export const unreachable = "The Moment's server can't be reached right now. Try again in a moment.";

const failed = (status: number, error: string) => Response.json({ error }, { status });

/** Hands an agent the archive of a Moment. It is code: none of it leaves before all of it is known to be the right one. */
export async function answerMoment(
  body: string,
  bundles: MomentBundles | undefined,
  signal: AbortSignal,
): Promise<Response> {
  const asset = momentAsset.safeParse(parseObject(body)).data;
  if (!asset) return failed(400, 'expected { id, bundle: { sha256, bytes } } as the library names it');
  if (!bundles)
    return failed(403, 'Moments come from the Vantora library, which this copy of the app is not connected to.');
  const { bytes, sha256 } = asset.bundle;
  const wrong = () => failed(502, 'The Moment did not download (the server sent another file than the library names).');
  try {
    const answer = await bundles.fetch(`${bundles.base.replace(/\/$/, '')}/${asset.id}/${sha256}.tar.gz`, { signal });
    if (!answer.ok || !answer.body) {
      await answer.body?.cancel();
      return failed(502, `The Moment did not download (the server answered ${answer.status}).`);
    }
    const archive = await readBody(answer, bytes, signal);
    if (archive.length !== bytes || createHash('sha256').update(archive).digest('hex') !== sha256) return wrong();
    return new Response(new Uint8Array(archive), { headers: { 'content-type': 'application/gzip' } });
  } catch (failure) {
    if (failure instanceof Offline) return failed(502, unreachable);
    if (failure instanceof Refusal) return failed(403, failure.message);
    const { name, reason } = failure as Error & { reason?: string };
    if (name !== 'RequestFailure') throw failure;
    return reason === 'too-large' ? wrong() : failed(502, unreachable);
  }
}
