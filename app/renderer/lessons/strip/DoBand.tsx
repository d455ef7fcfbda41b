/*
 * Shows a compact band with the current step, the one thing to do next and the buttons for the
 * lesson's sheets. The lesson's state comes from useHere, and TheMove adds whether the project's
 * message box holds words. From both, moveOf derives the lines to show. SheetToggles changes which
 * sheet is open, and that in turn decides how much room the band takes and whether the short check
 * rows appear.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { useId } from 'react';
import { useStore } from 'zustand';
import { draftOf } from '../../composer/draft/draftStore.ts';
import { hasWords } from '../../composer/references/wordsAndTools.ts';
import { CheckRows } from '../checks/CheckRows.tsx';
import { checkMove, makeMove, type Move } from '../lessonMoves.ts';
import { offerHere, placeKey, requestOf } from '../lessonPrompts.ts';
import { openSheet, showSheet } from '../lessonSheets.ts';
import type { SheetKind } from '../lessonState.ts';
import { filledSlots, hasPassed, nextOpens } from '../lessonSteps.ts';
import { LessonSheet } from '../sheets/LessonSheet.tsx';
import { useHere, type LessonHere } from '../useLesson.ts';
import { LessonHead } from './LessonHead.tsx';
import { NextButton } from './NextButton.tsx';

/** While the person makes something, the lesson leaves the column to the chat. */
export function DoBand({ onClose }: { onClose: () => void }) {
  const here = useHere();
  const { at, layer, lesson, results, step } = here;
  // A lesson without layers gives no title, and the layer count is then left out.
  const { title } = lesson.makeIt.layers?.[layer] ?? {};
  // Ties the next button to the text of the move, which describes it.
  const moveId = useId();
  // With a sheet open the band keeps its full height. Without one it may shrink and scroll.
  const hasSheet = openSheet(here) !== null;
  const passes = results?.filter(({ state }) => state === 'pass').length;
  return (
    <>
      <div className={`rounded-[12px] bg-hover py-2 pr-2.5 pl-3 ${hasSheet ? 'flex-none' : 'min-h-0 overflow-y-auto'}`}>
        <LessonHead onClose={onClose} />
        <div className="mt-0.5 flex items-baseline justify-between gap-3">
          <h3 className="text-read font-strong">
            {at + 1}. {step.label}
          </h3>
          <span className="figures truncate text-ink-3">
            {step.id === 'make' && title && `Layer ${layer + 1} of ${lesson.makeIt.layers!.length} · ${title}`}
            {step.id === 'check' && results && `${passes} of ${results.length} checks pass`}
          </span>
        </div>
        <TheMove here={here} id={moveId} />
        {step.id === 'check' && results && !hasSheet && <CheckRows short results={results} />}
        {here.problem && (
          <p role="alert" className="mt-1 text-failed">
            {here.problem}
          </p>
        )}
        <SheetToggles />
        <div className="mt-2 flex items-center gap-2.5 empty:hidden">
          <NextButton describedBy={moveId} />
        </div>
      </div>
      <LessonSheet />
    </>
  );
}

function TheMove({ here, id }: { here: LessonHere; id: string }) {
  const { atWork, lesson, project, session } = here;
  // The selector hands back only whether there are words, so typing causes no render here until
  // the box turns empty or stops being so.
  const isWritten = useStore(draftOf(project), ({ words }) => hasWords(words));
  const request = requestOf(lesson, session);
  // An empty box is not enough. The piece must be neither built nor in work, and there must be a
  // request to put back.
  const isMissing = here.step.id === 'make' && !here.built && !atWork && !isWritten && request !== undefined;
  const { arrow, main, small } = moveOf(here, { isMissing, isWritten });
  return (
    <div id={id} role="status" data-move={arrow} className="mt-[3px]">
      <p className="text-read font-strong">{main}</p>
      {small && <p className="text-ink-2">{small}</p>}
      {isMissing && (
        <Button kind="line" size="tool" className="mt-1.5" onClick={() => offerHere(here, request)}>
          Put the prompt back
        </Button>
      )}
    </div>
  );
}

