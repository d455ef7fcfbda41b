/*
 * Polls the scan of a brand kit until it ends or an hour has passed, and words the outcome for an
 * agent. followScan answers failures as a result with status unknown instead of throwing them;
 * scanNotice makes one sentence of such a result, or of an error that came in its place.
 */
import type { KitClient } from '@vantora/brands/client/kitClient.ts';
import { kitView } from '@vantora/brands/kitView.ts';
import { setTimeout as wait } from 'node:timers/promises';

const longestMs = 60 * 60_000;

type ScanState = { status: string; detail?: string | undefined };

export interface ScanEnd {
  kitId: string;
  jobId: string;
  scan: ScanState;
  note?: string;
  kits?: object[];
}

interface Followed {
  client: Pick<KitClient, 'job' | 'read'>;
  kitId: string;
  jobId: string;
  everyMs?: number;
  assertRunning: () => void;
}

/** Waits until a kit has been read from its website, for an hour at most. */
export async function followScan({ assertRunning, client, everyMs = 3000, jobId, kitId }: Followed): Promise<ScanEnd> {
  const began = Date.now();
  try {
    for (;;) {
      const { detail, status } = await client.job(jobId);
      const isOver = ['done', 'failed', 'cancelled'].includes(status);
      // The time is looked at only after a status has been read, so a scan that takes too long is
      // answered with its latest status.
      if (isOver || Date.now() - began > longestMs) {
        // The kit is read only after a scan that is done; if that read fails, the answer is
        // unknown as well.
        const kits = status === 'done' ? [kitView(await client.read(kitId))] : undefined;
        return { kitId, jobId, scan: { status, ...(detail && { detail }) }, ...(kits && { kits }) };
      }
      await wait(everyMs);
      // What this throws is caught below too, so it ends the wait with status unknown.
      assertRunning();
    }
  } catch (failure) {
    return {
      ...{ kitId, jobId, scan: { status: 'unknown', detail: (failure as Error).message } },
      note: 'The kit was created, but its scan could not be read. Do not create it again; read_brand_kit or its page shows this kit.',
    };
  }
}

/** Told to an agent that has gone on meanwhile. */
export function scanNotice(name: string, end: { value: ScanEnd } | { error: unknown }): string {
  if ('error' in end)
    return `Desktop: the scan of the brand kit ${name} could not be read: ${(end.error as Error).message}`;
  const { kitId, scan } = end.value;
  const { detail = '', status } = scan;
  const kit = `the brand kit ${name} (kitId ${kitId})`;
  if (status === 'unknown')
    return `Desktop: ${kit} was created, but its scan could not be read: ${detail}. Do not create it again.`;
  if (status === 'done') return `Desktop: ${kit} is scanned; read_brand_kit shows what it found.`;
  if (status === 'failed' || status === 'cancelled')
    return `Desktop: the scan of ${kit} ended ${status}.${detail && ` ${detail}`}`;
  // followScan returns early only for the three final statuses or for unknown, so any other one
  // means that the hour has run out.
  return `Desktop: the scan of ${kit} is still going after an hour; its page shows it.`;
}
