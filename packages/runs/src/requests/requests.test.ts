import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { join } from 'node:path';
import { expect, test } from 'vitest';

import { createUsageProbe } from '@vantora/agents/limits/usageProbe.ts';
import { createChatStore } from '../chats.ts';
import { openJobs } from '../jobs.testkit.ts';
import { withSkillMentions } from '../prompt/skillMentions.ts';
import { improvePrompt } from './improvePrompt.ts';
import { createNotices } from './notices.ts';
import { openChatOffer } from './openChatOffer.ts';
import { createRequestsUnasked } from './requestsUnasked.ts';
import { assertNotResent } from './sendGuards.ts';

/**
 * These hold just the fields that the guard reads, hence the cast. `own` has been sent again as
 * `again`, `theirs` came with the project, and `busy` is still at work on the comment thread
 * `title`.
 */
const jobs = [
  { id: 'own' },
  { id: 'again', retryOf: 'own' },
  { id: 'theirs', shipped: true },
  { id: 'busy', status: 'running', threadIds: ['title'] },
].map((job) => ({ ...job, projectPath: '/film' }) as AgentJob);

// The first case passes because no job has `again` as its `retryOf`, and naming `own` in
// `replaces` is not a resend. The last passes because the job being replaced does not count as
// busy. The number reads `#?` since the request carries no rows to find it in.
test.each([
  { request: { retryOf: 'again', replaces: ['own'] }, says: 'sent' },
  { request: { retryOf: 'own' }, says: 'already sent again' },
  { request: { retryOf: 'theirs' }, says: 'came with this project' },
  { request: { replaces: ['own', 'theirs'] }, says: 'came with this project' },
  { request: { threadIds: ['title'] }, says: 'still on comment #?' },
  { request: { threadIds: ['title'], takesPlaceOf: 'busy' }, says: 'sent' },
])('$request: $says', async ({ request, says }) => {
  // The async wrapper turns the guard's synchronous throw into a rejection. The anchored pattern
  // below keeps `sent` from matching the refusal "already sent again".
  const send = async () => assertNotResent(jobs, '/film', request);
  expect(await send().then(() => 'sent', String)).toMatch(says === 'sent' ? /^sent$/ : says);
});

test('requests of other apps run unasked only after a yes, and only for who said it', async () => {
  const { project, send, table } = await openJobs();
  let account = 'ada';
  // Each call makes a new instance over the same file, so the later `open().isOn()` shows that the
  // yes was written to disk and not just remembered.
  const open = () =>
    createRequestsUnasked({ file: join(project, 'unasked.json'), account: async () => account, table });
  const [unasked, job] = [open(), send({ from: 'Claude' })];
  expect([await unasked.choose(true, async () => false), job.status]).toEqual([false, 'waiting']);
  expect([await unasked.choose(true, async () => true), job.status]).toEqual([true, 'running']);
  expect(await open().isOn()).toBe(true);
  // The saved yes belongs to `ada`, so the same instance must leave the next request waiting once
  // `ben` is signed in.
  account = 'ben';
  const next = send({ from: 'Claude' });
  await unasked.follow(next);
  expect(next.status).toBe('waiting');
});

test('a suggested chat opens once, also when it is pressed twice', async () => {
  const { end, project, send, table } = await openJobs();
  const [job, chatStore] = [send(), createChatStore()];
  await end(job, { chatOffer: { title: 'Trailer', brief: 'Cut a trailer' } });
  // Both presses start before either has finished. Which of them wins is left open, so the
  // statuses are sorted before they are compared.
  const presses = await Promise.allSettled([1, 2].map(() => openChatOffer({ table, chatStore }, job.id)));
  expect(presses.map(({ status }) => status).toSorted()).toEqual(['fulfilled', 'rejected']);
  const { current, starts } = await chatStore.state(project);
  expect(starts).toHaveLength(1);
  expect(table.all()).toMatchObject([{}, { instruction: 'Cut a trailer', chatStart: { id: current } }]);
});

test('an agent hears once of what it has ordered, and of nothing after somebody else pays', async () => {
  const { end, project, send, table } = await openJobs();
  let payer = 'ada';
  const notices = createNotices({ table, payer: () => payer });
  table.onEvent(({ job }) => notices.follow(job));
  const job = send();
  await end(job, { sessionId: 'session' });
  const order = { runId: job.id, providerId: 'p', noun: 'music', files: [{ path: 'a.mp3' }] };
  const tell = () => notices.paidResult(project, order, () => true);
  // The length is read after both calls: the original job and one notice make 2, so telling the
  // same order twice added a single job.
  expect([tell(), tell(), table.all().length]).toEqual([false, false, 2]);
  expect(table.all()[1]!.instruction).toContain('the paid music that you ordered is ready: "a.mp3"');
  await end(table.all()[1]!);
  // Once the notice has run, telling reports true. The same text queued twice is accepted the
  // first time and gives undefined the second.
  expect([tell(), notices.queue(job.id, 'Ready'), notices.queue(job.id, 'Ready')]).toEqual([true, 'queued', undefined]);
  payer = 'ben';
  // A change of payer also makes the notice that is already queued no longer current, besides
  // stopping new ones.
  expect([table.all()[2]!.own.request.isCurrent?.(), notices.queue(job.id, 'More')]).toEqual([false, undefined]);
});

// The first reply has words around its JSON and is still read; the second has one of the three
// versions, so nothing is returned.
test.each([
  { reply: 'Here: {"clearer":{"text":"a"},"bolder":{"text":"b"},"shorter":{"text":"c"}}', texts: ['a', 'b', 'c'] },
  { reply: '{"clearer":{"text":"a"}}', texts: undefined },
])('better words for an idea come as three or not at all', async ({ reply, texts }) => {
  const start = () => ({ turn: async () => reply, close: async () => {} });
  const rewrites = await improvePrompt({ idea: 'A ferry', purpose: 'video' }, start, new AbortController().signal);
  expect(rewrites?.map(({ text }) => text)).toEqual(texts);
});

// The third case guards paths: `/storyboard/a.md` begins like the skill but goes on, and `/other`
// names no known skill, so the text stays as it was.
test.each([
  ['claude', 'Plan it with /storyboard please', '/planning:storyboard Plan it with please'],
  ['codex', '$storyboard', 'Use the "planning:storyboard" skill for this request.\n\n$storyboard'],
  ['claude', 'Read /storyboard/a.md and /other', 'Read /storyboard/a.md and /other'],
])('a skill named to %s: %s', (engine, words, text) => {
  expect(withSkillMentions(words, engine, [{ name: 'storyboard', command: 'planning:storyboard' }]).text).toBe(text);
});

test('the usage of an account is asked for once in a while, and never counts for another', async () => {
  // The second report is empty, so the repeated 12 and 40.5 prove that the first reading was
  // reused. The other config directory takes the empty report and gets no figures.
  const reports = ['Current session: 12% used\nCurrent week (all models): 40.5% used', ''];
  const read = createUsageProbe(
    async () => reports.shift()!,
    () => 0,
  );
  const used = async (env = {}) => (await read(env, { wait: true })).map(({ usedPercent }) => usedPercent);
  expect([await used(), await used(), await used({ CLAUDE_CONFIG_DIR: '/other' })]).toEqual([
    [12, 40.5],
    [12, 40.5],
    [],
  ]);
});
