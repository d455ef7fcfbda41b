/*
 * Shows a style save under way: its name, the estimated time left and a button that cancels it,
 * and with `whole` also a bar for each stage and a line on the present one. estimateStyle works
 * out these figures from the progress and the clock on each render. Cancelling only sends the
 * request; the row itself stays until its caller stops drawing it.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import type { StyleProgress } from '@vantora/studio-contracts/styles/savedStyle.ts';
import { noteError } from '../frame/reports.ts';
import { useNow } from '../frame/useNow.ts';
import { estimateStyle } from './styleEstimate.ts';

/**
 * Only the running state has what the estimate needs, so callers must rule out an ended save
 * first.
 */
type Running = Extract<StyleProgress, { at: 'running' }>;

/** How far the taking of a style is, and its end before the time. `whole`: with what is done just now. */
export function StyleSavingRow({ running, whole = false }: { running: Running; whole?: boolean }) {
  const now = useNow();
  // The figures move with `now` even when no new progress comes: 10 s into a stage planned and
  // running at 100 s, its bar stands at a tenth.
  const { fills, line, percent, time } = estimateStyle(running, now);
  return (
    <div data-style-saving className="flex flex-col gap-2 text-tool">
      <div className="flex items-center gap-2">
        <p role="status" className="flex min-w-0 flex-1 items-center gap-2">
          <Spinner />
          <span className="truncate">
            Saving <b className="font-strong">{running.name}</b>
          </span>
        </p>
        <span className="figures flex-none text-ink-3">{time}</span>
        <Button
          kind="line"
          size="tool"
          onClick={() =>
            void desktop.styles.cancel(running.projectPath).catch((failure: unknown) => noteError(failure, 'styles'))
          }
        >
          Cancel
        </Button>
      </div>
      {whole && (
        <>
          <div
            role="progressbar"
            aria-label={`Saving ${running.name}`}
            aria-valuenow={Math.round(percent)}
            className="flex gap-1"
          >
            {fills.map((fill, stage) => (
              <span key={stage} className="h-[3px] flex-1 overflow-hidden rounded-[2px] bg-line-strong">
                <span
                  className="block h-full origin-left bg-running transition-transform duration-(--time-move)"
                  style={{ transform: `scaleX(${fill})` }}
                />
              </span>
            ))}
          </div>
          <p className="text-ink-2">{line}</p>
        </>
      )}
    </div>
  );
}
