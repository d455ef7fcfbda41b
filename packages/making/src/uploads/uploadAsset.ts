/*
 * Uploads a local file in three steps: it asks the service for a place, PUTs the bytes to the
 * address it is given, then reports the upload as complete and returns the asset id. The first and
 * last steps go through the payer under the same `by`; the PUT goes straight to that address. Only
 * the last step is tried again.
 */
import type { PaidBy, Payer } from '@vantora/account/paying/payer.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { request } from '@vantora/system/http/request.ts';
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { z } from 'zod';
import { readAnswer } from '../postJson.ts';
import { offlineWords, refusalWords } from '../refusalWords.ts';
import { trustedLink } from '../withDownload.ts';

const mostBytes = 200 * 1024 * 1024;
const uploadMs = 10 * 60_000;
const upload = z.object({
  upload_url: z.string(),
  upload_headers: z.record(z.string(), z.string()).catch({}),
  asset_id: z.string().regex(/^[\w-]{1,128}$/),
});

interface Upload {
  type: string;
  /** As the person knows it. */
  name: string;
  /** Whose it is: only they can have something made of it. */
  by: PaidBy;
  signal: AbortSignal;
  /** Where the service itself answers. */
  serviceAddress: () => Promise<string | undefined>;
  pausesMs?: readonly number[] | undefined;
}

/** Brings a file to the service, which makes something of it afterwards. Costs nothing. */
export async function uploadAsset(
  file: string,
  { by, name, pausesMs = [1000, 3000, 9000], serviceAddress, signal, type }: Upload,
  payer: Payer,
): Promise<string> {
  // This one size is checked, announced and sent as `content-length`, so the file must not change
  // until the upload is over. Exactly 209,715,200 bytes still pass.
  const { size } = await stat(file);
  if (size > mostBytes)
    throw new Refusal(`${name} is over 200 MB, more than Zentrik assets take in one file. Cut it shorter.`);

  // Returns the answer's data or throws a Refusal. `isBusy` marks those worth another try, among
  // them a successful status that came without data.
  async function ask(path: string, body: object) {
    const response = await payer.read({ path, method: 'POST', body, by, signal });
    if (!response) throw new Refusal('The account or API key changed. Try again.');
    const { data, error } = await readAnswer(response);
    if (response.ok && data) return data;
    const refused = refusalWords(response.status, error, by.payer === 'plan');
    throw Object.assign(new Refusal(refused.answer), { isBusy: refused.cause === 'busy' || response.ok });
  }

  const asked = { filename: 'clip', content_type: type, size_bytes: size };
  const place = upload.safeParse(await ask('/v3/assets/direct-uploads', asked)).data;
  const address = trustedLink(place?.upload_url, await serviceAddress());
  // An answer that doesn't fit the schema ends here too, before the file is opened.
  if (!place || !address) throw new Refusal(offlineWords);
  // The type and length come after the service's headers, so they win over entries spelled the
  // same. A streamed body needs `duplex: 'half'`.
  const sent = await request(address, {
    method: 'PUT',
    headers: { ...place.upload_headers, 'content-type': type, 'content-length': String(size) },
    body: createReadStream(file),
    duplex: 'half',
    redirect: 'error',
    signal,
    timeoutMs: uploadMs,
  }).catch((cause: unknown) => {
    signal.throwIfAborted();
    throw new Refusal("Zentrik didn't take the upload. Try again.", { cause });
  });
  await sent.body?.cancel();
  if (!sent.ok) throw new Refusal("Zentrik didn't take the upload. Try again.");
  for (let tries = 0; ; tries++) {
    try {
      await ask(`/v3/assets/${encodeURIComponent(place.asset_id)}/complete`, {});
      return place.asset_id;
    } catch (failure) {
      // By default the pauses are 1, 3 and 9 seconds; the fourth failure finds no pause and is
      // thrown. A failure that isn't busy is thrown at once.
      const pause = (failure as { isBusy?: boolean }).isBusy ? pausesMs[tries] : undefined;
      if (pause === undefined) throw failure;
      await wait(pause, undefined, { signal });
    }
  }
}
