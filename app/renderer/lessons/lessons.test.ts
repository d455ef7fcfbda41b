/*
 * Tests the plain functions behind the lessons without rendering: the path through the stages and
 * its awards, the steps of a lesson and what opens Next, the sentence that tells the person the
 * next move, and the cutting of prompts into pieces. Small builders make a minimal lesson, entry
 * or progress list, and each case overrides just what it is about. The fixtures are constants
 * shared by the cases, so a function under test must not change what it is given.
 */
import type { LessonList } from '@vantora/studio-contracts/bridge/areas/lessons.ts';
import type { Lesson } from '@vantora/studio-contracts/lessons/lesson.ts';
import type { LessonCheckResult, LessonSession } from '@vantora/studio-contracts/lessons/lessonSession.ts';
import { expect, test } from 'vitest';
import { newlyComplete } from './award/ceremonyQueue.ts';
import { earnedSkins } from './award/skins.ts';
import { checkMove, learnMove, makeMove } from './lessonMoves.ts';
import { lessonPath, nextAfterPart } from './lessonPath.ts';
import { lessonSteps, nextOpens, type StepId } from './lessonSteps.ts';
import { notedPieces } from './sheets/NotedPrompt.tsx';
import { markedPieces } from './steps/MarkedPrompt.tsx';

/**
 * Has no `layers`, which `nextOpens` counts as a single layer; cases that need more spread this
 * and add them.
 */
const makeIt = { prompt: 'A ferry leaves.', targetDurationS: 6, size: { width: 1920, height: 1080 }, brief: {} };
/**
 * `more` is spread last and replaces whole fields, so a case with its own `makeIt` has to spread
 * the one above to keep its prompt and size.
 */
const lesson = (id: string, more: Partial<Lesson> = {}): Lesson => ({
  ...{ id, kind: 'path', title: id, minutes: 5, makeIt, checks: [] },
  ...more,
});
const entry = (id: string, parts = [id], live = true) => ({ id, title: id, parts, live });
const done = { startedAt: '2026-01-01', attempts: 1, doneAt: '2026-01-02' };
/**
 * 'not-written' stands in the path but has no lesson in `lessons`, and neither has the
 * certification, so the cases can show what happens to entries without a lesson. `progress` is
 * keyed by part: 'brief' and 'brief-b' end separately.
 */
const list = (progress: LessonList['progress']): LessonList => ({
  lessons: ['brief', 'brief-b', 'sound'].map((id) => lesson(id)),
  path: {
    stages: [
      { n: 1, name: 'Words', lessons: [entry('brief', ['brief', 'brief-b']), entry('not-written')] },
      { n: 2, name: 'Ears', lessons: [entry('sound')] },
    ],
    certification: { id: 'not-written-either' },
  },
  progress,
  celebrated: null,
});

// `share` counts lessons, not parts: with 'brief' ended but not 'brief-b' it stays 0/2, and with
// both it is 1/2. The total is 2 although the path names three entries, as 'not-written' is left
// out.
test.each([
  { why: 'at first only the first stage is open', ended: [], resume: 'brief', open: [true, false], share: '0/2' },
  {
    why: 'a lesson goes on with its next part',
    ended: ['brief'],
    resume: 'brief-b',
    open: [true, false],
    share: '0/2',
  },
  {
    ...{ why: 'what is not written yet holds nobody up', ended: ['brief', 'brief-b'] },
    ...{ resume: 'sound', open: [true, true], share: '1/2' },
  },
  {
    ...{ why: 'all done', ended: ['brief', 'brief-b', 'sound'] },
    ...{ resume: undefined, open: [true, true], share: '2/2' },
  },
])('$why', ({ ended, open, resume, share }) => {
  const path = lessonPath(list(Object.fromEntries(ended.map((id) => [id, done]))));
  expect(path.next?.resumeId).toBe(resume);
  expect(path.stages.map((stage) => stage.open)).toEqual(open);
  expect(`${path.done}/${path.count}`).toBe(share);
  // No lesson in the list has the certification's id, so the path does not offer it.
  expect(path.certification).toBeUndefined();
});

test('a stage that has got new lessons takes nothing back', () => {
  // Stage 1 has had its award, yet the empty progress leaves it undone. Its `done` is false, but
  // stage 2 stays open, while the same progress without the award keeps it shut.
  const path = lessonPath({ ...list({}), celebrated: [1] });
  expect(path.stages.map(({ done, open }) => [done, open])).toEqual([
    [false, true],
    [false, true],
  ]);
  // The skin holds on to the award in the same way: 'pearl' is still there although no stage is
  // done now.
  expect(earnedSkins(path, 'stock')).toEqual(['stock', 'pearl']);
});

