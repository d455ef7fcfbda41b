import { upload } from '@vantora/system/http/upload.ts';
import type { ReviewClient } from '../client/reviewClient.ts';
import { ReviewFailed } from '../client/reviewFailed.ts';
import type { ReviewExport } from '../client/wire.ts';

const mostTries = 2;

/** "spent": the address has run out, and the service may give another one. */
type Outcome = 'sent' | 'refused' | 'spent' | 'offline';

export interface UploadParts {
  client: Pick<ReviewClient, 'completeExport' | 'readExport'>;
  /** Whether a film may be put there. */
  mayPutTo: (address: string) => boolean;
  /** How much the connection has taken. */
  onProgress: (bytes: number) => void;
  signal?: AbortSignal;
}

interface Film {
  file: string;
  size: number;
}

/** Brings the film to where the service wants it. One that has arrived before is not sent again. */
export async function uploadExport(
  projectId: string,
  made: ReviewExport,
  film: Film,
  { client, mayPutTo, onProgress, signal }: UploadParts,
): Promise<ReviewExport> {
  let now = made;
  for (let tries = 0; now.status === 'upload_pending' && now.upload && tries < mostTries; tries++) {
    const outcome = mayPutTo(now.upload.put_url) ? await put(now.upload, film, onProgress, signal) : 'refused';
    if (outcome === 'offline') throw new ReviewFailed(0, 'offline');
    if (outcome === 'refused') throw new ReviewFailed(502, 'storage_refused');
    if (outcome === 'sent') return client.completeExport(projectId, now.video_id);
    now = await client.readExport(projectId, now.video_id);
  }
  if (now.status === 'upload_pending') throw new ReviewFailed(410, 'upload_expired');
  return now;
}

async function put(
  { headers, put_url }: NonNullable<ReviewExport['upload']>,
  film: Film,
  onProgress: (bytes: number) => void,
  signal?: AbortSignal,
): Promise<Outcome> {
  try {
    const status = await upload(put_url, film, { headers, onProgress, ...(signal && { signal }) });
    if (status >= 200 && status < 300) return 'sent';
    console.warn('[review] upload refused:', status);
    if (status >= 500 || status === 429) return 'offline';
    return status === 403 || status === 410 ? 'spent' : 'refused';
  } catch (failure) {
    signal?.throwIfAborted();
    console.warn('[review] upload failed:', (failure as Error).name);
    return 'offline';
  }
}
