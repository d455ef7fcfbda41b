/*
 * Shows a running build: what is being worked on now, a bar for the share that is done, and a line
 * for each job. The jobs carry only ids and states, so their titles are looked up in the view.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { ProgressBar } from '@vantora/kit/marks/ProgressBar.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import type { GraphicsBuild, GraphicsView } from '@vantora/studio-contracts/podcast/graphics.ts';
import { graphicTitle } from './graphicsLine.ts';

/**
 * Read by the kind of a job and then its state. Waiting and failed jobs read the same for both
 * kinds and are handled before this is asked.
 */
const words = {
  moment: { done: 'Ported', now: 'Porting' },
  cutout: { done: 'Cut out', now: 'Cutting out' },
} as const;

/** What of the graphics is there, and what is being made just now. */
export function GraphicsBuilding({ build, view }: { build: GraphicsBuild; view: GraphicsView | undefined }) {
  const { cutting, jobs, porting } = build;
  const done = jobs.filter(({ state }) => state === 'done').length;
  // Without jobs the bar stands at half. Otherwise it shows at least a tenth: 0 of 4 gives 0.1 and
  // 3 of 4 gives 0.75. Failed jobs don't count as done, so a build with a failure stays short of
  // full.
  const share = jobs.length === 0 ? 0.5 : Math.max(0.1, done / jobs.length);
  // A cutout comes before porting when both are set.
  const line = cutting
    ? `Cutting out ${cutting.name}, ${cutting.at} of ${cutting.of}`
    : porting && `Porting ${porting}`;
  return (
    <div role="status">
      <p className="font-strong">Building graphics</p>
      {line && <p className="text-ink-2">{line}</p>}
      <ProgressBar className="my-2" label="Building graphics" fraction={share} />
      <ul>
        {jobs.map(({ id, kind, state }) => {
          // The view may not be there yet or may lack this graphic; the id then stands in for the
          // title.
          const item = view?.items.find((one) => one.id === id);
          return (
            <li key={id} data-graphic-job={id} data-state={state} className="flex h-tool items-center gap-2 text-ink-2">
              {state === 'now' ? <Spinner /> : <Icon name={state === 'done' ? 'check' : 'clock'} size={13} />}
              <span className="min-w-0 flex-1 truncate">{item ? graphicTitle(item) : id}</span>
              <span className="text-ink-3">
                {state === 'failed' ? 'Not made' : state === 'waiting' ? 'Waiting' : words[kind][state]}
              </span>
            </li>
          );
        })}
      </ul>
    </div>
  );
}