test('after a part comes the next part, then the next lesson, then nothing', () => {
  const after = (progress: LessonList['progress'], part: string) => nextAfterPart(lessonPath(list(progress)), part);
  expect(after({ brief: done }, 'brief')).toEqual({ id: 'brief-b', title: 'brief, part 2 of 2' });
  // Its end may not have reached the list yet.
  expect(after({}, 'brief')?.id).toBe('brief-b');
  // 'not-written' comes after 'brief' in stage 1 but is skipped, so the next lesson is taken from
  // stage 2. A lesson of one part keeps its bare title.
  expect(after({ brief: done, 'brief-b': done }, 'brief-b')).toEqual({ id: 'sound', title: 'sound' });
  expect(after({ brief: done, 'brief-b': done, sound: done }, 'sound')).toBeNull();
});

// An undefined `before` means that there are no earlier stages to compare with. `celebrated: null`
// says that no count was kept, unlike an empty list, which says that no stage has had its award.
// 'sound' alone completes stage 2, whether stage 1 is done or not.
test.each([
  { why: 'a stage that has just been completed', before: {}, now: ['sound'], celebrated: [], due: [2] },
  { why: 'one whose award was missed', before: undefined, now: ['sound'], celebrated: [1], due: [2] },
  { why: 'none that was done before anybody kept count', before: undefined, now: ['sound'], celebrated: null, due: [] },
  { why: 'none that has had it', before: undefined, now: ['sound'], celebrated: [2], due: [] },
  { why: 'two at once', before: {}, now: ['brief', 'brief-b', 'sound'], celebrated: [], due: [1, 2] },
])('an award is due for $why', ({ before, celebrated, due, now }) => {
  const stages = (progress: LessonList['progress']) => lessonPath(list(progress)).stages;
  // An undefined `before` is passed on as it is. Turned into stages it would read as a path with
  // nothing done, and the cases without earlier stages would test something else.
  const complete = newlyComplete(
    before && stages(before),
    stages(Object.fromEntries(now.map((id) => [id, done]))),
    celebrated,
  );
  expect(complete.map(({ n }) => n)).toEqual(due);
});

/**
 * `answer` is an index into `options`: 1 means 'b', and a quiz value of 0 is the wrong choice.
 */
const question = { ask: 'Which?', options: ['a', 'b'], answer: 1 };
const clip = { clip: 'a.mp4', poster: 'a.jpg', alt: 'A boat' };
/**
 * The very start of a lesson. Null in `rung` and `added` keeps the steps 'ask' and 'use' shut
 * until a case fills them.
 */
const session = {
  step: 0,
  maxStep: 0,
  quiz: {},
  rung: null,
  built: false,
  added: null,
  layer: 0,
} satisfies LessonSession;
const layers = ['Look', 'Timing'].map((title) => ({ title, prompt: title, notes: [], lookAt: 'The first frame.' }));
/**
 * The id just repeats the state, which is enough because `hasPassed` reads the state alone.
 */
const result = (state: LessonCheckResult['state']): LessonCheckResult => ({ id: state, why: '', state, detail: '' });

test('a lesson has the steps that it has something for', () => {
  const check = { id: 'a', type: 'duration', params: {}, why: '' };
  const whole = {
    ...{ intro: { why: '', make: '', doneMeans: [] }, explainer: { ...clip, recap: [] } },
    ...{ seeIt: { ...question, clips: [] }, nameIt: { terms: [], quiz: [] }, checks: [check] },
    askIt: { vibe: '', vocabulary: '', storyboard: [] },
  };
  const ids = (more: Partial<Lesson>) => lessonSteps(lesson('a', more)).map(({ id }) => id);
  // 'read' wins over 'watch' although there is an explainer too, and 'see' and 'words' stay apart
  // because there is no `look`.
  expect(ids(whole)).toEqual(['read', 'see', 'words', 'ask', 'make', 'check']);
  // In a moment the shot and its words fall into one 'look' step. Without checks there is no
  // 'check', and `momentId` adds 'use'.
  expect(ids({ kind: 'moment', momentId: 'M1', look: clip, nameIt: whole.nameIt })).toEqual(['look', 'make', 'use']);
  expect(ids({ explainer: whole.explainer })).toEqual(['watch', 'make']);
  // Outside a moment, `look` takes in the question only while there is no `nameIt`; with one,
  // 'see' and 'words' would come back as steps of their own.
  expect(ids({ look: clip, seeIt: whole.seeIt })).toEqual(['look', 'make']);
});

