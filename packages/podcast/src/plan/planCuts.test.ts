/*
 * Checks the cut planner from timed words to finished plan, along with the summary, the search for
 * setup talk and the check of plans from outside. Short talks are written as strings: say gives
 * their words times, planOf finds the silences and plans the cuts, and left reads back the words
 * that survive, so that expected results are plain sentences. The sample talk is read from disk
 * instead, and the check of outside plans is fed bare pairs of numbers.
 */
import { silenceSettings } from '@vantora/studio-contracts/podcast/cutSettings.data.ts';
import type { RecordedWord } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { checkPlan } from './checkPlan.ts';
import { silencesBetween } from './pauses.ts';
import { planCuts } from './planCuts.ts';
import { cutPlanSentence, removedWordsMap } from './planSummary.ts';
import { findSetupTalk, limitSetupTalk } from './setupTalk.ts';

/** "A: …" begins another speaker's words; each "_" is a second of silence. */
function say(text: string): RecordedWord[] {
  let [at, speaker, id] = [0, 'A', 0];
  return text.split(' ').flatMap((token) => {
    // The mark takes no time itself: B's first word begins 0.1 s after A's last one ends.
    if (/^[A-Z]:$/.test(token)) speaker = token[0]!;
    else if (token === '_') at += 1;
    else {
      // Words last 0.3 s and begin 0.4 s apart, so a "_" turns the usual 0.1 s between two words
      // into 1.1 s. In "So _ um" the second word runs from 1.4 to 1.7.
      const word = { text: token, start: at, end: at + 0.3, speaker, src: 'talk.wav', id: `w${(id += 1)}` };
      at += 0.4;
      return [word];
    }
    return [];
  });
}

/**
 * Silence is off unless a test asks for it, so pause cuts don't disturb the cases about words.
 * Options are spread last: silences handed in replace those found here. Without a duration there
 * must be at least one word to take the end from.
 */
function planOf(words: RecordedWord[], { silence = 'off', ...more }: Partial<Parameters<typeof planCuts>[0]> = {}) {
  const duration = more.duration ?? words.at(-1)!.end + 0.5;
  const { max } = silenceSettings[silence as 'faster'];
  const silences = max === undefined ? [] : silencesBetween(words, duration, max);
  return planCuts({ words, duration, style: 'calm', silence, silences, ...more });
}

/**
 * A word is left when a single kept range holds all of it, give or take 0.01 s for rounded edges.
 * One that is cut in half counts as gone.
 */
const left = (words: RecordedWord[], plan = planOf(words)) =>
  words
    .filter(({ start, end }) => plan.keep.some((range) => range.start <= start + 0.01 && range.end >= end - 0.01))
    .map(({ text }) => text)
    .join(' ');

// Many cases sit on either side of a limit: "So we" said three times before the sentence goes on
// shrinks to the last, said four times it stays. A short sentence repeated whole stays too, while
// the long one about the lighthouse is a false start.
test.each([
  ['So, um, we sailed.', 'So, we sailed.'],
  ['A: Is it cold? B: Mhm. A: How cold?', 'Is it cold? Mhm. How cold?'],
  ['It was, mm, cold.', 'It was, cold.'],
  ['I was I was late.', 'I was late.'],
  ['I was, um, I was late.', 'I was late.'],
  ['I wa- I was late.', 'I was late.'],
  ['The the boat left.', 'the boat left.'],
  ['Call 1 1 2 at once.', 'Call 1 1 2 at once.'],
  ['He had had a dog.', 'He had had a dog.'],
  ['We went year after year after year north.', 'We went year after year after year north.'],
  ['I was I was I thought so.', 'I was I thought so.'],
  ['So we so we so we left.', 'so we left.'],
  ['So we so we so we so we left.', 'So we so we so we so we left.'],
  ['go go go go home.', 'go go go go home.'],
  ['A: You left. B: You left.', 'You left. You left.'],
  ['And, you know, it rained.', 'And, it rained.'],
  ['You know each one of them.', 'You know each one of them.'],
  ['It rained, you know.', 'It rained, you know.'],
  [
    'We steered by the old grey lighthouse there. _ We steered by the old grey lighthouse there, and slept.',
    'We steered by the old grey lighthouse there, and slept.',
  ],
  ['It was cold. _ It was cold.', 'It was cold. It was cold.'],
])('“%s” becomes “%s”', (said, kept) => expect(left(say(said))).toBe(kept));

