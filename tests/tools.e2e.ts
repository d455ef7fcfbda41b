/*
 * Lets agents use the app's tools and checks what the person sees in the run cards and what ends
 * up on disk. Requests go through `say`, which types into the chat, and `runOf`, which waits for
 * exactly one new card to finish and returns its text. The tests share one film and one chat, and
 * the last one relies on words that an earlier one left there. That last test comes from outside,
 * as a chat app that speaks to the app's own command.
 */
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openAppInTab, type AppInTab } from './appInTab.testkit.ts';

const personsKey = 'a-key-of-the-person';
let app: AppInTab;
beforeAll(async () => {
  // The key is handed to the app as an environment variable, so an agent's shell could print it. A
  // later test looks for it in the project.
  app = await openAppInTab({ Ferry: 'launch' }, { env: { SOME_API_KEY: personsKey } });
  await app
    .page()
    .getByRole('button', { name: /First boat to Holm/ })
    .first()
    .click();
});
afterAll(() => app.close());

/**
 * Looks for the newest card anew on each call, so after a new run it means another card than
 * before.
 */
const card = () => app.page().locator('[data-run-id]').last();

/** Answers what the card of the run that `begin` asks for says in the end. */
async function runOf(begin: () => Promise<unknown>): Promise<string> {
  const page = app.page();
  // Counted before the run begins; a fast run could otherwise be in the count already, and the
  // wait for one more would never end.
  const before = await page.locator('[data-run-id]').count();
  await begin();
  await expect.poll(() => page.locator('[data-run-id]').count()).toBe(before + 1);
  await expect.poll(() => card().getAttribute('data-state')).toBe('done');
  return card().innerText();
}

const say = (words: string) =>
  runOf(async () => {
    const page = app.page();
    await page.getByRole('textbox', { name: 'Message' }).click();
    await page.keyboard.type(words);
    await page.keyboard.press('Enter');
  });

test('an agent looks at the film, and what it breaks is told in its card and mended from there', async () => {
  expect(await say('call preview.frame {"time":2}')).toContain('"mimeType":"image/jpeg"');
  expect(await say('call preview.inspect {"selectors":["#first-boat"]}')).toContain('First boat');
  expect(await say('run `vantora lint .`')).toContain('No mistakes found');
  await say('break');
  // Polled, because the card can be done before the check of the film has added its problems.
  await expect.poll(() => card().innerText()).toContain('1 new problem');
  // Fix starts a run of its own, so it goes through `runOf` as a typed request does.
  await runOf(() => card().getByRole('button', { name: 'Fix' }).click());
  expect(await readFile(join(app.projects, 'Ferry/index.html'), 'utf8')).not.toContain('const const');
});

test('an agent who is asked about "this" finds what the person has chosen on the stage', async () => {
  const { x, y, width, height } = (await app.page().locator('[data-film-box]').boundingBox())!;
  // A click in the middle of the stage chooses the harbour. The empty call below names no selector
  // and must answer with that choice.
  await app.page().mouse.click(x + width / 2, y + height / 2);
  expect(await say('call preview.inspect {}')).toMatch(/1 element[^]*harbour/);
});

test('an agent that prints its keys leaves none in the project, and its tools answer nobody else', async () => {
  const said = await say('run `echo $VNA_RUN_TOOLS $SOME_API_KEY`');
  // The agent's tool address is taken from its own output and called without credentials. It has
  // to refuse that with 401.
  expect((await fetch(/http:\S+\/mcp\/image\/[\w-]+/.exec(said)![0], { method: 'POST' })).status).toBe(401);
  const own = join(app.projects, 'Ferry/.vantora');
  // The run log and the traces of all runs so far, listed once the printing run is done.
  const files = ['agent-runs.jsonl', ...(await readdir(join(own, 'run-traces'))).map((name) => `run-traces/${name}`)];
  const read = () =>
    Promise.all(files.filter((file) => file.endsWith('.jsonl')).map((file) => readFile(join(own, file), 'utf8')));
  // The printed keys must be masked in two places, the run log and one trace. It is polled since
  // the files may be written after the card is done.
  await expect.poll(async () => (await read()).filter((text) => text.includes('[secret]'))).toHaveLength(2);
  // `String` joins the texts of all files, so one check covers them together.
  expect(String(await read())).not.toContain(personsKey);
});

