/*
 * Runs the real program as a child process and judges it by the JSON it prints and the files it
 * leaves behind. Most tests begin with openShell, which gives them a folder, a file store and a
 * function that calls the program there. Calls within a test build on each other through that
 * folder, so their order matters. The last test speaks to the program over stdin instead, with a
 * small HTTP server in the place of the app.
 */
import { thisComputer } from '@vantora/system/packs/packList.ts';
import { openPackStore } from '@vantora/system/packs/packStore.testkit.ts';
import { RunFailure, runFile } from '@vantora/system/process/runFile.ts';
import { once } from 'node:events';
import { mkdir, readdir, readFile, symlink, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

const program = join(import.meta.dirname, '../../bin/vantora.mjs');

/** The real command in a folder of its own, with a file store beside it. */
async function openShell() {
  const store = await openPackStore();
  const { folder } = store;
  // The child gets paths inside the test's own folder for its data and its pack list. The rest of
  // the environment is passed on as it is.
  const env = {
    ...process.env,
    VANTORA_DESKTOP_DATA: join(folder, 'data'),
    VANTORA_PACK_LIST: join(folder, 'packs.json'),
  };
  // Adds --json to the arguments and parses what comes back. A command may exit with 1 and still
  // print a full answer, as gate does for a film that fails, so a RunFailure with output counts as
  // an answer. One without output is thrown on and ends the test.
  async function vantora(...args: string[]) {
    const { stdout } = await runFile(process.execPath, [program, ...args, '--json'], { cwd: folder, env }).catch(
      (failure: unknown) => {
        if (failure instanceof RunFailure && failure.stdout) return failure;
        throw failure;
      },
    );
    return JSON.parse(stdout);
  }
  return { store, folder, vantora };
}

/**
 * The script is placed after the timeline is made, so it can use tl, and before the timeline is
 * registered. The key main in __timelines is the same as the data-composition-id of the root.
 */
const film = (body: string, seconds: number, script = '') => `<!doctype html><html><head>
  <script src="https://cdn.jsdelivr.net/npm/gsap@3.15.1/dist/gsap.min.js"></script></head><body>
  <div id="root" data-composition-id="main" data-start="0" data-duration="${seconds}" data-width="1920" data-height="1080">${body}</div>
  <script>const tl = gsap.timeline({ paused: true }); ${script}; window.__timelines = { main: tl };</script></body></html>`;

test('every block of the catalogue plays, a changed one is never overwritten, and check finds what only a browser can', async () => {
  const { folder, vantora } = await openShell();
  // Lays the blocks end to end on one track: each starts at the sum of the durations before it.
  // Blocks of 3 and 4 seconds would start at 0 and 3, and make a film of 7.
  let [mounts, seconds] = ['', 0];
  for (const { name, duration } of await vantora('catalog', 'block')) {
    const { snippet } = await vantora('add', name, '--dir', 'film');
    // With a string as its pattern, replace changes the first match alone, so only the outermost
    // opening div of the snippet gets the start and the track.
    mounts += snippet.replace('<div ', `<div data-start="${seconds}" data-track-index="0" `);
    seconds += duration;
  }
  // The name missing is looked up only when the timeline calls the function at second 9. The
  // mistake therefore shows while the film plays, not when the page is loaded.
  await writeFile(join(folder, 'film/index.html'), film(mounts, seconds, 'tl.call(() => missing(), [], 9)'));
  expect(await vantora('check', 'film')).toMatchObject({
    errorCount: 1,
    runtime: { findings: [{ code: 'page_error', message: expect.stringContaining('missing is not defined') }] },
  });

  await vantora('snapshot', 'film', '--at', '0.1', '-c', 'iris', '-o', 'stills');
  expect(await readdir(join(folder, 'stills'))).toEqual(['frame-0.1s.png', 'frame-1s.png']);

  // Stands for a block that somebody has edited. Adding it again must list it under kept and write
  // nothing.
  await writeFile(join(folder, 'film/compositions/iris.html'), 'mine');
  expect(await vantora('add', 'iris', '--dir', 'film')).toMatchObject({
    written: [],
    kept: ['compositions/iris.html'],
  });
  expect((await vantora('add', '../iris')).error.message).toContain('no item');
});

test('the gate fails a film that shows nothing, and a grade is written only where it is sound', async () => {
  const { folder, vantora } = await openShell();
  const page = join(folder, 'index.html');
  // The title starts out invisible and the timeline only shifts it sideways, while the canvas is
  // never drawn on. So there is movement in the timeline, yet nothing to see.
  const written = film(
    '<h1 id="title" style="opacity: 0">Boat</h1><canvas id="clip"></canvas>',
    2,
    `tl.to('#title', { x: 9 })`,
  );
  await writeFile(page, written);
  expect(await vantora('gate')).toMatchObject({
    outcome: 'fail',
    findings: expect.arrayContaining([expect.objectContaining({ code: 'gate_blank' })]),
  });

  const treat = (selector: string, ...rest: string[]) => vantora('media-treatment', '--selector', selector, ...rest);
  // The three calls may run at once because none of them is to write. The page is compared with
  // its first text afterwards, which shows that a refusal comes before any change.
  const refused = await Promise.all([
    treat('#title', '--grading', '{}'),
    treat('#clip', '--grading', '{"adjust":{"exposure":9}}'),
    treat('#clip', '--clear', '--file', '../other.html'),
  ]);
  expect([refused.map(({ ok }) => ok), await readFile(page, 'utf8')]).toEqual([[false, false, false], written]);
  // The grading is given with spaces and comes back as compact JSON, so it was parsed and written
  // anew. Clearing it must then bring back the page character for character.
  expect(await treat('#clip', '--grading', '{ "preset": "faded" }')).toMatchObject({ grading: '{"preset":"faded"}' });
  await treat('#clip', '--clear');
  expect(await readFile(page, 'utf8')).toBe(written);

  // The same tween now fades the title in instead of shifting it, which is enough to turn the gate
  // from fail to pass.
  await writeFile(page, written.replace('x: 9', 'opacity: 1'));
  expect(await vantora('gate')).toMatchObject({ outcome: 'pass' });
});

test('a website gives its colours, fonts, words and pictures; a file is no website', async () => {
  const { store, folder, vantora } = await openShell();
  const logo = '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="40"/>';
  // The background oklch(1 0 0) is pure white, which is why the first colour below is expected as
  // #ffffff: colours are reported as hex, however the page writes them.
  const page = `<!doctype html><html><title>Ferries</title><body style="background: oklch(1 0 0); font-family: 'Young Serif', serif; height: 1500px">
    <img alt="logo" src="data:image/svg+xml,${encodeURIComponent(logo)}"><h1>First boat</h1><button style="background: #e4572e">Book</button>`;
  store.offer('site', Buffer.from(page));
  await mkdir(join(folder, 'site/extracted'), { recursive: true });
  await writeFile(join(folder, 'private'), 'mine');
  // A link waits inside the output folder before the capture begins, and leads to a file outside
  // it. Reading private at the end shows that the capture did not write through the link.
  await symlink(join(folder, 'private'), join(folder, 'site/extracted/visible-text.txt'));
  const report = await vantora('capture', `${store.baseUrl}site`, '-o', 'site', '--skip-vision');
  expect(report).toMatchObject({
    ok: true,
    title: 'Ferries',
    screenshots: { length: 2 },
    assets: ['assets/01-picture.svg'],
  });
  const tokens = JSON.parse(await readFile(join(folder, 'site/extracted/tokens.json'), 'utf8'));
  expect([tokens.colors.slice(0, 2), tokens.fonts[0].family, tokens.headings]).toEqual([
    ['#ffffff', '#e4572e'],
    'Young Serif',
    ['First boat'],
  ]);
  expect(await readFile(join(folder, 'private'), 'utf8')).toBe('mine');
  expect(await vantora('capture', 'file:///etc/passwd')).toMatchObject({ ok: false });
});

test('the local voice is fetched once, and speaks a text that no command line could hold', async () => {
  const { store, folder, vantora } = await openShell();
  const speaks = `exports.OfflineTts = class { generate({ text, sid }) { return { samples: new Float32Array(text.length), sampleRate: 1000 * sid }; } };
    exports.writeWave = (file) => require('node:fs').writeFileSync(file, 'RIFF');`;
  const runtime = await store.offerArchive(`sherpa-onnx-${thisComputer}-1/a.tar.gz`, {
    'node_modules/sherpa-onnx-node/index.js': speaks,
  });
  const kokoro = await store.offerArchive('kokoro-1/a.tar.gz', { 'kokoro/voices.bin': '' });
  const list = { baseUrl: store.baseUrl, runtimes: { 'sherpa-onnx': { [thisComputer]: runtime } }, packs: { kokoro } };
  await writeFile(join(folder, 'packs.json'), JSON.stringify(list));
  // Linux takes at most 128 KiB in a single argument, so a text of this length has to come from a
  // file.
  await writeFile(join(folder, 'long.txt'), 'a'.repeat(210_000));
  expect(await vantora('tts', '--text-file', 'long.txt', '--voice', 'bf_emma')).toMatchObject({
    lang: 'en-gb',
    durationSeconds: 10,
  });
  expect((await vantora('tts', 'Hello', '--speed', 'fast')).error).toEqual({
    code: 'runtime_error',
    message: 'Speed must be a number between 0.1 and 3.0',
  });
  // Two archives are on offer, and two requests are counted after all the calls: the last one
  // spoke with what had been fetched before.
  expect([(await vantora('tts', 'Hello')).ok, store.ranges.length]).toEqual([true, 2]);
});

test('a chat app gets an answer to its own request also where the app turns it away', async () => {
  const refusal = { code: -32_001, message: 'Sign in first.' };
  const server = createServer((_request, response) => {
    response.writeHead(403, { 'content-type': 'application/json' }).end(JSON.stringify({ id: null, error: refusal }));
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  // Port 0 lets the system choose a free port, which can be read only once the server listens.
  await once(server, 'listening');
  const env = { ...process.env, VNA_RUN_TOOLS: `http://127.0.0.1:${(server.address() as AddressInfo).port}/` };
  // The first message has no id and so must get no answer, though the server turns it away too.
  // Parsing stdout as one JSON value would fail if a second line were there. The answer must carry
  // id 7, although the server sent null.
  const input = '{"method":"notifications/initialized"}\n{"id":7,"method":"tools/list"}\n';
  const { stdout } = await runFile(process.execPath, [program, 'mcp', '--run'], { env, input });
  expect(JSON.parse(stdout)).toEqual({ jsonrpc: '2.0', id: 7, error: refusal });
});
