/*
 * Runs lists of kit operations against a local house service, through a kit client and file adder
 * like those of the tool, while approval, Google fonts and the use of a kit are stubs. The tests
 * share one house and one project folder, and the house is sent a reset before each test. Each
 * test opens its own runner, which records what the person was asked, then checks the question,
 * the answer and sometimes the kit as the service has it.
 */
import { createKitClient } from '@vantora/brands/client/kitClient.ts';
import { createKitFileAdder } from '@vantora/brands/files/kitFileAdder.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { openHouse } from '../../../../dev/service/house.ts';
import { kitOp, type KitOp } from './kitOp.ts';
import { runKitOps } from './kitOpsRun.ts';

const holm = 'kit-holm';
let house: Awaited<ReturnType<typeof openHouse>>;
let project: string;
// The logo must be there before a test names it, since preparing refuses a path that isn't a
// regular file. Its content is plain text, as that check doesn't look inside.
beforeAll(async () => {
  house = await openHouse();
  project = await mkdtemp(join(tmpdir(), 'kit-ops-'));
  await writeWhole(join(project, 'assets/logo.png'), 'a picture');
});
afterAll(() => house.close());
// The promise is returned, so a test starts only once the house has answered. Tests change and
// delete kits there, and others count on finding them as they were.
beforeEach(() => fetch(`${house.address}/dev/reset`, { method: 'POST' }));

interface Asked {
  question: string;
  details: string[];
  kitIds: string[];
}

/**
 * Each call makes a separate client and `asked` list on the same house, so two calls can act as
 * two people. `whenAsked` runs after the kits were read and before the first write, which is where
 * a change by somebody else makes the read copy outdated.
 */
function open({
  answer = 'approved',
  whenAsked = async () => {},
}: { answer?: string; whenAsked?: () => Promise<unknown> } = {}) {
  const person = { access: async () => house.access(), signInNow: () => 'ada' };
  const client = createKitClient(person);
  const asked: Asked[] = [];
  // Parsing first gives the operations their trimmed values and defaults, such as weight 400 for a
  // font that names none.
  const run = (ops: object[], assertRunning = () => undefined) =>
    runKitOps(ops.map((op) => kitOp.parse(op)) as KitOp[], {
      ...{ client, project, assertRunning, adder: createKitFileAdder({ person, heldRevision: true }) },
      // Each font without a file fails here, which lets a test show that one failure doesn't stop
      // the operations after it.
      addGoogleFont: () => Promise.reject(new Error('Fraunces has no 500 weight. Its weights are 400, 700.')),
      use: async () => undefined,
      changed: async () => undefined,
      async approve({ details, kitIds, question }) {
        asked.push({ question, details, kitIds });
        await whenAsked();
        return answer as 'approved';
      },
    });
  return { asked, client, run };
}

/**
 * It has no `kitId`, so as it stands it is for the kit of the nearest create before it. Tests that
 * want Holm Ferries spread it and add the id.
 */
const paint = { type: 'add_color', name: 'Rope', hex: '#C8A26B' };

test('a whole list is asked about once; what fails is told, and the rest is done', async () => {
  const { asked, client, run } = open();
  const answer = await run([
    { ...paint, kitId: holm, role: 'accent' },
    { type: 'add_font', kitId: holm, family: 'fraunces', weight: 500 },
    { type: 'add_logo', kitId: holm, file: 'assets/logo.png', kind: 'symbol', label: 'Knot' },
    { type: 'set_rules', kitId: holm, rules: ['Never shout'] },
    { type: 'set_voice', kitId: holm, tone: '', say: ['crossing', 'boat'] },
    { type: 'remove_item', kitId: holm, itemId: 'type/headline' },
  ]);
  // Six operations give eight lines: the rules take a heading and one line for their single rule,
  // and the voice takes one line for each part that is set. An empty tone reads as clearing it.
  expect(asked).toEqual([
    {
      question: 'Make 6 changes to Holm Ferries?',
      kitIds: [holm],
      details: [
        ...['Add color Rope #C8A26B as accent', 'Add font fraunces 500 from Google Fonts'],
        ...['Add logo assets/logo.png as a symbol, labelled "Knot"', 'Set the rules to:', '"Never shout"'],
        ...['Clear the tone', 'Set the words to say: crossing, boat', 'Remove the headline type'],
      ],
    },
  ]);
  expect(answer).toMatchObject({
    made: 5,
    failed: ["Op 2 (add_font) wasn't made: Fraunces has no 500 weight. Its weights are 400, 700."],
    kits: [{ rules: ['Never shout'], voice: { tone: '', say: ['crossing', 'boat'] } }],
  });
  // The kit is read again, so this checks what the service kept and not just what the answer says.
  const { doc } = await client.read(holm);
  expect(doc?.spec?.colors).toContainEqual(expect.objectContaining({ name: 'Rope', role: 'accent' }));
  expect(doc?.spec?.marks?.at(-1)).toMatchObject({ note: 'Knot', kind: 'symbol' });
});

