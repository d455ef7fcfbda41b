/*
 * Checks what `runFilm` says about words that are cut off, hidden, faint, small or too brief. One
 * film holds a line for each case and is run once before the tests; each test then picks the
 * findings that name its line. Rows are placed by their position in `cases`, and some cases rely
 * on their neighbours or on a fixed distance, so adding or moving one can break others.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';

import { type RunFinding, runFilm } from './runFilm.ts';

interface Case {
  id: string;
  why: string;
  /**
   * CSS that comes after the row's own `top`, so it can replace it, as `top: 1000px` does.
   */
  look?: string;
  /**
   * Attributes of the line. With a `data-start` they replace the usual timing, otherwise they are
   * added to it.
   */
  time?: string;
  /**
   * HTML in place of the usual words.
   */
  inside?: string;
  /**
   * Part of the one message that is expected; without it there must be no finding about the line.
   */
  told?: string;
}

/** All stand in one film, a line each, so that one browser answers for all of them. */
const cases: Case[] = [
  { id: 'fine', why: 'words that stand well' },
  { id: 'arrives', why: 'words that fly in from outside', time: 'data-start="1" data-duration="3"' },
  { id: 'cut', why: 'words that the frame cuts off', look: 'left: 900px', told: 'cut off by the right edge' },
  { id: 'away', why: 'words outside the frame', look: 'top: 1000px', told: 'lies outside the frame' },
  { id: 'meant', why: 'words that leave it on purpose', look: 'left: 900px', time: 'data-runs-out' },
  { id: 'white', why: 'white on white', look: 'color: #fff', told: 'cannot be seen' },
  { id: 'faint', why: 'nearly white on white', look: 'color: #eee', told: 'hardly differs' },
  {
    id: 'covered',
    why: 'the end of a line under something',
    told: '“here” in “Some words here” (#covered) cannot be seen',
  },
  {
    id: 'drawn',
    why: 'words of a drawing',
    inside: '<svg width="500" height="40"><text y="30">Some words here</text></svg>',
  },
  {
    id: 'crossed',
    why: 'a bar of their own colour behind the words',
    look: 'background: linear-gradient(#111, #111) 70px 16px / 60px 12px no-repeat',
    told: 'runs into something behind it',
  },
  {
    id: 'underlined',
    why: 'a bar under the words',
    look: 'background: linear-gradient(#111, #111) 0 38px / 200px 5px no-repeat',
  },
  { id: 'meets', why: 'words over other words', told: 'runs into something behind it' },
  {
    id: 'met',
    why: 'words under other words',
    look: 'margin-top: -40px; left: 6px',
    told: 'runs into something behind it',
  },
  {
    id: 'goes',
    why: 'words that go under something once they are read',
  },
  {
    id: 'roll',
    why: 'what a counter shows at other times',
    inside:
      '<b style="display: block; height: 44px; overflow: hidden"><i style="display: block; height: 640px">First</i>' +
      '<i style="display: block">Then</i></b>',
  },
  { id: 'small', why: 'letters for ants', look: 'font-size: 9px', told: 'is 9 px high' },
  {
    id: 'brief',
    why: 'words that are gone at once',
    time: 'data-start="2" data-duration="0.2"',
    told: 'is there for 0.2 s',
  },
];

let folder: string;
/**
 * Filled before the tests run, but still undefined while they are being declared.
 */
let findings: RunFinding[];
beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'vantora-words-'));
  // Rows are 48 px apart. `meets` is row 11, at 528 px, and `met` is row 12, at 576 px; its margin
  // of -40 px lifts it to 536 px, so the two overlap.
  const lines = cases.map(({ id, inside = 'Some words here', look = '', time = '' }, row) => {
    const timing = time.includes('data-start') ? time : `data-start="0" data-duration="4" ${time}`;
    return `<p id="${id}" ${timing} style="top: ${row * 48}px; ${look}">${inside}</p>`;
  });
  // Lies on row 7, at 336 px, and spans 250 to 580 px, so the start of the covered line stays
  // free. It follows the lines in the page and is therefore drawn above them.
  const lid = `<div style="left: 250px; width: 330px; height: 44px; background: #2a7; top: ${cases.findIndex(({ id }) => id === 'covered') * 48}px"></div>`;
  // `goes` starts on row 13, at 624 px, and moves up 288 px to 336 px, under the lid, from 1.6 s
  // to 2 s. `roll` jumps up by the 640 px of its first word at 2 s, which brings the second into
  // view. `#nobody` matches nothing, on purpose, for the last test.
  writeFileSync(
    join(folder, 'index.html'),
    `<!doctype html><script src="https://cdn.jsdelivr.net/npm/gsap@3.15.1/dist/gsap.min.js"></script>
    <style>body { margin: 0 } #film { position: relative; width: 1000px; height: 900px; background: #fff; font: 700 34px/44px "Red Hat Mono" }
    #film > * { position: absolute; left: 0; margin: 0; white-space: nowrap }</style>
    <div id="film" data-composition-id="film" data-width="1000" data-height="900" data-duration="4">${lines.join('')}${lid}</div>
    <script>const tl = gsap.timeline({ paused: true });
    tl.from('#arrives', { x: -900, duration: 1 }, 1).to('#nobody', { x: 9 }, 1)
      .to('#goes', { x: 255, y: -288, duration: 0.4 }, 1.6).set('#roll i', { y: -640 }, 2);
    window.__timelines = { film: tl };</script>`,
  );
  findings = await runFilm({ folder, composition: 'index.html', signal: new AbortController().signal, warn: () => {} });
});
afterAll(() => rmSync(folder, { recursive: true, force: true }));

test.each(cases)('$why', ({ id, told }) => {
  // The brackets tie a message to the whole id. Comparing full lists means that a second finding
  // about a line fails the test too.
  const about = findings.filter(({ message }) => message.includes(`(#${id})`)).map(({ message }) => message);
  expect(about).toEqual(told ? [expect.stringContaining(told)] : []);
});

// Looks at the whole run, not at one line: the warning comes from the `#nobody` animation, and no
// finding of any case may be an error.
test('an animation of what is not there is told, and none of this keeps the film from playing', () => {
  expect(findings).toContainEqual(expect.objectContaining({ code: 'target_missing', severity: 'warning' }));
  expect(findings.filter(({ severity }) => severity === 'error')).toEqual([]);
});
