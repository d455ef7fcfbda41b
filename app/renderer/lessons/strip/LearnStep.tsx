/*
 * Draws the whole column of a learning step: the head, the numbered title, a line of guidance, the
 * scrolling content, a note while the agent waits, and the tray with Back and Next. LearnStep, the
 * meta line and the tray read the lesson through useHere, so they have to stand inside
 * LessonStrip's context. nextOpens feeds both the guidance and the Next button, so the two agree.
 * Moving on or back is left to goToStep.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { passFocusOn } from '@vantora/kit/surfaces/passFocusOn.ts';
import { jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import { useEffect, useId, useRef } from 'react';
import { useRuns } from '../../runs/runList.ts';
import { useLessons } from '../lessonList.ts';
import { learnMove, nextReason } from '../lessonMoves.ts';
import { useStageVisuals } from '../lessonState.ts';
import { nextOpens } from '../lessonSteps.ts';
import { AskItStep } from '../steps/AskItStep.tsx';
import { LookStep, SeeStep, WordsStep } from '../steps/QuestionSteps.tsx';
import { ReadStep, WatchStep } from '../steps/ReadSteps.tsx';
import { stageVisuals } from '../steps/stageVisuals.ts';
import { useHere } from '../useLesson.ts';
import { goToStep } from './goToStep.ts';
import { LessonHead } from './LessonHead.tsx';

/**
 * LessonStrip chooses LearnStep by the step's phase and not by this table. An id with undefined
 * here leaves the body empty.
 */
const contents = {
  read: ReadStep,
  watch: WatchStep,
  look: LookStep,
  see: SeeStep,
  words: WordsStep,
  ask: AskItStep,
  make: undefined,
  check: undefined,
  use: undefined,
};

/** A step before the person makes anything: it has the whole column. */
export function LearnStep({ onClose }: { onClose: () => void }) {
  const here = useHere();
  const { at, lesson, step } = here;
  const Content = contents[step.id];
  // Publishes the visuals of this step to a shared store, and again whenever here changes.
  useEffect(() => useStageVisuals.setState({ visuals: stageVisuals(here) }), [here]);
  // Kept apart from the effect above, so that the visuals are cleared on unmount and not at each
  // change of here. LessonStrip keys LearnStep by step id, so a new step is a new mount: the old
  // one clears before the new one publishes.
  useEffect(() => () => useStageVisuals.setState({ visuals: [] }), []);
  // The button that led here has gone with its step: the keyboard goes on in this one, and then in what comes there.
  const body = useRef<HTMLDivElement>(null);
  // Focus falls back to the document's body when the focused button is removed; if something else
  // holds it, it is left there. The empty list is enough, as each step mounts anew.
  useEffect(() => {
    if (document.activeElement === document.body) body.current!.focus();
    return passFocusOn(body.current!);
  }, []);
  return (
    <>
      <LessonHead onClose={onClose} />
      <div className="mt-0.5 flex flex-none items-baseline justify-between gap-3">
        <h3 className="text-read font-strong">
          {at + 1}. {step.label}
        </h3>
        <LessonMeta />
      </div>
      <p role="status" className="mt-0.5 mb-2 flex-none text-read text-ink-2">
        {learnMove(step.id, lesson, nextOpens(step.id, here))}
      </p>
      <div
        ref={body}
        role="region"
        aria-label={`${step.label}: the step`}
        tabIndex={0}
        className="-mx-1.5 min-h-0 flex-1 overflow-y-auto rounded-control px-1.5 pt-1 pb-2 text-read text-ink-2 -outline-offset-2!"
      >
        {Content && <Content />}
      </div>
      <AgentAsks onShow={onClose} />
      <LessonTray />
    </>
  );
}

/** The chat, where the agent asks, lies behind the lesson. */
function AgentAsks({ onShow }: { onShow: () => void }) {
  // One asking job among the runs is enough.
  const asks = useRuns(({ runs }) => [...runs.values()].some((job) => jobState(job) === 'asking'));
  return (
    asks && (
      <p role="status" className="mt-2 flex flex-none items-center justify-between text-read text-waiting">
        The agent waits for your answer
        <Button kind="line" size="tool" onClick={onShow}>
          Show the chat
        </Button>
      </p>
    )
  );
}

/** How long the lesson is, and which part of a longer one. */
function LessonMeta() {
  const { lesson } = useHere();
  // The first entry whose parts include this lesson gives the list. Without a path or such an
  // entry it is undefined, and no part is named.
  const parts = useLessons(
    ({ path }) =>
      path?.stages.flatMap((stage) => stage.lessons).find((entry) => entry.parts.includes(lesson.id))?.parts,
  );
  // With parts a, b, c and lesson b, indexOf gives 1 and the text is "Part 2 of 3". A single part
  // is not worth naming.
  const part = parts && parts.length > 1 && `Part ${parts.indexOf(lesson.id) + 1} of ${parts.length}`;
  const minutes = lesson.minutes && `${lesson.minutes} ${lesson.minutes === 1 ? 'minute' : 'minutes'}`;
  // Missing values drop out, so the dot stands only between two texts.
  return <span className="figures text-ink-3">{[part, minutes].filter(Boolean).join(' · ')}</span>;
}

/**
 * On the first step an empty span takes the place of Back; without it, justify-between would put
 * Next at the left.
 */
function LessonTray() {
  const here = useHere();
  const { at, layer, lesson, step, steps } = here;
  const next = steps[at + 1];
  const isOpen = nextOpens(step.id, here);
  // Undefined when Next is open or absent, which also keeps aria-describedby from pointing at a
  // paragraph that isn't drawn.
  const reason = next && !isOpen ? nextReason(step.id, lesson, layer) : undefined;
  const reasonId = useId();
  return (
    <footer className="flex flex-none flex-wrap items-center justify-between pt-3 pb-3">
      {reason && (
        <p id={reasonId} className="mb-2 w-full text-ink-3">
          {reason}
        </p>
      )}
      {at > 0 ? (
        <Button className="-ml-3" onClick={() => void goToStep(here, at - 1)}>
          Back
        </Button>
      ) : (
        <span />
      )}
      {next && (
        <Button
          kind={isOpen ? 'go' : 'line'}
          disabled={!isOpen}
          aria-describedby={reason ? reasonId : undefined}
          onClick={() => void goToStep(here, at + 1)}
        >
          Next: {next.label} ›
        </Button>
      )}
    </footer>
  );
}
