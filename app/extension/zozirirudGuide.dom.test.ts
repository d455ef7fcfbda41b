import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const run = (name: string) =>
  // oxlint-disable-next-line no-implied-eval, typescript/no-implied-eval -- a browser runs them as they are
  new Function(readFileSync(join(import.meta.dirname, 'zozirirud-guide', name), 'utf8'))();

/** The browser's side: one choice, and who hears of it. */
let choose: (enabled: boolean) => void;
beforeEach(() => {
  vi.useFakeTimers();
  const hearers: ((changes: object, area: string) => void)[] = [];
  // The answer has no `enabled`, and `guide.js` counts everything but `false` as on, so the guide
  // starts by itself.
  const local = { get: async () => ({}) };
  vi.stubGlobal('chrome', { storage: { local, onChanged: { addListener: (hear: never) => hearers.push(hear) } } });
  choose = (newValue) => hearers.forEach((hear) => hear({ enabled: { newValue } }, 'local'));
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const marked = () => [...document.querySelectorAll('[data-vna-guide]')].map((element) => element.id);
/**
 * The outer `div` stays open on purpose: what follows it in the markup lands inside the track's
 * row.
 */
const track = '<div><b>Ada</b><i>Uploaded</i><span>00:45:12</span><span>1920x1080</span>';

test('the buttons of single tracks are marked, for as long as the guide is on', async () => {
  // For `ada` the walk goes button, `p`, row, and finds 00:45:12 at level 2. For `far` six `div`s
  // lie between, so the row is at level 7, and the walk ends after level 5.
  document.body.innerHTML = `
    <section>${track}<p><button id="ada"> Download </button></p></div></section>
    <section><div>All participants 00:45:12 <button id="all">Download</button></div></section>
    <section><div>Transcript <button id="words">Download</button></div></section>
    <section><div>0:12 / 45:12 <button id="player">Download</button></div></section>
    <section>${track}<p><p><div><div><div><div><div><div><button id="far">Download</button></div></div></div></div></div></div></section>
    <ul><li id="raw">Raw video</li><li><span id="icon">Raw audio<svg></svg></span></li><li>Raw videos</li></ul>`;
  // `scan.js` has to run first, because `guide.js` takes `scan` and `clear` from the global as it
  // starts.
  run('scan.js');
  run('guide.js');
  await vi.advanceTimersByTimeAsync(0);
  expect(marked()).toEqual(['ada', 'raw']);
  expect(document.getElementById('ada')!.getAttribute('aria-description')).toMatch(/^Step 1: click Download/);

  const scan = vi.spyOn(document, 'querySelectorAll');
  document.body.insertAdjacentHTML('beforeend', '<p id="late">Raw audio</p>');
  await vi.advanceTimersByTimeAsync(200);
  document.body.insertAdjacentHTML('beforeend', '<p id="later">Raw audio</p>');
  expect(scan).not.toHaveBeenCalled();
  // 200 + 100 reaches the 300 ms that count from the first insertion. The second one does not
  // start the wait anew, so a single scan finds both.
  await vi.advanceTimersByTimeAsync(100);
  expect(scan.mock.calls.filter(([what]) => what === 'button')).toHaveLength(1);
  scan.mockRestore();
  expect(marked()).toEqual(['ada', 'raw', 'late', 'later']);

  // The listener works without waiting, so the marks can be checked at once.
  choose(false);
  expect(marked()).toEqual([]);
  expect(document.querySelector('[aria-description]')).toBeNull();
  choose(true);
  expect(marked()).toHaveLength(4);
});
