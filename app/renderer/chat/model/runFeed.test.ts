/*
 * Small run logs are folded by `runFeed` and compared with the thread a reader would see. The
 * helpers below build the log entries, and each row of the table gives a log, the expected lines
 * and, where there is one, the closing answer. Steps are flattened to their state and words, and
 * other items to their text, so a row checks grouping, order and wording at once.
 */
import type { LogEntry } from '@vantora/studio-contracts/runs/logEntry.ts';
import { expect, test } from 'vitest';
import { runFeed } from './runFeed.ts';

/**
 * Never set back between rows, so no two calls in the table share an id; `runFeed` builds step
 * keys and files thoughts by it.
 */
let calls = 0;
/**
 * `more` is spread last, so `endedAt: undefined` turns a finished call into a running one, and
 * `file: undefined` leaves just the target.
 */
const step = (name: string, file: string, more = {}): LogEntry => ({
  kind: 'step',
  id: `${(calls += 1)}`,
  name,
  target: file,
  file,
  startedAt: 1000,
  endedAt: 3000,
  ...more,
});
const command = (line: string, more = {}): LogEntry => ({
  kind: 'command',
  id: `${(calls += 1)}`,
  command: line,
  startedAt: 1000,
  endedAt: 2000,
  ...more,
});
const wrote = (path: string): LogEntry => ({ kind: 'write', path });
const says = (text: string): LogEntry => ({ kind: 'text', text });

test.each<{ why: string; log: LogEntry[]; thread: string[]; closing?: string }>([
  {
    why: 'calls of one kind are one step',
    log: [step('Read', 'index.html'), step('Read', 'compositions/a.html'), step('Read', 'compositions/b.html')],
    thread: ['done Read the film and 2 scenes'],
  },
  {
    why: 'a failed call stands alone',
    log: [command('a'), command('b'), command('c', { failed: true }), command('d')],
    thread: ['done Ran 2 commands', 'failed Did not work: c', 'done Ran d'],
  },
  {
    why: 'what runs now is named by itself',
    log: [step('Write', 'a.html'), step('Write', 'timetable-card.html', { endedAt: undefined })],
    thread: ['now Writing Timetable card'],
  },
  {
    why: 'the app’s own tool, behind a folder and a variable',
    log: [command('cd film && X=1 timeout 60 ./bin/vantora check --json | head # quick')],
    thread: ['done Checked the video'],
  },
  {
    why: 'what a command has written is told once it has ended; what a call names is not told twice',
    log: [
      command('cp'),
      wrote('a.png'),
      wrote('b.png'),
      step('Write', 'c.html'),
      wrote('c.html'),
      command('mv', { endedAt: undefined }),
      wrote('d.png'),
    ],
    thread: ['done Ran cp', 'Changed 2 files', 'done Wrote C', 'now Running mv'],
  },
  {
    why: 'a write that is heard late does not take the answer away',
    log: [command('cp'), says('Done.'), wrote('a.png')],
    thread: ['done Ran cp', 'Changed a.png'],
    closing: 'Done.',
  },
  {
    why: 'what is done on the computer names its object',
    log: [step('mcp__vna_computer__click', 'Save', { file: undefined })],
    thread: ['done Clicked Save'],
  },
  {
    why: 'the last words are the answer, earlier ones belong to the way',
    log: [says('I begin.'), step('Edit', 'index.html'), says('Done.')],
    thread: ['I begin.', 'done Edited the film'],
    closing: 'Done.',
  },
])('$why', ({ closing = '', log, thread }) => {
  const feed = runFeed({ log, startedAt: 0 });
  // `items` lacks the closing words, which `whole` would still hold, so an answer listed in
  // `thread` would fail here.
  expect(feed.items.map((item) => (item.kind === 'step' ? `${item.state} ${item.words}` : item.text))).toEqual(thread);
  // A row without `closing` thereby asserts that there is no answer.
  expect(feed.closing).toBe(closing);
});
