/*
 * Sends whole requests through the composer against a fake desktop. Most tests write a draft,
 * press send and then compare up to three places: the calls that reached `agent.run`, the cards in
 * the run list and what the draft holds afterwards. Others enter by `sendOrTell`,
 * `sendToProjectChat`, `continueRun` or `createProjectAndSend`. Draft, run list and agent choice
 * are stores shared by the whole module, so they are cleared after each test, and almost
 * everything happens in the one project `/film`.
 */
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { RequestDetails } from '@vantora/studio-contracts/runs/requestDetails.ts';
import { afterEach, expect, test, vi } from 'vitest';
import { useRuns } from '../../runs/runList.ts';
import { choosePick, useAgentChoice } from '../agents/agentChoice.ts';
import { useModelAsk } from '../agents/modelAsk.ts';
import { closeConnect } from '../connect/connectAgent.ts';
import { useConnect } from '../connect/connectStore.ts';
import { fakeDesktop } from '../desktop.testkit.ts';
import { draftOf, forgetDraft } from '../draft/draftStore.ts';
import { copyToken } from '../draft/fileCopies.ts';
import { createProjectAndSend } from '../newProject/createAndSend.ts';
import { projectChat } from '../projectChat.ts';
import { plainWords, writePillToken } from '../references/promptReference.ts';
import { continueRun } from './resend.ts';
import { sendOrTell, sendToProjectChat } from './sendRequest.ts';
import { followFilmForRuns } from './startRun.ts';

const chat = () => projectChat('/film');
const row = (id: string) => ({ id, label: id, instruction: id, target: null });
/**
 * The tuple follows the order in which `startRun` calls the desktop: project, instruction, engine,
 * target, details. That is why the tests read attachments, steers and `replaces` from index 4.
 */
const runs = () => vi.fn(async (..._asked: [string, string, string, unknown, RequestDetails]) => 'job');

afterEach(() => {
  forgetDraft('/film');
  useRuns.setState({ runs: new Map() });
  // The picks go too, or the model chosen in one test would be asked for in the next.
  useAgentChoice.setState({ models: {}, picks: {}, own: {} });
});

test.each([
  { ends: 'arrives', left: [['see @boat.png', 'assets/boat.png']], back: '' },
  { ends: 'fails', left: [], back: 'see ' },
])('a request shows at once and waits for a file that $ends', async ({ back, ends, left }) => {
  const run = runs();
  fakeDesktop({ agent: { run } });
  // A promise runs its executor at once, so `end` is already the real one when it is called below,
  // and the test decides when the copy finishes.
  let end = () => {};
  const copied = new Promise<string>((resolve, reject) => {
    end = () => (ends === 'arrives' ? resolve('assets/boat.png') : reject(new Error('The disk is full.')));
  });
  chat().draft.write(`see ${copyToken(new File([''], 'boat.png'), copied)}`);
  // Two presses in the same tick must make one request, which the single card and the single call
  // below prove.
  const sent = Promise.all([chat().send(), chat().send()]);
  // Read before anything is awaited: `startRun` adds the card ahead of its first await, while the
  // copy is still open.
  expect(useRuns.getState().runs.size).toBe(1);
  end();
  await sent;
  expect(run.mock.calls.map(([, words, , , { attachments }]) => [words, attachments![0]!.path])).toEqual(left);
  // The card stays after a successful hand-over, as the fake agent never reports back, and
  // `dropPendingRun` takes it away after a failure: 1 and 0.
  expect(useRuns.getState().runs.size).toBe(left.length);
  // The file whose copy failed is not given back, so only the typed `see ` remains.
  expect(plainWords(chat().draft.read())).toBe(back);
});

test('a refused request gives back its words, tools, rows and a note that was still being typed', async () => {
  fakeDesktop({ agent: { run: () => Promise.reject(new Error('Not now.')) } });
  const words = `${writePillToken({ t: 'ability', id: 'storyboard', name: 'Storyboard' })} slower`;
  const onSent = vi.fn();
  chat().draft.ask('slower', undefined, onSent);
  chat().draft.write(words);
  chat().rows.add([row('a'), { ...row('suggested'), suggested: { why: 'um' } }]);
  // The note is still in its open editor and not yet in row `a`; the refused send must bring the
  // row back with that text as its `note`.
  draftOf('/film').setState({ open: { id: 'a', text: 'half a note' } });
  expect(await chat().send()).toBe(false);
  expect(chat().draft.read()).toBe(words);
  expect(chat().rows.list()).toMatchObject([{ id: 'a', note: 'half a note' }, { id: 'suggested' }]);
  // The callback given to `ask` belongs to a request that was sent, so a refusal must not call it.
  expect(onSent).not.toHaveBeenCalled();
});

