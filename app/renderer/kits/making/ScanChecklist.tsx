/*
 * Shows how far a scan has come, as words and a large percent. The single steps are listed for
 * screen readers only. Without a job the percent is left out, while the words and steps still
 * show.
 */
import type { ScanJob } from '../followScan.ts';
import { scanSteps, stepWords } from './scanSteps.ts';

interface ScanChecklistProps {
  job: ScanJob | null;
  /** In place of what the scan does now. */
  said: string | undefined;
}

/** How far the reading of a site has come. */
export function ScanChecklist({ job, said }: ScanChecklistProps) {
  // A job that is done shows 100 whatever progress it last reported. Otherwise progress is
  // rounded, 41.6 to 42, and counts as 0 while there is none.
  const percent = Math.round(job?.status === 'done' ? 100 : (job?.progress ?? 0));
  return (
    <div data-scan-checklist data-sphere-fade className="grid justify-items-center gap-1 text-center">
      <p className="text-body text-ink-2">{said ?? stepWords(job)}</p>
      {job && (
        <p
          role="progressbar"
          aria-label="Reading your site"
          aria-valuemin={0}
          aria-valuemax={100}
          aria-valuenow={percent}
          className="figures cut-wide text-[76px] leading-[84px] tracking-[-0.03em]"
        >
          {percent}%
        </p>
      )}
      <ol className="sr-only">
        {scanSteps(job).map(({ state, words }) => (
          <li key={words} data-step={state}>
            {words}
          </li>
        ))}
      </ol>
    </div>
  );
}
