/*
 * Checks what an agent gets to hear: words sent into a running turn, the turns before a fork, and
 * the standing instructions. Some tests work on a bare table of jobs and set times and sessions by
 * hand; others start real runs and read the prompts that the agent was given. The later ones
 * follow a turn that moves to another project, even past a restart, and the app's own steps in the
 * log.
 */
import { cp, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';

import { createGuideCopies } from '@vantora/agents/skills/guideCopies.ts';
import { createRunGuides } from '@vantora/agents/skills/runGuides.ts';
import { createChatStore } from './chats.ts';
import { conversationOf } from './conversation.ts';
import { createJobControls } from './jobControls.ts';
import { openJobs } from './jobs.testkit.ts';
import { openRuns, repository } from './runs.testkit.ts';

test('what an agent drops comes again though it took what came after, and nothing comes twice', async () => {
  const { send, table } = await openJobs();
  const controls = createJobControls(table);
  const job = send();
  const answers: ((isTaken: boolean) => void)[] = [];
  // Each steer stays open until the test settles it, so that all four are under way before the
  // first answer.
  job.own.agent.turn = { write: () => true, steer: () => new Promise((settle) => answers.push(settle)) };
  for (const text of ['In red', 'Larger']) await controls.steer(job.id, { text });
  for (const note of ['The clip is ready.', 'The voice is ready.']) controls.tell(job.id, note);
  // Even places are refused and odd ones taken: "In red" (0) and "The clip is ready." (2) are
  // dropped, "Larger" (1) and "The voice is ready." (3) are not.
  for (const [place, answer] of answers.entries()) answer(place % 2 === 1);
  // Lets the handlers of the settled promises run before anything is counted.
  await Promise.resolve();
  // "Larger" was taken, but the count cannot pass the dropped "In red" before it.
  expect(job.steersDelivered).toBe(0);
  expect(controls.takeSteer(job.id)).toMatchObject({ text: 'In red', notes: { text: 'The clip is ready.' } });
  // Once "In red" is fetched the count covers both, and nothing is left to hand out.
  expect([job.steersDelivered, controls.takeSteer(job.id)]).toEqual([2, null]);
});

test('a fork hears all that led to it, and never writes into the conversation that it came from', async () => {
  const { end, send, table } = await openJobs();
  // Chat b left the first chat at 10, and c left b at 30. Only turns begun by then belong to the
  // fork.
  const chats = [undefined, { id: 'b', at: 10, forkOf: null }, { id: 'c', at: 30, forkOf: 'b' }];
  const say = async (instruction: string, chat: number, startedAt: number) =>
    end(send({ instruction, chatStart: chats[chat] }), { startedAt, sessionId: `session-${chat}` });
  await say('one', 0, 1);
  await say('two', 1, 20);
  // Begun at 25, after b had left at 10: it is in the first chat, but not in what c came from.
  await say('too late', 0, 25);
  const { heard, resume } = conversationOf(send({ chatStart: chats[2] }), table.all());
  // Nothing was said in c yet, so there is no session to resume; those of the other chats must not
  // be taken.
  expect([resume, heard.map(({ text }) => text)]).toEqual([undefined, ['one', 'two']]);
});

test('a fork of a fork in which nothing was said goes on from the same words', async () => {
  const { end, project, send, table } = await openJobs();
  const chats = createChatStore();
  const isEmpty = (chat: string) => !table.all().some(({ chatStart }) => chatStart?.id === chat);
  await end(send({ instruction: 'one' }), { startedAt: 1, sessionId: 'session' });
  await chats.fork(project, { isEmpty });
  // Forks a chat that has no turns of its own, so the words must be found further back.
  await chats.fork(project, { isEmpty });
  const next = send({ chatStart: await chats.current(project) });
  expect(conversationOf(next, table.all()).heard.map(({ text }) => text)).toEqual(['one']);
});

test('standing instructions and skills go into a conversation once, and again when they have changed', async () => {
  const { asked, env, folder, start } = await openRuns();
  // The same skills, copied to another folder: enough to make the instructions count as changed.
  const guidesIn = (target: string) =>
    createRunGuides({
      copies: createGuideCopies({ source: join(repository, 'app/resources/skills'), target: join(folder, target) }),
      ...{ env: async () => env, toolNames: async () => undefined, features: () => [] },
    });
  let guides = guidesIn('old');
  // Looks up `guides` at each run, so the exchange below reaches the third one without a new
  // start.
  const { ended, send } = start({ guides: { forRun: (run) => guides.forRun(run) } });
  await ended(send('hello', { engine: 'copilot' }));
  await ended(send('as an /moment-film', { engine: 'copilot' }));
  guides = guidesIn('new');
  await ended(send('hello', { engine: 'copilot' }));
  // For each prompt: whether it held the rules, then the names of the skills written out in it.
  const told = (await asked()).map(({ prompt }) => [
    prompt.includes('<app_rules>'),
    ...[...prompt.matchAll(/^## Skill from .*\/([\w-]+)\/SKILL\.md$/gm)].map(([, name]) => name),
  ]);
  // The second turn adds just the skill that it names; the third brings the rules again, but no
  // skill.
  expect(told).toEqual([[true, 'vantora-studio'], [false, 'moment-film'], [true]]);
});

test('a turn goes on in the project that its agent opens: its card, its step and its next words', async () => {
  // The entry gets the folder as its id, so that the end of the test can tell in which project it
  // was made.
  const begin = async (film: string) => ({ end: async () => ({ id: film, files: [{ path: 'index.html' }] }) as never });
  const { asked, ended, folder, project, runs, send, start, until } = await openRuns({ history: { begin } });
  const [other, busy, shown] = ['other', 'busy', 'shown'].map((name) => join(folder, name)) as [string, string, string];
  for (const film of [other, busy, shown]) await cp(project, film, { recursive: true });
  // The attachment makes `shown` a reference of this turn, which is why moving into it is refused
  // below.
  const id = send('ask', { attachments: [{ kind: 'project', path: `reference:${shown}` }] });
  // One waits behind the asking turn in its project; the other hangs and so keeps `busy` occupied.
  const [behind, there] = [send('hello'), send('hang', { projectPath: busy })];
  // With its question open the turn is surely in the middle of its work when it is moved.
  const { question } = await until(id, (job) => job.question);
  const job = runs.table.find(id)!;
  await expect(runs.moveTurn(job, busy)).rejects.toThrow('Another request works in it');
  await expect(runs.moveTurn(job, shown)).rejects.toThrow('may only read it');
  await runs.moveTurn(job, other);
  expect([runs.table.list(other).length, runs.table.show(behind)?.status]).toEqual([1, 'queued']);

  runs.table.cancel(there);
  runs.controls.answer(id, question!.id, { [question!.items[0]!.id]: ['Warm'] });
  // The entry belongs to the new project, and the one left behind is now told as a reference.
  expect(await ended(id)).toMatchObject({ historyEntryId: other, referenceChanges: [{ dir: project }], number: 1 });
  await ended(behind);
  await ended(send('title "Next"', { projectPath: other }));
  // The next turn in the new project knows what the moved one said.
  expect((await asked()).at(-1)!.prompt).toContain('It is Warm now.');
  expect(await readFile(join(other, 'index.html'), 'utf8')).toContain('Next');

  await runs.end();
  // A second start has to read the runs from what was kept: the moved one must turn up in its new
  // project alone.
  const next = start().runs;
  await Promise.all([project, other].map(next.open));
  expect([project, other].map((film) => next.table.list(film).some((one) => one.id === id))).toEqual([false, true]);
});

test('work of the app stands in the log of a run as its steps', async () => {
  const { send, table } = await openJobs();
  const controls = createJobControls(table);
  const { id } = send({ inner: { resumeFrom: 'earlier' } });
  // `step` answers a function that ends the step; words given to it mark the step as failed and
  // become its output.
  controls.step(id, 'Cutting out the person')('No person was found.');
  controls.report(id, [{ kind: 'stage', at: 1, row: { key: 'title', kind: 'text', label: 'Title' } }]);
  expect(table.show(id)?.log).toMatchObject([
    { kind: 'step', target: 'Cutting out the person', failed: true, output: 'No person was found.' },
    { kind: 'stage' },
  ]);
  expect([controls.conversation(id), controls.conversation('none')]).toEqual(['earlier', null]);
});
