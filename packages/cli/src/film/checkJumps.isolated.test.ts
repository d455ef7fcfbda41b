/*
 * Runs two small films in turn and expects `jump_differs` only for the one whose picture depends
 * on the updates before it. Both cases write the same `index.html` in one folder, so they must not
 * run at the same time.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';

import { runFilm } from './runFilm.ts';

const folder = mkdtempSync(join(tmpdir(), 'vantora-jumps-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

// At 1 s the first bar is 40 px wide however that moment was reached. The second grows 4 px with
// each update, so a jump and a walk through several frames end at different widths.
test.each([
  { why: 'each picture from its time alone', script: 'bar.style.width = `${tl.time() * 40}px`', told: [] },
  {
    why: 'each picture from the last one',
    script: 'bar.style.width = `${(steps += 1) * 4}px`',
    told: ['jump_differs'],
  },
])('$why', async ({ script, told }) => {
  writeFileSync(
    join(folder, 'index.html'),
    `<!doctype html><script src="https://cdn.jsdelivr.net/npm/gsap@3.15.1/dist/gsap.min.js"></script>
    <div id="film" data-composition-id="film" data-width="320" data-height="180" data-duration="3" style="background: #fff">
      <i id="bar" style="position: absolute; height: 90px; background: #123"></i></div>
    <script>let steps = 0; const bar = document.querySelector('#bar');
    const tl = gsap.timeline({ paused: true, onUpdate: () => { ${script} } }).to({}, { duration: 3 });
    window.__timelines = { film: tl };</script>`,
  );
  const film = { folder, composition: 'index.html', signal: new AbortController().signal, warn: () => {} };
  expect((await runFilm(film)).map(({ code }) => code)).toEqual(told);
});
