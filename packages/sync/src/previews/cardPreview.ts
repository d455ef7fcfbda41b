/*
 * Prepares a film's poster as a small JPEG, hands it to the service, and gets a stored preview
 * ready for display. The three functions do not call each other; the caller passes the image and
 * the answered name along. Making and fetching share one size limit, so a picture accepted here
 * also fits when it comes back.
 */
import type { ReadAccess } from '@vantora/account/access.ts';
import { signedInRequest } from '@vantora/account/signedInRequest.ts';
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { fetchJpeg } from '@vantora/system/http/fetchJpeg.ts';
import { readBody } from '@vantora/system/http/request.ts';
import { upload } from '@vantora/system/http/upload.ts';
import { openPicture } from '@vantora/system/pictures/openPicture.ts';
import { readFile, stat } from 'node:fs/promises';
import { z } from 'zod';
import { isStorageAddress } from '../transfers/storageAddress.ts';

const largestPosterBytes = 16 * 2 ** 20;
const largestPreviewBytes = 256 * 1024;
const mostPixels = 16_000_000;
const side = 480;

/** A film's poster for a card of the cloud; null where there is none that shows the film as it is. */
export async function cardPreviewImage(poster: string, editedAt: Epoch | undefined): Promise<Buffer | null> {
  // The size and time noted here are compared again after the read.
  const before = await unlessMissing(stat(poster));
  // A poster older than the last edit would show a former state of the film; one of exactly the
  // same time is accepted. No edit time also means no picture.
  if (!before || before.size > largestPosterBytes || !editedAt || before.mtimeMs < editedAt) return null;
  const bytes = await readFile(poster);
  // A change of size or time during the read could leave bytes of two versions mixed, so they are
  // dropped.
  const after = await stat(poster);
  if (after.size !== before.size || after.mtimeMs !== before.mtimeMs) return null;
  // The longer side becomes at most 480: 1920 by 1080 gives 480 by 270, while 300 by 200 stays.
  // White goes behind transparent parts, which JPEG cannot hold.
  const picture = (await openPicture(bytes, { limitInputPixels: mostPixels }))
    .rotate()
    .resize({ width: side, height: side, fit: 'inside', withoutEnlargement: true })
    .flatten({ background: '#ffffff' });
  const made = await picture.jpeg({ quality: 80 }).toBuffer();
  return made.length > largestPreviewBytes ? null : made;
}

/**
 * The upload address must pass `isStorageAddress` before any bytes are sent to it.
 */
const intake = z.object({
  data: z.object({
    upload_id: z.string(),
    upload_url: z.string().refine(isStorageAddress),
    headers: z.record(z.string(), z.string()).default({}),
  }),
});

/** Answers the name under which the service has the picture, for the snapshot that it belongs to. */
export async function uploadCardPreview(access: ReadAccess, space: string, image: Buffer): Promise<string> {
  // Works in two steps: the service is told purpose, type and size and answers with an address,
  // then the bytes go there.
  const ask = signedInRequest({ access, host: 'zentrikApi', timeoutMs: 30_000, tag: 'sync-preview' });
  const order = { purpose: 'vantora.composition_preview', content_type: 'image/jpeg', size_bytes: image.length };
  const { response } = await ask('POST', '/v2/uploads', order, { headers: { 'X-Space-Id': space } });
  // An empty body is read as "null", which fails the schema and ends in the refusal below instead
  // of a syntax error.
  const told = intake.safeParse(JSON.parse(String(await readBody(response, 65_536)) || 'null')).data;
  if (!response.ok || !told) throw new Error('preview intake refused');
  const { headers, upload_id, upload_url } = told.data;
  const status = await upload(upload_url, image, { headers });
  if (status >= 300) throw new Error('preview intake refused');
  // Reached only after the bytes have arrived, so the name never stands for an upload that was
  // refused.
  return upload_id;
}

/** A card's picture with an address that pages may show. */
export async function previewForCard<Preview extends { url: string; expiresAt: string }>(
  preview: Preview | null,
): Promise<Preview | null> {
  // Written as a negated comparison so that an unreadable date, which parses to NaN, counts as
  // expired.
  if (!preview || !(Date.parse(preview.expiresAt) > Date.now())) return null;
  return { ...preview, url: await fetchJpeg(preview.url, largestPreviewBytes) };
}
