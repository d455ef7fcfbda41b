/*
 * Labels the things on the picture that agents have in hand, and those whose runs have just ended
 * or are still awaited. `RunMarks` picks the keys of such runs from the run list and the prompt
 * store; each `Mark` then reads its own job, finds the boxes of its selectors and scales them from
 * film to screen pixels. Pressing a live mark turns the prompt store to steering, while an ended,
 * awaited one opens `EndedRun`. Nothing is drawn while the film plays or the area has no width.
 */
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import type { Box, Size } from '@vantora/studio-contracts/units.ts';
import { isAtWork, isLive, jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import { useEffect, useRef, useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { selectorOf } from '../../composer/staged/chosenThing.ts';
import { selectorsOfRun } from '../../composer/staged/runOnThing.ts';
import { useWidth } from '../../frame/useWidth.ts';
import { GuideAtRest } from '../../guide/GuideHand.tsx';
import { runKey, useRuns } from '../../runs/runList.ts';
import { usePlayer } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { useStagePrompt } from '../prompt/stagePrompt.ts';
import { boundsOf } from '../turnedBox.ts';
import { useThingBoxes } from '../useThingBoxes.ts';
import { EndedRun } from './EndedRun.tsx';
import { runMark } from './runMark.ts';

/** Screen pixels: the label's height with some air. */
const LABEL = 30;
/** What he takes beside a thing. */
const GUIDE = 30;

/** What agents have in hand, on the picture itself. */
export function RunMarks() {
  const area = useRef<HTMLDivElement>(null);
  const size = usePlayer((player) => player.size);
  const playing = usePlayer((player) => player.playing);
  const scale = useWidth(area) / size.width;
  const awaited = useStagePrompt((state) => state.awaited);
  // The selector builds a new array at every call, so it is compared item by item; otherwise each
  // result would count as a change. Holding keys instead of jobs also keeps a job's progress from
  // rendering the whole list again.
  const marked = useRuns(
    useShallow(({ runs }) =>
      [...runs.values()]
        // A comment has its own sign on the picture.
        .filter((job) => !job.threadIds && selectorsOfRun(job).length > 0)
        .filter((job) => runMark(job) !== null || (awaited.includes(job.id) && !isLive(job)))
        .map(runKey),
    ),
  );
  // One mark at most gets the guide: the last in the list that is at work.
  const attended = useRuns(({ runs }) => marked.findLast((key) => isAtWork(runs.get(key)!)));
  return (
    <div ref={area} data-run-marks className="pointer-events-none absolute inset-0">
      {!playing &&
        scale > 0 &&
        marked.map((key) => <Mark key={key} run={key} scale={scale} film={size} isAttended={key === attended} />)}
    </div>
  );
}

interface MarkProps {
  run: string;
  scale: number;
  film: Size;
  /** Zibbo is there. */
  isAttended: boolean;
}

/**
 * All hooks stand before the early return, as React needs them in the same order at every render,
 * so they have to cope with a missing job.
 */
function Mark({ film, isAttended, run, scale }: MarkProps) {
  const job = useRuns(({ runs }) => runs.get(run));
  // The value itself is not used. Setting it forces a render when the mark runs out, because
  // passing time changes nothing in the stores.
  const [, look] = useState(0);
  const mark = job ? runMark(job) : null;
  const expiresAt = mark?.expiresAt;
  useEffect(() => {
    if (expiresAt === undefined) return;
    const timer = setTimeout(() => look(expiresAt), expiresAt - Date.now());
    // Depends on the number and not on `mark`, which is a new object at each render and would
    // restart the timer.
    return () => clearTimeout(timer);
  }, [expiresAt]);
  const places = useThingBoxes(job ? selectorsOfRun(job) : []);
  const hasTools = useStudio(({ stageSelection }) => stageSelection !== null && selectorOf(stageSelection)! in places);
  const boxes = Object.values(places).map((box) => within(box, film));
  const bounds = boundsOf(boxes);
  const isAwaited = useStagePrompt(({ awaited }) => job !== undefined && awaited.includes(job.id));
  // An awaited run stays after its mark has run out. Without bounds there is no place to put it.
  if (!job || !bounds || !(mark || isAwaited)) return null;
  const state = jobState(job);
  const hasEnded = !isLive(job);
  const isBusy = isAtWork(job);
  const colour = { asking: 'text-waiting', failed: 'text-failed' }[state as string] ?? 'text-ink';
  // The label goes above the thing unless it would leave the picture or the thing is selected.
  // With scale 0.5, a film 1080 high and bounds at y 40 with height 100, `above` is 20 - 30 = -10,
  // so `below` is used: the smaller of 70 + 10 and 540 - 30, which is 80.
  const above = bounds.y * scale - LABEL;
  const below = Math.min((bounds.y + bounds.height) * scale + 10, film.height * scale - LABEL);
  // An awaited run whose mark has run out still needs a word, so it is taken from the state.
  const label = mark?.label ?? { done: 'Done', failed: 'Failed' }[state as string] ?? 'Stopped';
  // An ended run has no click handler here: if awaited, the button serves as the trigger of the
  // popover, otherwise it is disabled. The pointer press is stopped so that elements around the
  // marks do not react to it.
  const pin = (
    <button
      type="button"
      data-run-mark={run}
      data-state={mark?.kind ?? 'ended'}
      disabled={hasEnded && !isAwaited}
      title={isBusy ? 'Steer it' : undefined}
      aria-label={`${label}: ${job.ask || job.instruction}`}
      onPointerDown={(event) => event.stopPropagation()}
      onClick={hasEnded ? undefined : () => useStagePrompt.setState({ open: { at: 'steering', jobId: job.id } })}
      className={`pointer-events-auto absolute flex h-mini max-w-60 items-center gap-1.5 rounded-pill bg-raised px-2 text-micro shadow-pop transition-colors not-disabled:hover:text-ink ${colour}`}
      style={{ left: bounds.x * scale, top: hasTools || above < 0 ? below : above }}
    >
      {isBusy && <LiveDiamond beats={state === 'working'} />}
      <span role="status" className="truncate">
        {label}
      </span>
    </button>
  );
  // Dashed outlines show while the run is live; after that the pin stands alone.
  return (
    <div className="transition-opacity duration-150 starting:opacity-0">
      {!hasEnded &&
        boxes.map(({ height, width, x, y }, place) => (
          <i
            key={place}
            className="absolute outline-[1.5px] outline-accent outline-dashed"
            style={{ left: x * scale, top: y * scale, width: width * scale, height: height * scale }}
          />
        ))}
      {isAttended && (
        <GuideAtRest
          data-run-guide={run}
          style={{
            left: Math.min((bounds.x + bounds.width) * scale, film.width * scale - GUIDE),
            top: bounds.y * scale,
          }}
        />
      )}
      {hasEnded && isAwaited ? <EndedRun job={job} pin={pin} /> : pin}
    </div>
  );
}

/** With some air around it, and never outside of the picture. Pixels of the film. */
function within({ height, width, x, y }: Box, film: Size): Box {
  // Half a percent of the film's width, 9.6 pixels at 1920. Width and height are measured from the
  // clamped edges: a box at x 4, 100 wide, starts at 0 and ends at 113.6, so the air cut off on
  // the left is not added on the right.
  const air = film.width / 200;
  const [left, top] = [Math.max(x - air, 0), Math.max(y - air, 0)];
  return {
    x: left,
    y: top,
    width: Math.min(x + width + air, film.width) - left,
    height: Math.min(y + height + air, film.height) - top,
  };
}
