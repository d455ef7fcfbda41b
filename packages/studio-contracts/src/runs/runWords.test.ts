/*
 * Checks, by plain input and expected output, the helpers that word shell lines, computer actions
 * and times, and the layout that places podcast lanes on a shared timeline.
 */
import { expect, test } from 'vitest';
import { laneLayout } from '../podcast/laneLayout.ts';
import { commandWords, readsOnly } from './commandWords.ts';
import { callSteps, callWords } from './computerWords.ts';
import { shortTime } from './shortTime.ts';

test('a shell line is its programs', () => {
  // Assignments, the comment and the here-document's body are no programs: "rm -rf ." is text fed
  // to `cat` and must not be listed. A program's folder is dropped, and quotes keep "my films" as
  // one word.
  expect(commandWords('A=1 B="2 3" /bin/ls -l "my films" | sort # newest\nC=3; cat <<EOF\nrm -rf .\nEOF')).toEqual([
    ['ls', '-l', 'my films'],
    ['sort'],
    ['cat'],
  ]);
});

test.each([
  ['cd scenes && grep -n title a.html 2>/dev/null | head -5', true],
  ['cat /guides/core/SKILL.md 2>&1', true],
  ['cat index.html > copy.html', false],
  ['cd -', false],
  ['cat "$HOME"/.ssh/id', false],
  ['cat .""./secret', false],
  ['cat /guides/../etc/passwd', false],
  ['grep --file=/etc/passwd a', false],
  ['ls & rm a', false],
  ['', false],
])('%s only reads: %s', (line, reads) => {
  // "/guides" is a folder that may be read besides. A path that starts there but climbs out by
  // ".." is still refused, as is an empty line.
  expect(readsOnly(line, ['/guides'])).toBe(reads);
});

test.each([
  { steps: [{ click: { name: 'Save' } }], words: 'Clicking Save' },
  { steps: [{ press: { key: 'h' } }, { hotkey: { keys: ['i'] } }], words: 'Typing “hi”' },
  { steps: [{ hotkey: { keys: ['a'], modifiers: ['cmd'] } }], words: 'Pressing Cmd+A' },
  { steps: [{ escape: {} }, { tool: 'hotkey', args: { keys: 'cmd+s' } }], words: 'Pressing Cmd+S' },
  { steps: [{ esc: {} }], words: 'Using your computer' },
  { steps: [{ zoom_in: {} }], words: 'Zoom in' },
])('a batch reads as $words', ({ steps, words }) => {
  const { verbs, what } = callWords('run_actions', { steps });
  // `trim` drops the space left at the end when `what` is empty.
  expect(`${verbs[0]} ${what}`.trim()).toBe(words);
});

test('each step of a batch is told in full, with its window', () => {
  const [first, other] = [1, 2].map((pid) => ({ pid, window_id: 7 }));
  const steps = [
    { tool: 'click', drag: { x: 1 } },
    { type: { text: 'one\ntwo ' } },
    { press: { element_token: 'e1', x: 3, y: 4, delivery_mode: 'foreground' } },
    { wait_for: { text: 'Done' } },
    { set_value: { value: '' } },
  ];
  // The step with an `element_token` moves to the window that the callback returns, and the steps
  // after it stay there.
  expect(callSteps({ ...first, steps }, () => other).map(({ words, target }) => [words, target])).toEqual([
    ['Unreadable step {"tool":"click","drag":{"x":1}}', first],
    ['Typing “one ↵ two”', first],
    ['Clicking at 3, 4 (in front)', other],
    ['Waiting for “Done”', other],
    ['Filling in a field with “”', other],
  ]);
});

test('a time is told as shortly as its distance allows', () => {
  const at = (day: number) => new Date(2026, 2, day, 15, 5).getTime();
  // Month 2 is March, so the 11th is three days off and gets its weekday, while the 4th is ten
  // days off and gets its date.
  expect([14, 11, 4].map((day) => shortTime(at(day), at(14)))).toEqual(['3:05pm', 'Wed 3:05pm', 'Mar 4 3:05pm']);
});

test('lanes that begin before the film move together', () => {
  // Both lanes shift by 0.5, so the audio starts at 1.5 and ends at 4.5.
  expect(laneLayout([{ start: -0.5, mediaStart: 1.00004, duration: 2 }], [{ start: 1, duration: 3 }])).toEqual({
    clips: [{ start: 0, mediaStart: 1, duration: 2 }],
    audio: [{ start: 1.5, duration: 3 }],
    duration: 4.5,
  });
});