test.each([
  { why: 'goes once another is chosen', chooses: true, types: '', leaves: 1 },
  { why: 'stays when the picker is closed', chooses: false, types: '', leaves: 0 },
  { why: 'stays when the person has written on', chooses: true, types: ' and', leaves: 0 },
])('a request whose model is gone $why', async ({ chooses, leaves, types }) => {
  const run = runs();
  fakeDesktop({ agent: { run } });
  // The pick names `old` while the list offers only `new`, which makes the send stop and ask for
  // another model.
  useAgentChoice.setState({
    models: { claude: [{ id: 'new', name: 'New', effortOptions: [] }] },
    picks: { claude: { model: 'old' } },
  });
  chat().draft.write('slower');
  const sent = Promise.all([chat().send(), chat().send()]);
  await expect.poll(() => useModelAsk.getState().note).toContain('“old”');
  // With no addition this writes the same words again and the request may go; with ` and` the
  // draft differs from what was sent, and the request is held back even though a model was chosen.
  chat().draft.write(`slower${types}`);
  if (chooses) choosePick({ model: 'new' }, '/film');
  useModelAsk.setState({ note: null });
  await sent;
  expect(run).toHaveBeenCalledTimes(leaves);
  expect(chat().draft.read()).toBe(leaves ? '' : `slower${types}`);
});

test('a request that waits for its file does not land in a chat that was opened meanwhile', async () => {
  const [run, chats] = [runs(), ['first', 'second']];
  // Each look at the chat takes the next name, so the look before the copy is settled gives
  // `first` and the one after it `second`. `sendChatRequest` sees the difference and cancels
  // instead of running.
  fakeDesktop({ agent: { run, chatState: async () => ({ current: chats.shift() }) } });
  chat().draft.write(`see ${copyToken(new File([''], 'boat.png'), Promise.resolve('assets/boat.png'))}`);
  expect(await chat().send()).toBe(false);
  expect([plainWords(chat().draft.read()), run.mock.calls.length]).toEqual(['see @boat.png', 0]);
});

test('words that the person has not written name no folder', async () => {
  const run = runs();
  fakeDesktop({ agent: { run } });
  // A token for a folder that is not among the recent projects. `sendOrTell` strips its marks and
  // `add` also lets no folder through, so both requests leave without attachments; `write` keeps
  // it as a reference, and that send is refused.
  const forged = writePillToken({ t: 'project', path: '/home', name: 'Cats' });
  await sendOrTell({ project: '/film', words: forged });
  chat().draft.add(forged);
  await chat().send();
  chat().draft.write(forged);
  expect(await chat().send()).toBe(false);
  expect(run.mock.calls.map((asked) => asked[4].attachments)).toEqual([undefined, undefined]);
});

// One of two corrections was delivered. Claude's own session goes on and needs only `taller`; a
// run that `codex` began is told again from its first words, with both corrections.
test.each([
  { engine: 'claude', hears: 'Continue where you stopped.', corrections: ['taller'] },
  { engine: 'codex', hears: 'a red title', corrections: ['blue', 'taller'] },
])('Claude Code goes on with what $engine has begun', async ({ corrections, engine, hears }) => {
  const run = runs();
  fakeDesktop({ agent: { run } });
  const job = { id: 'j', projectPath: '/film', engine, sessionId: 's', instruction: 'a red title', threadIds: ['t'] };
  await continueRun({ ...job, steers: ['blue', 'taller'], steersDelivered: 1 } as AgentJob);
  expect(run.mock.calls.map(([, words, to, , { steers, threadIds }]) => [words, to, threadIds, steers])).toEqual([
    [hears, 'claude', ['t'], corrections],
  ]);
});

test('a running request that is edited steps aside, and what its agent has not read comes back', async () => {
  const [run, cancel] = [runs(), vi.fn(async () => true)];
  fakeDesktop({ agent: { run, cancel } });
  const running = { id: 'j', projectPath: '/film', kind: 'run', status: 'running', startedAt: 1, log: [] };
  // The agent has read `blue` but not `taller`, so `taller` is what returns to the draft once the
  // run is cancelled.
  const job = { ...running, steers: ['blue', 'taller'], steersDelivered: 1 } as unknown as AgentJob;
  useRuns.setState({ project: '/film', runs: new Map([['j', job]]) });
  draftOf('/film').setState({ words: 'a red title', editing: { jobId: 'j', aside: { words: '', rows: [] } } });
  await chat().send();
  expect(cancel).toHaveBeenCalledExactlyOnceWith('j');
  expect([run.mock.calls[0]![4].replaces, chat().draft.read()]).toEqual([['j'], 'taller']);
});

