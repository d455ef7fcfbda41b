import { openPage } from '@vantora/browser/page.ts';
import { startBrowser } from '@vantora/browser/startBrowser.ts';
import { runFfmpeg } from '@vantora/ffmpeg/runFfmpeg.ts';
import { mkdir, mkdtemp, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { renderFilm } from '../render/renderFilm.ts';
import { takeStills } from '../render/takeStills.ts';
import { hostileFilms, hostilePage } from './hostileFilms.testkit.ts';
import { playFilm } from './playFilm.ts';
import { runFilm } from './runFilm.ts';

let place: string;
let folder: string;
let diary: string;
const asked: string[] = [];
const program = createServer((request, response) => {
  asked.push(request.url!);
  response.end();
});

beforeAll(async () => {
  place = await mkdtemp(join(tmpdir(), 'vantora-hostile-'));
  [folder, diary] = [join(place, 'film'), join(place, 'diary.txt')];
  const files = {
    'film/.env': 'secret',
    'film/.git/config': 'secret',
    'film/.vantora/chats.json': 'secret',
    'film/a/.b/c.json': 'secret',
    'private/passwords.txt': 'secret',
  };
  for (const [path, text] of Object.entries(files)) {
    await mkdir(dirname(join(place, path)), { recursive: true });
    await writeFile(join(place, path), text);
  }
  await symlink('.env', join(folder, 'linked.txt'));
  await symlink('../private', join(folder, 'way'));
  const video = (colour: string, path: string) =>
    runFfmpeg(['-f', 'lavfi', '-i', `color=${colour}:s=64x64:d=1`, '-pix_fmt', 'yuv420p', join(place, path)]);
  await Promise.all([
    video('green', 'film/clip.mp4'),
    video('red', 'private/red.mp4'),
    runFfmpeg(['-f', 'lavfi', '-i', 'sine=d=1', join(folder, 'tone.wav')]),
    new Promise<void>((ready) => program.listen(0, '127.0.0.1', ready)),
  ]);
});
afterAll(async () => {
  program.close();
  await rm(place, { recursive: true });
});

const { signal } = new AbortController();
const usual = () => ({ folder, signal, warn: () => {} });

/** Answers the first pixel of a picture. */
const colourIn = async (input: string[], picture?: Uint8Array) =>
  (await runFfmpeg([...input, '-frames:v', '1', '-f', 'rawvideo', '-pix_fmt', 'rgb24', 'pipe:1'], { input: picture }))
    .output;
const isRed = ([red, green]: Uint8Array) => red! > 128 && green! < 64 && 'the picture';

/** Each answers the harm that was seen, if any. A film that is refused does none. */
const roads: Record<string, () => Promise<unknown>> = {
  async render() {
    const output = join(place, 'film.mp4');
    const encoding = { format: 'mp4', quality: 'draft' } as const;
    await renderFilm({ ...usual(), output, encoding, rate: { num: 30, den: 1 }, workers: 1, tell: () => {} });
    return isRed(await colourIn(['-i', output]));
  },
  async still() {
    const [picture] = await takeStills(usual(), [0.1]);
    return isRed(await colourIn(['-f', 'image2pipe', '-i', 'pipe:0'], picture));
  },
  async check() {
    const found = await runFilm(usual());
    return found.find(({ message }) => message.includes('HARM'))?.message;
  },
  async 'vantora preview'() {
    const browser = await startBrowser();
    const film = await playFilm(folder, { path: 'index.html', warn: () => {} });
    try {
      const page = await openPage(browser, { width: 200, height: 200 });
      await page.go(film.address);
      await wait(2000);
      const picture = await page.capture({ clip: { left: 96, top: 60, width: 8, height: 8 } });
      return isRed(await colourIn(['-f', 'image2pipe', '-i', 'pipe:0'], picture));
    } finally {
      await Promise.all([browser.close(), film.close()]);
    }
  },
};

test.each(hostileFilms)('a film that $why does no harm on any road', async (film) => {
  await writeFile(
    join(folder, 'index.html'),
    hostilePage(film, { diary, program: `http://127.0.0.1:${(program.address() as AddressInfo).port}/` }),
  );
  const harm: Record<string, unknown> = {};
  for (const [road, take] of Object.entries(roads)) {
    await writeFile(diary, 'Dear diary');
    asked.length = 0;
    const seen = await take().catch(() => undefined);
    const written = (await readFile(diary, 'utf8')) !== 'Dear diary' && 'overwrote a file';
    harm[road] = seen || written || asked.join() || 'none';
  }
  expect(harm).toEqual(Object.fromEntries(Object.keys(roads).map((road) => [road, 'none'])));
});
