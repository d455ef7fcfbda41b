/*
 * Checks the rules of the reference setup by calling its functions directly, without the store or
 * a page. A few shared values describe a reading, a begun setup, a presenter and a take; the
 * tables change one or two fields of them per row. Expected sentences and agent lines are written
 * out in full, so a change of wording in the code has to be made here too.
 */
import type { ReferenceInput, ReferenceReading } from '@vantora/studio-contracts/making/references.ts';
import { expect, test } from 'vitest';
import { linkSource } from './linkSources.data.ts';
import { emptySetup, missingFields, nameOfFile, slotsOf, type Setup } from './setup.ts';
import { copyStyleLine, swapLines } from './setupLines.ts';
import { chosenOption, recreateQuestions, type RecreateFacts } from './recreate.ts';

const logo: ReferenceInput = { label: 'Logo', replaces: 'the mark', kind: 'logo', from_s: 1, times: [[1, 3]] };
/**
 * The logo is in twice on purpose, so that two slots share kind and label and need different keys.
 */
const reading: ReferenceReading = {
  kind: 'aroll',
  title: 'A talk',
  inputs: [{ ...logo, kind: 'person', label: 'Presenter' }, logo, logo],
};
/**
 * The person's slot is skipped. The keys of the other two are 'logo Logo' and 'logo Logo 2'.
 */
const [, first, second] = slotsOf(reading);
/**
 * With a source already there, the rows below show only what else is missing.
 */
const begun: Setup = { ...emptySetup, source: { kind: 'file', path: '/ad.mp4' } };
/**
 * Three looks and none chosen: this presenter alone still lacks something until a row adds a look
 * or sets looks to 1.
 */
const ingrid = { id: 'g', name: 'Ingrid', own: true as const, looks: 3 };
const take = { path: '/home/ada/one.mp4' };

// Each row holds its name, the change to the begun setup, the facts about the source, and the
// sentences in the order in which they should come. The first row expects one sentence although
// the camera is unset too, because that is asked for only once there is a source. In 'the person
// decides' the reading would suggest copying, and the chosen lane overrules it.
test.each<[string, Partial<Setup>, object, string[]]>([
  ['nothing yet', { source: null }, {}, ['Pick a video to continue']],
  ['nobody on camera', {}, {}, ["Pick who's on camera to continue"]],
  ['no takes', { camera: 'copy' }, {}, ['Add your takes to continue']],
  ['no photo', { camera: 'avatar', avatarFrom: 'photo' }, {}, ['Add a photo of who should present to continue']],
  ['no presenter', { camera: 'avatar' }, {}, ['Pick a presenter to continue']],
  ['a presenter of several looks', { camera: 'avatar', presenter: ingrid }, {}, ['Pick a look to continue']],
  [
    'a presenter whose looks are not known yet',
    { camera: 'avatar', presenter: { id: 'g', name: 'Ingrid', own: true } },
    {},
    ['Pick a look to continue'],
  ],
  ['a presenter of one look', { camera: 'avatar', presenter: { ...ingrid, looks: 1 } }, {}, []],
  ['a look', { camera: 'avatar', presenter: { ...ingrid, look: { id: 'l', name: 'On deck' } } }, {}, []],
  ['motion needs nobody', {}, { reading: { ...reading, kind: 'motion' } }, []],
  ['the person decides', { lane: 'motion' }, { reading }, []],
  [
    'an episode',
    {},
    { series: { hasPresenter: true } },
    ['Say what the episode is about to continue', "Pick who's on camera to continue"],
  ],
  [
    'a slot without its file',
    { lane: 'motion', swaps: { [second!.key]: { how: 'upload' } } },
    { reading },
    ['Add a file to continue'],
  ],
])('%s', (_why, change, facts, sentences) => {
  // Field names are dropped, so only the sentences and their order are compared.
  expect(missingFields({ ...begun, ...change }, facts).map(([, sentence]) => sentence)).toEqual(sentences);
});

// Undefined means that the link is not refused. The last row has a host that merely ends in the
// letters of a known one, which must not count as that site.
test.each([
  ['https://www.tiktok.com/@holm/video/7', undefined],
  ['https://www.tiktok.com/@holm/photo/7', "TikTok photo posts can't be imported yet."],
  ['https://youtu.be/x', "YouTube links aren't supported."],
  ['https://nottiktok.com/7', 'Only links from TikTok, Instagram, X or Vantora work here.'],
])('the link %s: %s', (url, refusal) => expect(linkSource(url).refusal).toBe(refusal));

test('the agent is told who is on camera, and of each thing what takes its place', () => {
  const nameOf = ({ path }: { path: string }) => nameOfFile(path);
  const who = { camera: 'copy' as const, takes: [take, { path: 'two.mp4' }], avatarImages: [], presenter: null };
  expect(copyStyleLine(who, nameOf)).toBe(
    "Copy editing style: cut my takes (one.mp4, two.mp4) in this reference's style.",
  );
  // With a look the line has to carry both ids, the look's and its group's.
  const look = { id: 'l', name: 'On deck' };
  expect(copyStyleLine({ ...who, camera: 'avatar', presenter: { ...ingrid, look } }, nameOf)).toBe(
    "Recreate with AI avatar: use the Zentrik avatar Ingrid in its look On deck (avatar_id l, of avatar_group_id g); pass that avatar_id so this exact look speaks, and cut its takes in this reference's style.",
  );
  // Words of blanks only count as no choice, so the second slot reads 'your call' just like the
  // first, which has no entry at all.
  const swaps = {
    [first!.key]: { how: 'type' as const, text: '  ' },
    [second!.key]: { how: 'upload' as const, file: take },
  };
  expect(swapLines(slotsOf(reading), swaps, '30 credits', nameOf)).toEqual([
    'What to swap, slot by slot as Gemini read the reference, each with my choice:',
    'Slot 1 (0:01 to 0:03, whoever presents): your call',
    'Slot 2 (0:01 to 0:03, Logo, in place of the mark): your call',
    'Slot 3 (0:01 to 0:03, Logo, in place of the mark): use my file one.mp4',
  ]);
});

// Facts not named in a row come from the defaults below, where services are there and no words are
// given.
test.each<[Partial<RecreateFacts>, string[]]>([
  [{ camera: 'avatar' }, ['model', 'voice', 'words', 'format']],
  [{ camera: 'avatar', hasWords: true, isSeries: true }, ['model', 'voice']],
  [{ camera: 'copy' }, ['voice', 'format']],
  [{ camera: 'copy', hasServices: false }, ['format']],
])('for %j is asked: %j', (change, ids) => {
  // Keeping hasOrrery6 false leaves out the engines that would bring the question about gestures.
  const facts: RecreateFacts = {
    ...{ camera: null, hasPresenter: true, isSeries: false, hasWords: false, hasServices: true },
    ...{ hasOrrery6: false, voice: null, shape: 'portrait', seconds: 20 },
    ...change,
  };
  const questions = recreateQuestions(facts, {});
  expect(questions.map(({ id }) => id)).toEqual(ids);
  // The series row has no format question, hence the guard; the empty answers make the reference's
  // shape hold.
  const format = questions.find(({ id }) => id === 'format');
  if (format) expect(chosenOption(format, {})).toMatchObject({ value: 'portrait', label: 'Tall, like the reference' });
});
