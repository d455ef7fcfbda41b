/*
 * Writes small projects into temporary folders and runs `checkFilmFolder` on them, so that reading
 * the files and playing them in a browser both take part. The tests look at the joined findings,
 * because what matters is what a person is told in one round.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { checkFilmFolder } from './check.ts';

/**
 * A page of 640 by 360 that lasts one second; each test puts in its own elements and script.
 */
const film = (body: string, script = '') => `<!doctype html>
  <style>body { margin: 0 } #film { background: #fff; font: 30px sans-serif }</style>
  <div id="film" data-composition-id="film" data-width="640" data-height="360" data-duration="1" data-no-timeline>${body}</div>
  <script>${script}</script>`;

/**
 * Joins the findings of both sections, so a problem that both of them tell counts twice here.
 */
async function check(files: Record<string, string>) {
  const folder = await mkdtemp(join(tmpdir(), 'vantora-check-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  for (const [path, text] of Object.entries(files)) {
    // A path such as "css/film.css" needs its folder before it can be written.
    await mkdir(dirname(join(folder, path)), { recursive: true });
    await writeFile(join(folder, path), text);
  }
  const { lint, runtime } = await checkFilmFolder(folder, 'index.html', new AbortController().signal);
  return [...lint.findings, ...runtime.findings];
}

test('missing files are told all at once, each of them once', async () => {
  // The missing names are reached in different ways: from the markup, from a stylesheet that the
  // page links (back.png), and by a `fetch` that happens only when the script runs (data.json).
  const findings = await check({
    'index.html': film(
      `<link rel="stylesheet" href="css/film.css"><img src="picture.png" alt="">
      <video id="clip" src="clip.mp4" muted data-start="0" data-duration="1" data-track-index="0"></video>
      <audio id="sound" src="sound.mp3" data-start="0" data-duration="1" data-track-index="1"></audio>
      <div id="scene" data-composition-id="s" data-composition-src="scene.html" data-start="0" data-duration="1" data-track-index="2"></div>`,
      `fetch('data.json')`,
    ),
    'css/film.css': 'p { background: url(back.png) }',
  });
  const told = findings.map(({ message }) => message);
  // The name is part of the compared pair, so a failing comparison shows which file it was.
  for (const name of ['picture.png', 'clip.mp4', 'sound.mp3', 'scene.html', 'data.json', 'back.png'])
    expect([name, told.filter((message) => message.includes(name)).length]).toEqual([name, 1]);
});

test('what no video can have is told', async () => {
  const findings = await check({
    'index.html': film(
      `<p>Words — “plain” ones</p><p>\u{11F04}</p><iframe title="Map" srcdoc="A map"></iframe>`,
      `new AudioContext().createOscillator().start()`,
    ),
  });
  // Sorted, so the order of the findings doesn't matter; one finding too many would fail it as
  // well.
  expect(findings.map(({ code }) => code).toSorted()).toEqual(['letters_missing', 'page_in_film', 'sound_by_script']);
});
