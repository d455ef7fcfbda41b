import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { isOver } from './kitRecord.ts';
import { readRecord } from './kitRecords.ts';

export interface ScanJob {
  job_id: string;
  status: string;
  /** From 0 to 100. */
  progress: number;
  detail: string | null;
  reason?: string | undefined;
}

interface Following {
  kitId: string;
  jobId: string;
  kit: BrandKit | null;
  /** When that was read; nothing when it could not be. */
  readAt: number | undefined;
  isCurrent: () => boolean;
  /** What has been learnt; it ends with a job that is over. */
  tell: (news: { job: ScanJob; kit: BrandKit | null; error: null } | { error: string }) => void;
}

const firstDelayMs = 1000;
const longestDelayMs = 8000;
const kitEveryMs = 2000;
const longestScanMs = 1_200_000;
const [troubleShownAt, givesUpAt] = [2, 6];
const trouble = "We can't hear how the scan is going.";
const advice = 'Open the kit again in a while to see what it has found.';

/** Asks how a scan goes until it is over, fails too often, or takes too long; answers whether it was seen to its end. */
export async function followScan({ isCurrent, jobId, kit, kitId, readAt, tell }: Following): Promise<boolean> {
  const begun = Date.now();
  const known = { jobId, kit, readAt };
  let failures = 0;
  for (let delay = firstDelayMs; ; delay = Math.min(delay * 1.5, longestDelayMs)) {
    await new Promise((over) => setTimeout(over, delay));
    if (!isCurrent()) return false;
    try {
      const isKitDue = failures > 0 || known.readAt === undefined || Date.now() - known.readAt >= kitEveryMs;
      const heard = await readScanOnce(kitId, known.jobId, isKitDue);
      if (!isCurrent()) return false;
      failures = 0;
      if (typeof heard === 'string') {
        known.jobId = heard;
        continue;
      }
      if (heard.kit) Object.assign(known, { kit: heard.kit, readAt: Date.now() });
      tell({ job: heard.job, kit: known.kit, error: null });
      if (isOver(heard.job.status)) return true;
    } catch {
      if (!isCurrent()) return false;
      failures += 1;
      if (failures >= givesUpAt) return stop(`${trouble} ${advice}`);
      if (failures >= troubleShownAt) tell({ error: `${trouble} Still trying.` });
    }
    if (Date.now() - begun > longestScanMs) return stop(`This scan is taking a while. ${advice}`);
  }

  function stop(error: string): false {
    tell({ error });
    return false;
  }
}

/** Another job's id when the kit is being read anew by that one. */
async function readScanOnce(kitId: string, jobId: string, withKit: boolean) {
  const [kit, state] = await Promise.allSettled([withKit ? readRecord(kitId) : null, desktop.brandKits.job(jobId)]);
  if (kit.status === 'rejected') throw kit.reason;
  const other = otherScan(kit.value, jobId);
  if (other) return other;
  if (state.status === 'rejected') throw state.reason;
  const { detail = null, progress = 0, reason, status } = state.value;
  const job: ScanJob = { job_id: jobId, status, progress, detail, reason };
  if (!isOver(status)) return { job, kit: kit.value };
  const last = await readRecord(kitId);
  return otherScan(last, jobId) ?? { job, kit: last };
}

/** One that is over may still stand in a kit whose new scan has just begun. */
function otherScan(kit: BrandKit | null, jobId: string): string | undefined {
  const { job_id: other, status } = kit?.summary?.scan ?? {};
  return other && other !== jobId && !isOver(status) ? other : undefined;
}
