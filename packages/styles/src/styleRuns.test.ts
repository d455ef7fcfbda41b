/*
 * Runs the extraction of a style from end to end on a film in a temporary folder, with a stub in
 * place of the model. The helper writes the project, its agent jobs and one chat, and records the
 * progress told and every question asked. Each test then starts a run, often with the stub wrapped
 * so that something goes wrong at a chosen moment, and checks how the run ended and what the
 * library holds.
 */
import type { StyleProgress } from '@vantora/studio-contracts/styles/savedStyle.ts';
import { appendJsonLines } from '@vantora/system/files/jsonFile.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { mkdtemp, readdir, readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { readStyle } from '../../../dev/service/styleReader.ts';
import type { AskModel } from './extraction/stylePass.ts';
import { createStyleLibrary } from './styleLibrary.ts';
import { createStyleRuns } from './styleRuns.ts';

const session = '0a1b2c3d-0000-4000-8000-00000000000a';
/**
 * Stands in the hidden file and in the chat, so a test can search the questions for it.
 */
const token = 'ghp_0123456789abcdefghij';
const picture = Buffer.from('a picture').toString('base64');
const film = `<style>
h1 { color: #16130f;
  font-family: Fraunces }
</style>
<h1>Ferry</h1>`;

/** A film that Claude Code has made, together with the app's own agent and with one whose chats nobody reads. */
async function openFilm(engines = ['claude', 'claude', 'quor', 'codex']) {
  const home = await mkdtemp(join(tmpdir(), 'style-run-'));
  const [project, claude] = [join(home, 'film'), join(home, 'claude')];
  await writeWhole(join(project, 'index.html'), film);
  await writeWhole(join(project, '.env'), `KEY=${token}\n`);
  // Jobs of the "claude" engine share one session, the one whose chat is written below; the others
  // get their position added, as in the session id followed by 2. Later jobs have an earlier
  // start: 10, 9, 8, 7.
  const jobs = engines.map((engine, at) => ({
    ...{
      id: `job-${at}`,
      projectPath: project,
      status: 'done',
      engine,
      sessionId: engine === 'claude' ? session : `${session}${at}`,
      startedAt: 10 - at,
    },
    ...{ instruction: 'Make it calm', log: [{ kind: 'text', text: 'It is calm now.' }] },
  }));
  await appendJsonLines(join(project, '.vantora/agent-runs.jsonl'), jobs);
  // Sits inside a tool's result, where the transcript has to look for pictures too.
  const image = { type: 'image', source: { type: 'base64', media_type: 'image/png', data: picture } };
  const said = [
    { type: 'user', message: { content: `Quiet colours, and my key is ${token}` } },
    { type: 'assistant', message: { content: [{ type: 'tool_use', name: 'Edit', input: { file: 'index.html' } }] } },
    { type: 'user', message: { content: [{ type: 'tool_result', content: [image] }] } },
  ];
  await appendJsonLines(join(claude, 'film', `${session}.jsonl`), said);

  const told: StyleProgress[] = [];
  const asked: string[] = [];
  const library = createStyleLibrary(join(home, 'styles'));
  const runs = createStyleRuns({
    library,
    folder: join(home, 'runs'),
    sessionFolders: async () => ({ claude, codex: home, grok: home, home }),
    publish: (progress) => void told.push(progress),
  });
  const ask: AskModel = async ({ blocks }) => {
    const [first] = blocks;
    const prompt = first?.type === 'text' ? first.text : '';
    // Keeps the whole question, pictures included, since the tests look for what must and must not
    // be in it.
    asked.push(JSON.stringify(blocks));
    return { text: readStyle(prompt) ?? '', replies: [], cut: false };
  };
  return { asked, home, library, project, runs, told, ask, take: (name: string) => runs.start({ project, name, ask }) };
}