test('the sample talk loses its three ums, the line begun twice and the long pause, and no other word', () => {
  // The path is relative, so the tests have to run from the folder that holds dev.
  const { words } = JSON.parse(readFileSync('dev/films/talk/assets/talk.transcript.json', 'utf8')) as {
    words: RecordedWord[];
  };
  const plan = planOf(words, { duration: 60, silence: 'faster' });
  expect(cutPlanSentence(plan, 'Episode')).toBe('Episode: 3 ums, 1 false start, 2 pauses out');
  // Besides the ums, the words that begin between 11.5 and 16 s are the first try at the line
  // begun twice. These times belong to this transcript and must change with it.
  const gone = words.filter(({ text, start }) => /^um/i.test(text) || (start > 11.5 && start < 16));
  expect(left(words, plan)).toBe(
    words
      .filter((word) => !gone.includes(word))
      .map(({ text }) => text)
      .join(' '),
  );
});

test('muted ums stay in the picture; false starts are cut all the same, and production takes its words along', () => {
  const words = say('We sailed, um, we sailed home. _ Um, cut that out. _ Good.');
  // The span covers the second sentence, which runs from 3.4 to 4.9 s. Its "Um," would be muted
  // like the first, but production wins and takes it as a cut.
  const plan = planOf(words, { fillers: 'mute', production: [{ start: 3.3, end: 5 }] });
  expect(plan.mutes.map(({ texts }) => texts)).toEqual([['um,']]);
  expect(plan.cuts.map(({ why, texts }) => [why, texts?.join(' ')])).toEqual([
    ['restart', 'We sailed,'],
    ['production', 'Um, cut that out.'],
  ]);
  // Cuts are noted before mutes, so the muted um comes last although it is said third.
  expect(Object.values(removedWordsMap(plan)['talk.wav']!).map(({ kind }) => kind)).toEqual([
    ...['restart', 'restart', 'production', 'production', 'production', 'production', 'muted'],
  ]);
});

test('an um under somebody else’s word stays', () => {
  const words = say('So um we left.');
  // B's word has the very times of the um, so cutting one would cut the other.
  const over = { ...words[1]!, id: 'x', text: 'Really?', speaker: 'B' };
  expect(planOf([words[0]!, words[1]!, over, ...words.slice(2)]).cuts).toEqual([]);
});

test('setup talk goes from the first second to the greeting; as much of it as a quarter of the talk is none', () => {
  const talk =
    `Can you hear me? B: Yes. A: Shall we? _ Welcome to the harbour. ${'And so it went on. '.repeat(30)}`.trim();
  const words = say(talk);
  const spans = findSetupTalk(words, 60);
  // "Welcome" begins at 3.8 s, and the cut stops 0.4 s before it.
  expect(spans).toEqual([{ start: 0, end: expect.closeTo(3.4, 1), why: 'before' }]);
  // Exactly a quarter, 15 of 60 s, still passes; 16 s is 26.7% and is refused.
  expect(limitSetupTalk([{ start: 0, end: 15, why: 'before' }], 60).note).toBeUndefined();
  expect(limitSetupTalk([{ start: 0, end: 16, why: 'before' }], 60).note).toContain('taken 27% of the episode');
  expect(findSetupTalk(say('Let’s go to the harbour. Hello is a nice word.'), 60)).toEqual([]);
});

// Cuts may overlap and run past the end, kept ranges may not. The pairs around 30 and 5 s show the
// slack: 0.005 s off is accepted, 0.02 s is a problem. Numbers in the messages count from 1.
test.each([
  { plan: { keep: [[0, 10], [9, 20]] }, problems: ['keep 2 overlaps keep 1.'] }, // prettier-ignore
  { plan: { cuts: [[0, 10], [9, 20]] }, problems: [] }, // prettier-ignore
  { plan: { cuts: [[25, 31]] }, problems: [] },
  { plan: { keep: [[25, 31]] }, problems: ['keep 1 is outside the recording (0.00 to 30.00 s).'] },
  { plan: { mutes: [[30.005, 31]] }, problems: [] },
  { plan: { mutes: [[30.02, 31]] }, problems: ['mute 1 is outside the recording (0.00 to 30.00 s).'] },
  {
    plan: { cuts: [[5], [7, 8], [6, 9]] },
    problems: ['cut 1 has a start or end that is not a number.', 'cut 3 starts before cut 2.'],
  },
  { plan: { cuts: [[5, 4.995]] }, problems: [] },
  { plan: { cuts: [[5, 4.98]] }, problems: ['cut 1 ends before it starts.'] },
])('a plan from outside with $plan', ({ plan, problems }) => {
  // A pair with one number, such as [5], gets an undefined end, which gives the case of an end
  // that is not a number.
  const lists = Object.fromEntries(
    Object.entries(plan).map(([name, list]: [string, number[][]]) => [
      name,
      list.map(([start, end]) => ({ start, end })),
    ]),
  );
  const answer = checkPlan({ ...lists, shots: [{ camera: 'A' }] }, { duration: 30, cameras: ['A', 'B'] });
  expect(answer.ok ? [] : answer.problems).toEqual(problems);
});
