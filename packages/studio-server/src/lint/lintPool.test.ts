/*
 * Runs the pool with a real worker thread and checks what callers get back: a finding for a
 * runaway page, a rejection for an abandoned request, and proper results for the requests behind
 * them. The pool's time limits run on a faked clock that moves only when a test moves it, while
 * the worker itself goes on in real time.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createLintPool, type LintPool } from './lintPool.ts';

const film = '<div data-composition-id="film" data-width="1920" data-height="1080" data-no-timeline></div>';
let pool: LintPool | undefined;
const folders: string[] = [];
// A limit is over when the test says so, however long a busy computer takes.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => {
  // Ended while the clock is still faked, so that the pool clears its timers with the same clock
  // that set them.
  pool?.end();
  vi.useRealTimers();
  for (const folder of folders.splice(0)) rmSync(folder, { recursive: true });
});

test('a page that stops the linter is answered, and the next one is linted', async () => {
  pool = createLintPool({ heapMb: 1024, startMs: 20_000, lintMs: 1500 });
  const heavy = `${film}<style>${'.a{top:0}'.repeat(1_500_000)}</style>`;
  await pool.lint({ html: film }); // the worker runs, so the next page's time begins at once
  const answers = [pool.lint({ html: heavy, opts: { filePath: 'heavy.html' } }), pool.lint({ html: film })];
  // Only the heavy page's limit is running, as the second request still stands in line. Its worker
  // is stopped, and the second page goes to a fresh one.
  vi.advanceTimersByTime(1500);
  const [stopped, fine] = await Promise.all(answers);
  expect(stopped).toMatchObject({ ok: false, errorCount: 1, findings: [{ code: 'lint_aborted', file: 'heavy.html' }] });
  expect(fine).toMatchObject({ ok: true, findings: [] });
});

test('a project is linted; a request that nobody waits for gives way', async () => {
  const project = mkdtempSync(join(tmpdir(), 'lint-'));
  folders.push(project);
  mkdirSync(join(project, 'scenes'));
  writeFileSync(
    join(project, 'index.html'),
    film.replace('></div>', '><i data-composition-src="scenes/a.html"></i></div>'),
  );
  writeFileSync(
    join(project, 'scenes/a.html'),
    '<div data-composition-id="a" data-no-timeline><audio src="no.mp3"></audio></div>',
  );
  pool = createLintPool();
  const stop = new AbortController();
  const left = pool.lint({ project }, stop.signal);
  // The worker is still starting, so this request is taken out of the line and the same worker
  // serves the next.
  stop.abort(new Error('left'));
  await expect(left).rejects.toThrow('left');
  const { findings } = await pool.lint({ project });
  expect(findings.map(({ code, file, line }) => [code, file, line])).toEqual([
    ['audio_src_not_found', 'scenes/a.html', 1],
  ]);
});
