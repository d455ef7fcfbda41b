/*
 * Drives `createQuit` with fake callbacks that write into arrays and counters, so each test can
 * compare what happened and in which order. Questions, phases, hiding and time limits are covered
 * one after the other. Each test builds its own quit, and the callbacks for log, question and exit
 * stay inside the process.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { createQuit, type QuitHolder } from './quit.ts';

const holder = (name: string, busy: { now: boolean }, stopped: string[]): QuitHolder => ({
  name,
  holds: () => busy.now,
  question: `${name} is running. Quit and stop it?`,
  keep: 'Keep going',
  stop: () => void stopped.push(name),
});

test('nothing stops before every question is answered, and an answer is good for one quit', async () => {
  // The first quit uses up true and false, so it is refused at `upload`; the second takes the two
  // left. `idle` holds nothing and is never asked about.
  const [asked, stopped, answers]: [string[], string[], boolean[]] = [[], [], [true, false, true, true]];
  let exits = 0;
  const quit = createQuit({
    log: () => undefined,
    exit: () => exits++,
    ask: async ({ name }) => {
      asked.push(name);
      return answers.shift()!;
    },
  });
  const busy = { now: true };
  quit.hold(holder('export', busy, stopped));
  quit.hold(holder('upload', busy, stopped));
  quit.hold(holder('idle', { now: false }, stopped));

  expect(await quit.ask()).toBe(false);
  expect([stopped, exits, quit.begun]).toEqual([[], 0, false]);
  // Both calls share one round of questions and one ending, hence four questions in total and a
  // single exit.
  expect(await Promise.all([quit.ask(), quit.ask()]), 'asked twice at once, answered once').toEqual([true, true]);
  expect(asked).toEqual(['export', 'upload', 'export', 'upload']);
  expect([stopped, exits]).toEqual([['export', 'upload'], 1]);
});

test('phases follow each other, and a step that fails holds up none', async () => {
  const done: string[] = [];
  const quit = createQuit({ log: () => undefined, ask: async () => true, exit: () => done.push('exit') });
  quit.step('shell', 'windows', () => done.push('windows'));
  quit.step('records', 'history', () => done.push('history'));
  // The rejection is caught and noted inside the step, so `work` still ends in time and later
  // phases run.
  quit.step('work', 'broken', () => Promise.reject(new Error('no')));
  quit.step('work', 'agents', async () => {
    // Without waiting for the phase, `history` would land in the list before `agents`.
    await new Promise((settle) => setTimeout(settle, 20));
    done.push('agents');
  });
  await quit.now();
  expect(done).toEqual(['agents', 'history', 'windows', 'exit']);
});

test('an app that was only hidden comes back as it was, and one that cannot hide ends at once', async () => {
  let exits = 0;
  const seen: string[] = [];
  const restore = async () => void seen.push('back');
  let vanish = async (): Promise<typeof restore | undefined> => {
    seen.push('hidden');
    return restore;
  };
  const parts = { log: () => undefined, ask: async () => true, exit: () => exits++ };
  // The wrapper looks `vanish` up at each call, which lets the test swap it below.
  const quit = createQuit({ ...parts, vanish: () => vanish() });
  const asked = quit.ask();
  // `stay` does nothing before the app is hidden, so the hide has to be seen first.
  await vi.waitFor(() => expect(seen).toEqual(['hidden']), 10_000);
  await quit.stay();
  expect([await asked, quit.begun, exits, seen]).toEqual([false, false, 0, ['hidden', 'back']]);

  vanish = () => new Promise(() => {}); // a desktop that does not answer
  expect([await quit.ask(), exits]).toEqual([true, 1]);
});

// A late `records` has a mark of its own, a late `work` has none, and either silences the marks
// after it. `reports` carries no mark, so its delay changes nothing.
test.each([
  { hangs: 'reports', marks: ['agents_stopped', 'steps_done', 'clis_killed'] },
  { hangs: 'records', marks: ['agents_stopped', 'steps_capped'] },
  { hangs: 'work', marks: [] },
] as const)('a step that never ends is left behind, and the marks tell how far all went well: $hangs', async (row) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const told: string[] = [];
  const quit = createQuit({ log: () => undefined, ask: async () => true, exit: () => undefined });
  quit.onMark((mark) => told.push(mark));
  quit.step(row.hangs, 'stuck', () => new Promise(() => {}));
  // 8000 ms is the limit of `work`, the longest of the phases.
  await Promise.all([quit.now(), vi.advanceTimersByTimeAsync(8000)]);
  expect(told).toEqual(['begun', ...row.marks, 'exiting']);
});