test('changes without a kit are for the one that was just made; several kits are one question', async () => {
  const { asked, run } = open();
  const answer = await run([
    { type: 'create', name: 'Rope Works' },
    paint,
    { type: 'use' },
    { type: 'delete', kitIds: ['kit-nattlys'] },
  ]);
  // Four operations, yet one change: create and use need no yes, and the deletion is counted by
  // itself.
  expect(asked).toMatchObject([
    {
      question: 'Make 1 change to 1 brand kit and delete 1 brand kit?',
      details: [
        'Rope Works:',
        'Add color Rope #C8A26B',
        expect.stringMatching(/^Delete Nattlys, \d+ items$/) as string,
      ],
    },
  ]);
  // A create and a use count as made too. Nattlys is told under `deleted`, while `kits` holds only
  // the kit that was changed.
  expect(answer).toMatchObject({
    made: 4,
    used: 'Rope Works',
    deleted: ['Nattlys'],
    kits: [{ colors: [{ hex: '#C8A26B' }] }],
  });
});

// Each `told` is just a part of the message, which is enough because `toThrow` with a string looks
// for it anywhere in the text.
test.each([
  { why: 'no kit', ops: [paint], told: 'Op 1 (add_color) has no kitId, and no create before it makes a kit.' },
  {
    why: 'a site among others',
    ops: [
      { type: 'create', site: 'a.com' },
      { type: 'rename', name: 'A' },
    ],
    told: 'must be the only op',
  },
  {
    why: 'a shared kit',
    ops: [{ ...paint, kitId: 'kit-studio' }],
    told: "Studio Holm is shared with you, so it can't be changed.",
  },
  {
    why: 'deleting a shared and an unknown one',
    ops: [{ type: 'delete', kitIds: ['kit-studio', 'kit-x'] }],
    told: "No kit has the kitId kit-x. Studio Holm is shared with the person and can't be deleted. Nothing was deleted or asked.",
  },
  { why: 'a file elsewhere', ops: [{ type: 'add_context_file', kitId: holm, file: '../x.md' }], told: "wasn't made" },
  {
    why: 'a font by its family',
    ops: [{ type: 'remove_item', kitId: holm, itemId: 'type/Fraunces' }],
    told: "a font is removed by its text style's role. Use type/headline.",
  },
])('nothing is asked about what cannot work: $why', async ({ ops, told }) => {
  const { asked, run } = open();
  await expect(run(ops)).rejects.toThrow(told);
  // An empty list proves that the refusal came while preparing, before `approve` was called.
  expect(asked).toEqual([]);
});

test('a kit that somebody else changes meanwhile is never written over, and a no changes nothing', async () => {
  // The second client clears a color's role while the question is open, so the revision that the
  // run has read is outdated when it writes. The color fails on that, and the deletion after it is
  // refused for the same reason. With nothing made, the run rejects with both sentences joined.
  const other = open();
  const meanwhile = async () => {
    const { revision = 0 } = await other.client.read(holm);
    await other.client.setColorRole(holm, revision, 'Ink', null);
  };
  const { run } = open({ whenAsked: meanwhile });
  await expect(
    run([
      { ...paint, kitId: holm },
      { type: 'delete', kitIds: [holm] },
    ]),
  ).rejects.toThrow(
    /^Op 1 \(add_color\) wasn't made: The kit has changed.*Holm Ferries wasn't deleted: The kit has changed/,
  );
  const before = await other.client.read(holm);
  expect(await open({ answer: 'declined' }).run([{ ...paint, kitId: holm }])).toMatchObject({ approved: false });
  // An equal revision shows that a declined question led to no write.
  expect((await other.client.read(holm)).revision).toBe(before.revision);
});