// `of` changes the lesson and `at` the session, so a case names only what differs from a fresh
// start.
test.each<{
  step: StepId;
  opens: boolean;
  why: string;
  of?: Partial<Lesson>;
  at?: Partial<LessonSession>;
  built?: true;
  results?: LessonCheckResult['state'][];
}>([
  { step: 'watch', opens: true, why: 'watching is up to the person' },
  {
    step: 'see',
    opens: false,
    why: 'a wrong answer is none',
    of: { seeIt: { ...question, clips: [] } },
    at: { quiz: { predict: 0 } },
  },
  {
    step: 'see',
    opens: true,
    why: 'the right one',
    of: { seeIt: { ...question, clips: [] } },
    at: { quiz: { predict: 1 } },
  },
  { step: 'see', opens: true, why: 'trying is enough', of: { practiceOnly: true, seeIt: { ...question, clips: [] } } },
  {
    step: 'words',
    opens: false,
    why: 'one of two questions',
    of: { nameIt: { terms: [], quiz: [question, question] } },
    at: { quiz: { word0: 1 } },
  },
  { step: 'make', opens: false, why: 'a layer is left', of: { makeIt: { ...makeIt, layers } }, built: true },
  {
    step: 'make',
    opens: true,
    why: 'the last layer is built',
    of: { makeIt: { ...makeIt, layers } },
    at: { layer: 1 },
    built: true,
  },
  { step: 'check', opens: false, why: 'no results', results: [] },
  { step: 'check', opens: true, why: 'what could not be confirmed', results: ['unverified'] },
  { step: 'check', opens: false, why: 'one has failed', results: ['pass', 'fail'] },
])('$step: Next is open ($opens) with $why', ({ at, built = false, of, opens, results, step }) => {
  // Missing results become null, as before the first checks, while an empty list stays a list;
  // `hasPassed` turns both away.
  const facts = {
    lesson: lesson('a', of),
    session: { ...session, ...at },
    built,
    results: results?.map(result) ?? null,
  };
  // With two layers 'make' needs a layer of at least 2 - 1 = 1, so layer 0 keeps it shut even when
  // built. Without `layers` the count falls back to 1 and a built layer 0 is enough.
  expect(nextOpens(step, facts)).toBe(opens);
});

test('the move says where the person stands', () => {
  const fresh = { layer: 0, built: false, open: false, placed: false, chosen: 0 };
  const layered = lesson('a', { makeIt: { ...makeIt, layers } });
  const main = (of: Lesson, more = {}) => makeMove(of, { ...fresh, ...more }).main;
  expect(main(lesson('a'))).toBe('Press Send. Your prompt is ready below.');
  expect(main(lesson('a', { makeIt: { ...makeIt, first: 'Click the title' } }))).toBe(
    'Click the title, then press Send.',
  );
  // `open` alone brings the word Built here, with `built` still false; the layered cases below
  // turn on `built` and `layer`.
  expect(main(lesson('a'), { open: true })).toBe('Built. Press Next to check it.');
  expect(main(layered)).toBe('Read it in the Brief, then press Try it.');
  expect(main(layered, { placed: true })).toBe('Press Send.');
  // Layer 0 of two leads to the next layer; layer 1 is the last, so the same state leads to the
  // check.
  expect(main(layered, { built: true })).toBe('Built. Look at the frames in Brief, then press Next layer.');
  expect(main(layered, { built: true, layer: 1 })).toBe(
    'Built. Look at the frames in Brief, then press Next to check it.',
  );
  const found = { failed: 0, unsure: false, checking: false, hasNext: false, askAgain: false };
  expect(checkMove({ ...found, failed: 1 }).main).toBe('1 check needs work. Send the fix in the box below.');
  // What nobody could confirm has not passed.
  expect(checkMove({ ...found, unsure: true }).main).toBe('No check failed.');
  expect(learnMove('look', lesson('a', { look: clip, nameIt: { terms: [], quiz: [question] } }), false)).toBe(
    'Watch the original, read the terms and answer the question, then press Next.',
  );
});

test('marks and notes are found letter by letter', () => {
  // The brackets and the question mark would have a meaning in a regular expression, so these
  // marks show that the text is matched literally. 'gone' is not in the prompt and leaves no
  // piece.
  expect(markedPieces('Fade (2 s). Fade out?', ['(2 s)', 'out?', 'gone'])).toEqual([
    { text: 'Fade ', isMarked: false },
    { text: '(2 s)', isMarked: true },
    { text: '. Fade ', isMarked: false },
    { text: 'out?', isMarked: true },
  ]);
  // 'ducked 9 dB' covers places 7 up to 18, and '9 dB' starts at 14, inside it, so the shorter
  // note is dropped. 'not there' is not found at all.
  const notes = ['ducked 9 dB', '9 dB', 'not there'].map((text) => ({ text, means: text }));
  expect(notedPieces('Music, ducked 9 dB.', notes)).toEqual([
    { text: 'Music, ' },
    { text: 'ducked 9 dB', means: 'ducked 9 dB' },
    { text: '.' },
  ]);
});