test('a style is taken from a film and its chats, and no secret leaves with them', async () => {
  const { asked, home, library, project, runs, take, told } = await openFilm();
  // Not awaited, so that the next start meets a run that is still going.
  const first = take('Ferry');
  await expect(take('Other')).rejects.toThrow('A style is already being extracted. Wait for it or cancel it first.');
  // Names a project without a run, and the one that is going must not end by it.
  runs.cancel('/another');
  const done = await first;
  expect(done).toMatchObject({ at: 'done', name: 'Ferry', claims: 3 });
  // As a set, because a stage may be told more than once; the order of stages is not checked here.
  expect(new Set(told.map((one) => (one.at === 'running' ? one.stage : one.at)))).toEqual(
    new Set(['prep', 'taste', 'season', 'plate', 'done']),
  );

  const [{ id, projectPath } = { id: '', projectPath: '' }] = await library.list();
  expect([projectPath, await library.files(id)]).toEqual([project, ['parts/title.html', 'template.md']]);
  expect(await library.readFile(id, 'template.md')).toContain('#16130f');

  const [folder = ''] = await readdir(join(home, 'runs'));
  const outcome = await readFile(join(home, 'runs', folder, 'judge.outcome.json'), 'utf8');
  // The outcome also lists what was dropped, so it has four entries while the finished run counts
  // three claims.
  expect(JSON.parse(outcome), 'what cites a hidden file has no evidence').toMatchObject([
    ...[{ action: 'kept' }, { action: 'kept' }, { action: 'kept' }],
    { id: 'made-up', action: 'dropped' },
  ]);
  // The token has no characters that JSON escapes, so it would show up here unchanged.
  expect(asked.join('\n')).not.toContain(token);
  // The words come from the log of a job and the picture from the chat file: both sources reach
  // the same question.
  expect(asked[1]).toContain('It is calm now.');
  expect(asked[1]).toContain(picture);

  // Differs from the saved name only in case. The run answers with the id that holds the name and
  // does not throw.
  expect(await take('ferry')).toMatchObject({ at: 'failed', takenId: id });
});

test.each([
  {
    why: 'no chat that can be read',
    engines: ['codex'],
    found: 'This project has no Claude Code or Vantora agent chat to read.',
  },
  { why: 'no template', answer: 'nothing', found: 'Style extraction write: the reply holds no template.md.' },
  {
    why: 'a way out of its folder',
    answer: '<file path="template.md">\n.\n</file>\n<file path="../x">\n.\n</file>',
    found: 'not a path inside',
  },
])('a run that fails saves nothing: $why', async ({ answer, engines, found }) => {
  // Where a case gives no engines, undefined brings in the default list.
  const { ask, library, project, runs } = await openFilm(engines);
  const fails: AskModel = async (question) => {
    const given = await ask(question);
    // Only the reply that holds the files is swapped, so the stages before it go as usual. The
    // first case has no `answer`, as its run ends for want of a chat.
    return given.text.startsWith('<file') ? { ...given, text: answer! } : given;
  };
  const ended = await runs.start({ project, name: 'Ferry', ask: fails });
  expect(ended).toMatchObject({ at: 'failed', message: expect.stringContaining(found) as string });
  expect(await library.list()).toEqual([]);
});

test('what was taken is kept, also when the name or the old style went meanwhile', async () => {
  const { ask, library, project, runs, take } = await openFilm();
  const started = await take('Boats');
  const { styleId: id } = started as StyleProgress & { at: 'done' };
  // Does its work when the files have been answered but the run has not yet received them, so the
  // library changes under a run that is nearly done.
  const meanwhile =
    (work: () => Promise<unknown>): AskModel =>
    async (question) => {
      const answer = await ask(question);
      if (answer.text.startsWith('<file')) await work();
      return answer;
    };
  // The earlier style takes the name "Ferry" while this run is going. What was made is still
  // saved, under the name with four digits and a dash after it.
  const renamed = await runs.start({ project, name: 'Ferry', ask: meanwhile(() => library.rename(id, 'Ferry')) });
  expect(renamed).toMatchObject({ at: 'done', name: expect.stringMatching(/^Ferry \d{4}-/) as string });
  // The style to be replaced is removed meanwhile. That also frees its name, so the new one can be
  // called "Ferry" without an addition.
  const again = { project, name: 'Ferry', replaceId: id, ask: meanwhile(() => library.remove(id)) };
  expect(await runs.start(again)).toMatchObject({ at: 'done', name: 'Ferry' });
  // The one with the longer name and the last one; the first was removed.
  expect(await library.list()).toHaveLength(2);
});

test('a run that is cancelled is none that has failed', async () => {
  const { library, project, runs } = await openFilm();
  const ask: AskModel = async ({ signal }) => {
    // Cancels from within a question, so the run is certainly waiting for an answer. The signal
    // must be aborted by the time `cancel` returns, or the error below is thrown in its place.
    runs.cancel(project);
    signal.throwIfAborted();
    throw new Error('It went on.');
  };
  expect(await runs.start({ project, name: 'Ferry', ask })).toMatchObject({ at: 'cancelled' });
  expect(await library.list()).toEqual([]);
});
