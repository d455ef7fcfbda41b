/*
 * Uploads one file in three steps: the service grants an address, the bytes are put there, and a
 * finalize call tells how many have arrived. The ending and the file on disk are checked first, so
 * an unsuitable file costs no request. A failure at any step throws, and the upload id is given
 * back only when both byte counts agree.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { upload as put } from '@vantora/system/http/upload.ts';
import { markFailure } from '@vantora/system/reports/markFailure.ts';
import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { z } from 'zod';
import { BrandApiError } from '../client/brandApiError.ts';
import type { BrandCall } from '../client/brandCall.ts';
import { endingOf, type KitFileKind, type UploadKind, uploadKinds } from './uploadKinds.data.ts';

const granted = z.object({
  upload_id: z.string().min(1),
  put_url: z.string(),
  headers: z.record(z.string(), z.string()),
});
const finalized = z.object({ bytes: z.int() });
const unreadable = 'Brand kits gave an upload answer we cannot read.';

export interface UploadedFile {
  uploadId: string;
  name: string;
  file: string;
  contentType: string;
  size: number;
}

type Outcome = 'sent' | 'refused' | 'offline' | 'expired' | 'too-large';

/** Bytes of the person's leave only over a sealed line, or stay on this computer. */
function mayReceive(address: string): boolean {
  const { hostname = '', protocol = '' } = URL.canParse(address) ? new URL(address) : {};
  return protocol === 'https:' || (protocol === 'http:' && hostname === '127.0.0.1');
}

async function send(
  { headers, put_url: address }: z.output<typeof granted>,
  file: { file: string; size: number },
): Promise<Outcome> {
  if (!mayReceive(address)) return 'refused';
  try {
    const status = await put(address, file, { headers });
    if (status >= 200 && status < 300) return 'sent';
    // A 403 is taken for a grant that has run out. The difference survives only as the `reason` on
    // the marked failure; the person reads the same sentence for each outcome.
    return status === 403 ? 'expired' : status === 413 ? 'too-large' : 'refused';
  } catch (failure) {
    console.warn('[brand kits] upload failed:', (failure as Error).name);
    return 'offline';
  }
}

/** The service tells of itself; only an answer of another shape gets our own words. */
const readable = <Result>(asked: Promise<Result>) =>
  asked.catch((failure: unknown) => {
    // A 2xx status on a failure means that the request itself went well and its answer was the
    // trouble. Other failures pass through unchanged, so their codes can still be read further up.
    const isOdd = failure instanceof BrandApiError && failure.status >= 200 && failure.status < 300;
    throw isOdd ? new Refusal(unreadable, { cause: failure }) : failure;
  });

/** Sends a file to a kit's service. The kit knows nothing of it until an item is added for it. */
export async function uploadKitFile(
  call: BrandCall,
  kitId: string,
  kind: KitFileKind,
  file: string,
): Promise<UploadedFile> {
  const { refused, types, upload, uploads }: UploadKind = uploadKinds[kind];
  const ending = endingOf(file);
  // `Object.hasOwn` keeps inherited properties out: for a file named notes.constructor a plain
  // lookup would find a function where a content type belongs.
  const contentType = Object.hasOwn(types, ending) ? types[ending] : undefined;
  if (!contentType) throw new Refusal(refused);
  // Whatever goes wrong with `stat` ends in the one refusal below.
  const facts = await unlessMissing(stat(file)).catch(() => undefined);
  if (!facts) throw new Refusal('Could not read that file. Choose it again.');
  if (!facts.isFile()) throw new Refusal('Choose a file to upload.');

  const { size } = facts;
  const query = `brand_kit_id=${encodeURIComponent(kitId)}`;
  // For the kind `files`, clip.mp4 is ordered as video, and logo.png falls back to `upload`, which
  // is image.
  const order = { kind: uploads?.[ending] ?? upload, content_type: contentType, bytes: size };
  const grant = await readable(call(granted, 'POST', `/v1/brand/uploads?${query}`, order));
  const outcome = await send(grant, { file, size });
  if (outcome !== 'sent')
    throw markFailure(new Refusal('The file could not be uploaded. Choose it again to retry.'), {
      stage: 'upload',
      reason: outcome,
    });
  const route = `/v1/brand/uploads/${encodeURIComponent(grant.upload_id)}/finalize?${query}`;
  const { bytes } = await readable(call(finalized, 'POST', route));
  // Compared with the size measured before sending: 1000 bytes ordered and 998 finalized is a
  // refusal, and the caller gets no upload id to add an item with.
  if (bytes !== size) throw new Refusal('The whole file did not arrive. Choose it again to retry.');
  return { uploadId: grant.upload_id, name: basename(file), file, contentType, size };
}