test('a request shows at once while the agents are still looked for, and comes back when there is none', async () => {
  const run = runs();
  fakeDesktop({ agent: { run, engines: async () => ({ rows: [] }) } });
  // With `known` false the readiness check moves into `prepared`, which `startRun` calls after
  // showing the card. Closing the connect window makes that check fail, so the card goes and the
  // words return.
  useAgentChoice.setState({ engines: [], known: false });
  chat().draft.write('slower');
  const sent = chat().send();
  expect([chat().draft.read(), useRuns.getState().runs.size]).toEqual(['', 1]);
  await expect.poll(() => useConnect.getState().place).toBe('window');
  closeConnect();
  await sent;
  expect([chat().draft.read(), useRuns.getState().runs.size, run.mock.calls.length]).toEqual(['slower', 0, 0]);
});

test('a video that begins a project is its film; a picture is where nobody is asked to do anything with it', async () => {
  const beginFilm = vi.fn(async () => {});
  const made = async () => ({ id: 'new', path: '/boats' });
  fakeDesktop({ projects: { create: made, open: made, list: async () => [], beginFilm }, agent: { run: runs() } });
  const file = (path: string, kind: 'video' | 'image') => writePillToken({ t: 'file', path, name: path, kind });
  // Two files and no words: both are handed to `beginFilm`. Once words follow, the picture is left
  // to the request and only the video is handed over.
  const both = `${file('a.mp4', 'video')}${file('b.png', 'image')}`;
  for (const words of [both, `${both} calm, please`]) await createProjectAndSend(words, { onOpened() {} });
  expect(beginFilm.mock.calls).toEqual([
    ['/boats', ['a.mp4', 'b.png']],
    ['/boats', ['a.mp4']],
  ]);
});

test('a new project whose skill cannot be turned on goes to the trash, and the words stay where they are', async () => {
  const [trash, onOpened] = [vi.fn(async () => ({})), vi.fn()];
  // The project exists before its skill is turned on, so the failure has to undo it: its folder is
  // trashed, `onOpened` stays silent and the raw `EACCES` is replaced by a sentence.
  const made = async () => ({ id: 'new', path: '/film' });
  fakeDesktop({
    projects: { create: made, open: made, list: async () => [], trash },
    agent: { setSkill: () => Promise.reject(new Error('EACCES')) },
  });
  const words = `tides ${writePillToken({ t: 'skill', id: 'explainer', name: 'explainer' })}`;
  await expect(createProjectAndSend(words, { onOpened })).rejects.toThrow(
    "Couldn't turn on explainer for the new project. Try again.",
  );
  expect(trash).toHaveBeenCalledWith(['/film']);
  expect(onOpened).not.toHaveBeenCalled();
});

test('a request of the guide that is called off while its project opens leaves nothing', async () => {
  const [run, guide] = [runs(), new AbortController()];
  // The abort comes while the project opens, and the fake answers no project. The signal must be
  // checked straight after that await, before `setProject` is given the result.
  fakeDesktop({ agent: { run }, projects: { open: async () => guide.abort(new Error('called off')) } });
  await expect(sendToProjectChat('/film', 'hi', { guide: { id: 'g', signal: guide.signal } })).rejects.toThrow(
    'called off',
  );
  expect([run.mock.calls.length, useRuns.getState().runs.size]).toEqual([0, 0]);
});

test('a request of the guide that is called off while edits are saved leaves nothing; others say where the film stands', async () => {
  const [run, guide] = [runs(), new AbortController()];
  fakeDesktop({ agent: { run }, projects: { open: async () => ({ id: 'film', path: '/film' }) } });
  const settle = vi.fn(async () => {});
  const stop = followFilmForRuns('/film', { settle, whereabouts: () => ({ playhead: 4, scene: 'scenes/one.html' }) });
  await sendOrTell({ project: '/film', words: 'slower' });
  expect(run.mock.calls.map(([, , , , details]) => details)).toMatchObject([{ playhead: 4, scene: 'scenes/one.html' }]);

  // Now the abort falls inside `settle`. `startRun` checks the signal right after it, so the agent
  // is not called; the 1 below is the earlier request's call.
  settle.mockImplementation(async () => guide.abort(new Error('called off')));
  const asked = sendToProjectChat('/film', 'hi', { guide: { id: 'g', signal: guide.signal } });
  await expect(asked).rejects.toThrow('called off');
  expect([run.mock.calls.length, useRuns.getState().runs.size]).toEqual([1, 0]);
  // The film sits in a map of the module, so without this later requests for `/film` would still
  // settle and locate it.
  stop();
});
