/*
 * Checks that work on a film does not cost the user any files: when a film is begun in a folder in
 * use, when a download brings something else than a video, and when several renders share one
 * output. Every test gets a fresh temporary folder, which is removed afterwards, and looks at what
 * lies in it at the end.
 */
import { runFile } from '@vantora/system/process/runFile.ts';
import { once } from 'node:events';
import { mkdir, mkdtemp, readdir, readFile, rm, utimes, writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { renderInCloud } from '../cloud/renderInCloud.ts';
import { writeInScratch } from '../render/writeInScratch.ts';
import { initCommand } from './init.ts';

const { signal } = new AbortController();

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'vantora-keeps-'));
});
afterEach(async () => {
  vi.restoreAllMocks();
  await rm(folder, { recursive: true });
});

test('a new film leaves the files of its folder as they are', async () => {
  // Keeps the command's closing message out of the test output; afterEach puts the real write
  // back.
  vi.spyOn(process.stdout, 'write').mockReturnValue(true);
  await writeFile(join(folder, 'meta.json'), 'mine');
  await initCommand.run({ names: [folder], options: {}, signal });
  expect(await readFile(join(folder, 'meta.json'), 'utf8')).toBe('mine');
});

test('what the cloud sends in the place of a video does not cost the film of that name', async () => {
  const server = createServer((_request, response) => {
    // One answer serves every request, with all the fields that the steps of a cloud render ask
    // for. Its video_url leads back to this same server, so the download yields JSON instead of a
    // video. The address is set further down, but is read only when a request comes in.
    const data = { asset_id: 'a', uploads: {}, id: 'r', status: 'completed', video_url: address };
    response.end(JSON.stringify({ data }));
  }).listen(0, '127.0.0.1');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  const output = join(folder, 'film.mp4');
  await writeFile(output, 'the earlier film');
  const rendering = renderInCloud({
    ...{ folder, entry: 'index.html', files: [], output, key: 'k', pollSeconds: 1, signal, tell() {} },
    settings: { format: 'mp4', resolution: '1080p', quality: 'standard', fps: 30 },
    service: { address, token: 't' },
  });
  await expect(rendering).rejects.toThrow("isn't a video");
  expect([await readdir(folder), await readFile(output, 'utf8')]).toEqual([['film.mp4'], 'the earlier film']);
}, 60_000);

test('a render clears away what killed ones left beside its film, and nothing of those that run', async () => {
  const output = join(folder, 'film.mp4');
  // This process prints its own number and ends, which gives the number of a process that no
  // longer runs.
  const { stdout: ended } = await runFile(process.execPath, ['-p', 'process.pid']);
  await writeInScratch(output, 'mp4', async (running, file) => {
    // The scratch folder's name ends in a process number. The three made here all carry the ended
    // one: killed keeps the render tag of this film, the other two have different tags, and
    // forgotten is also dated back to 1970. Only elsewhere, recent and with another tag, may
    // outlive the second render.
    const killed = running.replace(/\d+$/, ended.trim());
    const elsewhere = killed.replace(/render-\w+/, 'render-00000000');
    const forgotten = killed.replace(/render-\w+/, 'render-11111111');
    await Promise.all([killed, elsewhere, forgotten].map((path) => mkdir(path)));
    await Promise.all([utimes(forgotten, 0, 0), writeFile(join(killed, 'pictures'), ''), writeFile(file, 'first')]);
    // A second render to the same output starts while the first is still under way, and must not
    // remove the first one's folder.
    await writeInScratch(output, 'mp4', (_scratch, second) => writeFile(second, 'second'));
    expect((await readdir(folder)).toSorted()).toEqual(
      [running, elsewhere, output].map((path) => basename(path)).toSorted(),
    );
  });
  // The outer render finishes last, so its film takes the place of the second one.
  expect(await readFile(output, 'utf8')).toBe('first');
  // A folder as the output is refused before the callback is called; expect.unreachable would fail
  // with a different message.
  await expect(writeInScratch(folder, 'mp4', expect.unreachable)).rejects.toThrow('is no file');
});