interface BoxFacts {
  isWritten: boolean;
  /** The prompt was there, and the person has taken it out. */
  isMissing: boolean;
}

/**
 * The order of the cases counts: use comes first, then work that is running, then the check, and
 * making is what remains. Running work thus hides the verdict of a check until it is over.
 */
function moveOf(here: LessonHere, { isMissing, isWritten }: BoxFacts): Move {
  const { at, atWork, built, checking, layer, lesson, placed, results, session, step, steps } = here;
  if (step.id === 'use') {
    return session.added
      ? { main: 'Your shot waits in the other project.', small: '', arrow: 'done' }
      : { main: 'Put your shot to work.', small: 'Pick a project and what it is there.', arrow: 'up' };
  }
  if (atWork) {
    const small =
      step.id === 'make' ? 'Your piece is checked when Zibbo finishes building.' : 'Then your piece is checked again.';
    return { main: 'Zibbo is building your piece.', small, arrow: 'done' };
  }
  if (step.id === 'check') {
    // null means that there are no results yet, while 0 means that none failed. checkMove is given
    // the two as different cases.
    const failed = results?.filter(({ state }) => state === 'fail').length ?? null;
    // `hasNext` is false on the last step: of three steps, it holds at 0 and 1 but not at 2.
    // `askAgain` is dropped only while the box has words and this place is among those already
    // filled.
    return checkMove({
      failed,
      unsure: results?.some(({ state }) => state === 'unverified') ?? false,
      checking,
      hasNext: at < steps.length - 1,
      askAgain: !(isWritten && placed.includes(placeKey(here))),
    });
  }
  // The key in `placed` does not show that the prompt is still in the box, so the box must hold
  // words as well.
  const move = makeMove(lesson, {
    layer,
    built,
    open: nextOpens('make', here),
    placed: isWritten && placed.includes(placeKey(here)),
    chosen: filledSlots(lesson, session),
  });
  // Only the main line is replaced; the small line and the arrow stay as makeMove chose them.
  return isMissing ? { ...move, main: 'Your prompt is no longer in the box.' } : move;
}

/**
 * The Record type demands a label for each kind of sheet, so a new kind does not compile without
 * one.
 */
const labels: Record<SheetKind, string> = {
  brief: 'Brief',
  fill: 'Fill in',
  hint: 'Hint',
  check: 'Checks',
  use: 'Use it',
};

/**
 * Pressing the button of the open sheet passes null and closes it; any other button switches to
 * its own sheet.
 */
function SheetToggles() {
  const here = useHere();
  const { lesson, results, step } = here;
  const shown = openSheet(here);
  // The buttons appear in the order of these keys. In the use step only its own sheet is offered,
  // and the checks have a button only in the check step, once hasPassed holds.
  const offered: Record<SheetKind, boolean> = {
    fill: step.id === 'make' && lesson.fillIt !== undefined,
    brief: step.id !== 'use',
    hint: step.id !== 'use' && (lesson.hints?.length ?? 0) > 0,
    check: step.id === 'check' && hasPassed(results),
    use: step.id === 'use',
  };
  return (
    <div className="mt-1 -ml-2 flex gap-0.5">
      {(Object.keys(offered) as SheetKind[])
        .filter((kind) => offered[kind])
        .map((kind) => (
          <Button
            key={kind}
            size="tool"
            data-sheet-toggle={kind}
            aria-expanded={kind === shown}
            onClick={() => showSheet(here, kind === shown ? null : kind)}
            className="rounded-control! px-2! font-plain! text-ink-2! aria-expanded:bg-chosen aria-expanded:text-ink!"
          >
            {labels[kind]}
          </Button>
        ))}
    </div>
  );
}
