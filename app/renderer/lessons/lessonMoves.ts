/*
 * Chooses the sentences that tell the person what to do at a step and why Next is still closed.
 * These are pure functions: the caller hands in the lesson and the facts, and gets text back, with
 * an arrow where there is a place to point to. In each of them the order of the tests matters, as
 * the first that fits wins.
 */
import type { Lesson } from '@vantora/studio-contracts/lessons/lesson.ts';
import type { StepId } from './lessonSteps.ts';

/** What the person does now. */
export interface Move {
  main: string;
  /** Quieter; may be empty. */
  small: string;
  /** Where it is done: on the button beside it, in the message box below, in the blanks above. */
  arrow: 'right' | 'down' | 'up' | 'done';
}

/**
 * `nextReason` cuts the last character off this and the next one, so both have to end in a single
 * full stop.
 */
const checkedThen = 'Your piece is checked when Zibbo finishes building.';
const opensThen = 'Next opens when Zibbo finishes building.';

/**
 * Empty for steps that are not about learning; making and checking have `makeMove` and
 * `checkMove`. `practiceOnly` is asked before `solved`, so such a lesson keeps its own words after
 * a right answer too.
 */
export function learnMove(step: StepId, lesson: Lesson, solved: boolean): string {
  const { fixIt, practiceOnly } = lesson;
  switch (step) {
    case 'look':
      return lookMove(lesson, solved);
    case 'ask':
      return 'Compare the three ways of asking and pick one, then press Next.';
    case 'watch':
      return "Watch the video, then press Next when you're ready.";
    case 'read':
      return 'Read this, then press Next.';
    case 'see':
      if (practiceOnly) return 'Watch the clips and have a go, then press Next.';
      if (solved) return 'Got it. Press Next.';
      if (fixIt) return 'Watch each clip and say where it first goes wrong, then press Next.';
      return 'Watch the two clips, then answer the question and press Next.';
    case 'words':
      if (practiceOnly) return 'Read the words and try the questions, then press Next.';
      if (solved) return 'Got it. Press Next.';
      return 'Read the words and answer the questions, then press Next.';
    default:
      return '';
  }
}

function lookMove({ look, nameIt }: Lesson, solved: boolean): string {
  if (!nameIt) return 'Watch the original, then press Next.';
  // With `look` and two questions it becomes “Watch the original, read the terms and answer the
  // questions, then press Next.” Terms without a quiz have nothing to solve, so they leave before
  // `solved` is asked.
  const count = nameIt.quiz.length;
  if (count === 0) return `${look ? 'Watch the original and read the terms' : 'Read the terms'}, then press Next.`;
  if (solved) return 'Got it. Press Next.';
  const first = look ? 'Watch the original, read the terms and answer' : 'Read the terms and answer';
  return `${first} the ${count > 1 ? 'questions' : 'question'}, then press Next.`;
}

interface MakeFacts {
  /**
   * Counted from 0.
   */
  layer: number;
  built: boolean;
  /** Next opens. */
  open: boolean;
  /** A request of this step and layer stands in the message box. */
  placed: boolean;
  /** Blanks that are filled. */
  chosen: number;
}

export function makeMove(lesson: Lesson, state: MakeFacts): Move {
  const { fillIt, makeIt, unaided } = lesson;
  const { chosen, open } = state;
  // Layered lessons leave here, so `open`, the blanks and `unaided` have no say in them.
  if (makeIt.layers?.length) return layerMove(makeIt.layers, state);
  if (open) return { main: 'Built. Press Next to check it.', small: '', arrow: 'right' };
  // Of 3 blanks with 1 chosen it says “1 of 3 chosen.” Once all are filled it falls through to the
  // lines about sending.
  if (fillIt && fillIt.slots.length > chosen) {
    return {
      main: 'Fill in your prompt.',
      small: `${chosen} of ${fillIt.slots.length} chosen. ${checkedThen}`,
      arrow: 'up',
    };
  }
  if (unaided) {
    const small = `Stuck? Hint, Brief and Notes are above. ${checkedThen}`;
    const write = makeIt.first ? `${makeIt.first}, write` : 'Write';
    return { main: `${write} your ask in the box, then press Send.`, small, arrow: 'down' };
  }
  if (makeIt.first) {
    const small = `Your prompt is ready below. ${checkedThen}`;
    return { main: `${makeIt.first}, then press Send.`, small, arrow: 'down' };
  }
  return { main: 'Press Send. Your prompt is ready below.', small: checkedThen, arrow: 'down' };
}

