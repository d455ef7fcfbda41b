/*
 * Follows messages with pills through `requestOf` and checks both the words for the agent and the
 * details beside them. Pills are written with the real token writer, so reading them back is
 * tested too. Further tests cover rows, references without their item, the round trip of
 * `joinAbilities` and `splitAbilities`, and the plan that `newProjectPlan` makes from a first
 * message.
 */
import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import { expect, test } from 'vitest';
import { newProjectPlan } from '../newProject/newProjectPlan.ts';
import { writePillToken as token } from '../references/promptReference.ts';
import type { Slot } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { joinAbilities, splitAbilities } from '../references/wordsAndTools.ts';
import { requestOf } from './requestOf.ts';

/**
 * The label defaults to the key and the kind to text; `more` is spread last and can override
 * either.
 */
const slot = (key: string, more: Partial<Slot> = {}) => token({ t: 'slot', key, label: key, kind: 'text', ...more });
const boat = token({ t: 'file', path: 'assets/boat.png', name: 'boat.png', kind: 'image' });
const length = token({ t: 'ability', id: 'length', name: 'Length', seconds: 12 });
/**
 * The role picks the phrase: “opening” makes this moment read “an opening like “Drop””. The same
 * object serves alone and inside a sequence, which is how the test of duplicates gets one id
 * twice.
 */
const moment = { id: 'm', name: 'Drop', role: 'opening', bundle: { sha256: 'a' } };
const reference = slot('reference', { kind: 'video', v: 'ad.mp4', paths: ['assets/ad.mp4'] });

// A string in `says` must match the whole instruction; a pattern checks only the part that matters
// to the case. `details` names just the fields of interest.
test.each<{ why: string; message: string; says: string | RegExp; details?: object }>([
  {
    why: 'a tool is a sentence behind the words, and no part of what the chat calls the request',
    message: joinAbilities('a teaser', [length]),
    says: 'a teaser\n\nMake the video 12 seconds long.',
    details: { ask: 'a teaser', abilities: ['length'] },
  },
  {
    why: 'a kind of film is named apart',
    message: `${token({ t: 'skill', id: 'explainer', name: 'explainer', format: true })} tides`,
    says: '[use the skill “explainer”] tides',
    details: { formatSkill: 'explainer' },
  },
  {
    why: 'a moment named alone and in a sequence brings its notes once',
    message: `${token({ t: 'moment', ...moment })} ${token({ t: 'sequence', id: 'sequence', blocks: [{ moment }] })}`,
    says: 'an opening like “Drop” an opening like “Drop”',
    details: { attachments: [{ path: 'moment:m', moment: moment.bundle }], momentIds: ['m'] },
  },
  {
    why: 'a brand without a file is a website',
    message: slot('brand', { v: 'holm.example' }),
    says: '[brand: take the colors, type and logo from the website holm.example]',
  },
  {
    why: 'a remix without gaps puts the person’s material first',
    message: `${reference} ${slot('person-2', { v: 'me.png', paths: ['assets/me.png'] })}`,
    says: /\[person: use the person, character or avatar in me.png\] My material .* Do not reuse/,
    details: { attachments: [{ role: 'reference' }, { path: 'assets/me.png', kind: 'image' }] },
  },
  {
    why: 'gaps that have no slot stay as in the reference',
    message: `${reference} ${slot('viral-sound', { choice: 'none' })}`,
    says: /without music Do not reuse .* Keep the rest as in the reference: the same kind of setting\.$/,
  },
  {
    why: 'a remix that says how is not told again',
    message: `${reference} Replicate it the same way, but use my brand and my content.`,
    says: /my content\.$/,
  },
])('$why', ({ details = {}, message, says }) => {
  const request = requestOf(message, []);
  if (typeof says === 'string') expect(request.instruction).toBe(says);
  else expect(request.instruction).toMatch(says);
  // Extra fields are allowed, so a case without `details` compares with an empty object and
  // passes. Arrays must still match in length, which is what proves that the repeated moment
  // brings one attachment and one id.
  expect(request.details).toMatchObject(details);
});

test('what a row names goes along, and a cut of words is told with its take', () => {
  const stretch = {
    kind: 'words',
    src: 'a.mp4',
    from: 1.5,
    to: 2,
    text: 'hello',
    take: 'B',
    start: 0,
    end: 1,
  } as const;
  // Neither row has a number, so they are counted 1 and 2. The first carries a pill within its
  // instruction; the second has an empty one, so its line is worded from the cut and the stretch
  // it targets.
  const rows: EditRow[] = [
    { id: 'a', label: 'Title', instruction: `like ${boat}`, target: null, moment: 1 },
    { id: 'b', label: 'Cut', instruction: '', target: stretch, words: { action: 'cut' } },
  ];
  // The message is empty, so nothing follows the numbered lines.
  const { details, instruction } = requestOf('', rows);
  expect(instruction).toBe(
    '1. like @boat.png\n2. Call script.editWords with kind "cut" on the stretch of a.mp4 from 1.5s to 2s, “hello” in the clip with take "B" only, passing take "B".',
  );
  // The picture is named only in a row, not in the message: it is found because `requestOf`
  // searches both for references.
  expect(details.attachments).toMatchObject([{ path: 'assets/boat.png' }]);
});

// Each token has a name or an id but lacks the item it points to, and the whole request is refused
// instead of going out with a gap.
test('a reference that has lost its thing stops the request', () => {
  expect(() => requestOf(token({ t: 'brand', name: 'Holm' }), [])).toThrow('This brand reference is missing its item');
  expect(() => requestOf(token({ t: 'film', id: 'f' }), [])).toThrow('This video reference is missing its video');
});

// `joinAbilities` writes one blank after each tool and `splitAbilities` removes at most one, so a
// blank that begins the words survives. The boat is no ability and stays among the words, and the
// same tool given twice comes back twice, in order.
test.each(['', ' begins with a blank', `${boat} first`])('“%s” comes back from among its tools as it was', (words) => {
  expect(splitAbilities(joinAbilities(words, [length, length]))).toEqual({ words, tokens: [length, length] });
});

// All that a case holds besides its message is compared as the plan, so a new field in the plan
// has to be added to every row. The cases show a name ending where a reference interrupts the
// words, and a lone file giving its own name without asking the agent.
test.each([
  { message: `${length} a red title over ${boat} at dawn`, name: 'A red title over', asksAgent: true },
  { message: `${boat} at dawn`, name: 'At dawn', asksAgent: true },
  { message: `${token({ t: 'project', path: '/a', name: 'A' })} at dawn`, name: 'Untitled', asksAgent: true },
  {
    message: `${boat}, ${token({ t: 'slot', key: 'person', label: 'Person', kind: 'image' })} waves`,
    name: 'Waves',
    asksAgent: true,
  },
  { message: boat, name: 'Boat', asksAgent: false },
  { message: `make a video of ${boat}`, name: 'Boat', asksAgent: true },
  { message: 'https://www.holm-ferries.co.uk', name: 'Holm Ferries', asksAgent: true },
])('a new project is called $name', ({ message, ...plan }) => expect(newProjectPlan(message)).toEqual(plan));
