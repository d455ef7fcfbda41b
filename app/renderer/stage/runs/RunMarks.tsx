import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import type { Box, Size } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { selectorOf } from '../../composer/staged/chosenThing.ts';
import { selectorsOfRun } from '../../composer/staged/runOnThing.ts';
import { useWidth } from '../../frame/useWidth.ts';
import { runKey, useRuns } from '../../runs/runList.ts';
import { usePlayer } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { useStagePrompt } from '../prompt/stagePrompt.ts';
import { boundsOf } from '../turnedBox.ts';
import { useThingBoxes } from '../useThingBoxes.ts';
import { runMark } from './runMark.ts';

/** Screen pixels: the label's height with some air. */
const LABEL = 30;

/** What agents have in hand, on the picture itself. */
export function RunMarks() {
  const area = useRef<HTMLDivElement>(null);
  const size = usePlayer((player) => player.size);
  const playing = usePlayer((player) => player.playing);
  const scale = useWidth(area) / size.width;
  // A comment has its own sign on the picture.
  const marked = useRuns(
    useShallow(({ runs }) =>
      [...runs.values()]
        .filter((job) => !job.threadIds && runMark(job) !== null && selectorsOfRun(job).length > 0)
        .map(runKey),
    ),
  );
  return (
    <div ref={area} data-run-marks className="pointer-events-none absolute inset-0">
      {!playing && scale > 0 && marked.map((key) => <Mark key={key} run={key} scale={scale} film={size} />)}
    </div>
  );
}

function Mark({ film, run, scale }: { run: string; scale: number; film: Size }) {
  const job = useRuns(({ runs }) => runs.get(run));
  const [, look] = useState(0);
  const mark = job ? runMark(job) : null;
  const expiresAt = mark?.expiresAt;
  useEffect(() => {
    if (expiresAt === undefined) return;
    const timer = setTimeout(() => look(expiresAt), expiresAt - Date.now());
    return () => clearTimeout(timer);
  }, [expiresAt]);
  const places = useThingBoxes(job ? selectorsOfRun(job) : []);
  const hasTools = useStudio(({ stageSelection }) => stageSelection !== null && selectorOf(stageSelection)! in places);
  const boxes = Object.values(places).map((box) => within(box, film));
  const bounds = boundsOf(boxes);
  if (!job || !mark || !bounds) return null;
  const isLive = mark.kind === 'working' || mark.kind === 'asking';
  const colour = { asking: 'text-waiting', failed: 'text-failed' }[mark.kind as string] ?? 'text-ink';
  const above = bounds.y * scale - LABEL;
  const below = Math.min((bounds.y + bounds.height) * scale + 10, film.height * scale - LABEL);
  return (
    <div className="transition-opacity duration-150 starting:opacity-0">
      {expiresAt === undefined &&
        boxes.map(({ height, width, x, y }, place) => (
          <i
            key={place}
            className="absolute outline-[1.5px] outline-accent outline-dashed"
            style={{ left: x * scale, top: y * scale, width: width * scale, height: height * scale }}
          />
        ))}
      <button
        type="button"
        data-run-mark={run}
        data-state={mark.kind}
        disabled={!isLive && mark.kind !== 'queued'}
        title={isLive ? 'Steer it' : undefined}
        aria-label={`${mark.label}: ${job.ask || job.instruction}`}
        onClick={() => useStagePrompt.setState({ open: { at: 'steering', jobId: job.id } })}
        className={`pointer-events-auto absolute flex h-mini max-w-60 items-center gap-1.5 rounded-pill bg-raised px-2 text-micro shadow-pop transition-colors not-disabled:hover:text-ink ${colour}`}
        style={{ left: bounds.x * scale, top: hasTools || above < 0 ? below : above }}
      >
        {isLive && <LiveDiamond beats={mark.kind === 'working'} />}
        <span role="status" className="truncate">
          {mark.label}
        </span>
      </button>
    </div>
  );
}

/** With some air around it, and never outside of the picture. Pixels of the film. */
function within({ height, width, x, y }: Box, film: Size): Box {
  const air = film.width / 200;
  const [left, top] = [Math.max(x - air, 0), Math.max(y - air, 0)];
  return {
    x: left,
    y: top,
    width: Math.min(x + width + air, film.width) - left,
    height: Math.min(y + height + air, film.height) - top,
  };
}