/** Which layer it is about stands beside the step's name. */
function layerMove(layers: NonNullable<Lesson['makeIt']['layers']>, { built, layer, placed }: MakeFacts): Move {
  // `layer` must be a place in `layers`; past the end this throws.
  const { lookAt } = layers[layer]!;
  const isLast = layer === layers.length - 1;
  if (built) {
    const next = isLast ? 'Next' : 'Next layer';
    // A request placed after the build means another try, so sending comes first and going on
    // second.
    if (placed)
      return {
        main: 'Press Send to build it again.',
        small: `Or press ${next} to keep what is built.`,
        arrow: 'down',
      };
    const way = isLast ? 'Next to check it' : next;
    return { main: `Built. Look at the frames in Brief, then press ${way}.`, small: lookAt, arrow: 'right' };
  }
  const wait = isLast ? checkedThen : opensThen;
  return placed
    ? { main: 'Press Send.', small: `Your prompt is ready below. ${wait}`, arrow: 'down' }
    : { main: 'Read it in the Brief, then press Try it.', small: wait, arrow: 'right' };
}

interface CheckFacts {
  /** Null before any result. */
  failed: number | null;
  /** Of those that have not failed, some could not be confirmed. */
  unsure: boolean;
  /**
   * Read only while there is no result; a later run leaves the last outcome standing.
   */
  checking: boolean;
  hasNext: boolean;
  /** No words for the fix stand in the message box: the person finds them. */
  askAgain: boolean;
}

export function checkMove({ askAgain, checking, failed, hasNext, unsure }: CheckFacts): Move {
  const small = 'Next opens when every check passes.';
  // Null and 0 are kept apart: no result yet is not the same as nothing failed.
  if (failed === null)
    return { main: checking ? 'Checking your piece…' : 'Press Check my piece.', small, arrow: 'right' };
  if (failed === 0) {
    const all = unsure ? 'No check failed.' : 'Every check passes.';
    return { main: `${all}${hasNext ? ' Press Next.' : ''}`, small: '', arrow: 'done' };
  }
  const way = askAgain ? 'Read what each found, then ask again in the box below.' : 'Send the fix in the box below.';
  return { main: `${failed} ${failed === 1 ? 'check needs' : 'checks need'} work. ${way}`, small, arrow: 'down' };
}

/** Why Next is closed; nothing where it never is. */
export function nextReason(step: StepId, { makeIt, nameIt }: Lesson, layer: number): string | undefined {
  switch (step) {
    case 'watch':
      return undefined;
    case 'read':
      return 'Read this, then press Next';
    case 'see':
      return 'Next opens when you answer';
    case 'words':
    case 'look':
      // Without `nameIt` the count is 0, which gives “the question”.
      return `Next opens when you answer ${(nameIt?.quiz.length ?? 0) > 1 ? 'every question' : 'the question'}`;
    case 'ask':
      return 'Next opens when you pick one';
    case 'make':
      // Of three layers, 0 and 1 wait for the next layer and 2 waits for the checks. Without
      // layers 0 < 0 is false, so it is the checks.
      return (layer < (makeIt.layers?.length ?? 1) - 1 ? opensThen : checkedThen).slice(0, -1);
    case 'check':
      return 'Next opens when every check passes';
    case 'use':
      return 'Next opens when you add the shot';
  }
}
