/*
 * Runs a film whose script fails on purpose, with GSAP loaded from the network. It covers two
 * things at once: the failure is traced to a line of the written file, and a `debugger` statement
 * in `onUpdate` does not halt the run.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';

import { runFilm } from './runFilm.ts';

test('a script that has waited for the fonts is named where it fails, and the film goes on past its `debugger`', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'vantora-run-'));
  writeFileSync(
    join(folder, 'index.html'),
    `<div id="film" data-composition-id="film" data-width="320" data-height="180" data-duration="1"><h1>Words</h1></div>
    <script src="https://cdn.jsdelivr.net/npm/gsap@3.15.1/dist/gsap.min.js"></script>
    <script>
      document.querySelector('h1').getBoundingClientRect();
      const film = gsap.timeline({ paused: true }).to('h1', { x: 20, duration: 1, onUpdate() { debugger; } });
      window.__timelines = { film };
      missing.value = 1;
    </script>`,
  );
  try {
    const film = { folder, composition: 'index.html', signal: new AbortController().signal, warn: () => {} };
    expect(await runFilm(film)).toContainEqual(
      expect.objectContaining({ code: 'page_error', message: expect.stringContaining('index.html, line 7') }),
    );
  } finally {
    rmSync(folder, { recursive: true });
  }
});