test('code that was sent before is picked by its name, and the chat’s agent reads it', async () => {
  const [repo, known] = [join(app.projects, '../bookings'), join(app.projects, '../data/repos.json')];
  await mkdir(repo, { recursive: true });
  await writeFile(join(repo, 'README.md'), 'Boats leave hourly.');
  // Makes the repository known but tied to no project; the end of the test expects Ferry to have
  // been added to it.
  await writeFile(known, JSON.stringify([{ path: repo, projects: [] }]));
  await app.page().getByRole('textbox', { name: 'Message' }).click();
  // The mention comes last, so the list of names is open when typing stops and the option can be
  // picked.
  await app.page().keyboard.type('call repo_read {"repo":"bookings","path":"README.md"} @bookings');
  await app
    .page()
    .getByRole('option', { name: /bookings/ })
    .first()
    .click();
  expect(await say('')).toContain('Boats leave hourly.');
  // Using the code in this chat must have tied it to the film's project in the saved list.
  await expect.poll(() => readFile(known, 'utf8')).toContain('Ferry');
});

test('an agent opens a Screen Studio recording that came with the request', async () => {
  const project = join(app.projects, 'Ferry');
  const recording = join(project, 'Tour.screenstudio/recording');
  await mkdir(recording, { recursive: true });
  // Two seconds of a generated test picture, matching the 2000 ms that the metadata below gives.
  await runFfmpeg(['-f', 'lavfi', '-i', 'testsrc2=size=64x48:rate=10:duration=2', join(recording, 'a-0.mp4')]);
  const sessions = [{ durationMs: 2000, bounds: { width: 640, height: 480 } }];
  await writeFile(
    join(recording, 'metadata.json'),
    JSON.stringify({ recorders: [{ type: 'display', id: 'a', sessions }] }),
  );
  // A click at 320, 120 on a display of 640 by 480 must come back as shares of its size: 320 / 640
  // is 0.5 and 120 / 480 is 0.25.
  const clicks = [{ type: 'mouseDown', processTimeMs: 900, x: 320, y: 120 }];
  await writeFile(join(recording, 'mouseclicks-0.json'), JSON.stringify(clicks));
  const details = { plugin: 'screen-studio', attachments: [{ path: 'Tour.screenstudio', kind: 'folder' }] };
  // The call is run as source text in the page, so the path and the details are turned into
  // literals with `JSON.stringify`. It skips the message box, because the attachment is passed
  // along directly.
  const send = `desktop.agent.run(${JSON.stringify(project)}, 'call screenStudio.open {}', null, undefined, ${JSON.stringify(details)})`;
  const said = await runOf(() => app.page().evaluate(send));
  expect(said).toContain('"x":0.5,"y":0.25,"clicks":1');
  expect(said).toContain('Opened Tour.screenstudio');
});

test('what a chat app asks for waits until the person lets it run', async () => {
  const client = new Client({ name: 'claude-ai', version: '1' });
  const command = join(app.projects, '../data/bin/vantora');
  // The transport starts the app's command as a child process and speaks to it over its input and
  // output.
  await client.connect(new StdioClientTransport({ command, args: ['mcp'] }));
  // Calls one tool and parses the text of the first part of its answer, which is expected to be
  // JSON.
  const ask = async (name: string, input: object) => {
    const { content } = await client.callTool({ name, arguments: { ...input } });
    return JSON.parse((content as { text: string }[])[0]!.text) as unknown;
  };
  const [{ id: projectId }] = (await ask('projects.list', {})) as [{ id: string }];
  const { jobId } = (await ask('agent.run', { projectId, instruction: 'title "From afar"' })) as { jobId: string };
  // With a limit of one second the call comes back while the request is still held, and says so
  // instead of failing.
  expect(await ask('agent.wait', { jobId, timeoutSec: 1 })).toMatchObject({ status: 'waiting', from: 'Claude' });
  await ask('comments.post', { projectId, body: 'Calmer, please' });
  const waiting = app.page().getByLabel('Waiting requests');
  await expect.poll(() => waiting.innerText()).toContain('Calmer, please');
  // The person should read their own comment, not the instruction that the app wraps around it for
  // the agent.
  expect(await waiting.innerText(), 'the words of the app for its agent').not.toContain('Apply the comment');

  // Nothing works yet, so the person may go on in another chat; the request runs there.
  await app.page().getByRole('button', { name: 'Chats' }).click();
  await app.page().getByRole('menuitem', { name: 'New chat' }).click();
  // The words of an earlier test vanish once the new chat is open, so the click below can't fall
  // into the old one.
  await expect.poll(() => app.page().getByText('Boats leave hourly').count()).toBe(0);
  // Not awaited yet: the chat app is to be waiting already when the person lets the request run,
  // and this promise then settles with the result.
  const done = ask('agent.wait', { jobId });
  await app.page().getByRole('button', { name: 'Let it run' }).first().click();
  expect(await done).toMatchObject({ status: 'done', changedFiles: ['index.html'] });
  // Found by its words, not as the last card, since the comment is a second request.
  const ran = app.page().locator('[data-run-id]').filter({ hasText: 'From afar' });
  await expect.poll(() => ran.getAttribute('data-state')).toBe('done');
  await client.close();
});
