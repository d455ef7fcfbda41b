/*
 * Checks when the guard opens a dialog and when it answers by itself, with a fake host whose
 * dialogs stay open until the test presses a button, and a clock that moves only when told.
 */
import { expect, test, vi } from 'vitest';
import type { Host } from '../host.ts';
import { createQuestionGuard } from './questionGuard.ts';

/**
 * The host below can open windows, so a tab is not taken for the person's own page.
 */
const tab = { sender: { kind: 'tab' as const, sessionId: 'a' } };
const question = { message: 'Connect?', detail: 'To OBS.', yes: 'Connect' };

function open() {
  const answers: ((answer: { button: number }) => void)[] = [];
  const message = vi.fn(() => new Promise<{ button: number }>((answer) => answers.push(answer)));
  const shell = { can: () => true, windows: { all: () => [] }, dialogs: { message } };
  let time = 0;
  const host = { shell, mainWindow: { show: async () => ({ id: 'main' }) } } as unknown as Host;
  // Waits until exactly one dialog is open, then presses: 1 is yes, 0 is no.
  const answer = async (button: number) => {
    await vi.waitFor(() => expect(answers).toHaveLength(1));
    answers.pop()!({ button });
  };
  return { ask: createQuestionGuard(host, () => time), message, answer, wait: (ms: number) => void (time += ms) };
}

test('the person’s own window presses for itself; another page asks, once for each question', async () => {
  const { answer, ask, message } = open();
  expect(await ask({ sender: { kind: 'window', windowId: 'main' } }, question)).toBe(true);
  expect(message).not.toHaveBeenCalled();
  const both = [ask(tab, question), ask(tab, question)];
  // The scope makes it another question, refused at once while the first is open. The two equal
  // ones share one dialog and its answer.
  expect(await ask(tab, { ...question, scope: 'other settings' }), 'one at a time').toBe(false);
  await answer(1);
  expect(await Promise.all(both)).toEqual([true, true]);
  expect(message).toHaveBeenCalledTimes(1);
});

test('a no holds for a while, but not against stopping something', async () => {
  const { answer, ask, wait } = open();
  const first = ask(tab, question);
  await answer(0);
  expect(await first).toBe(false);
  expect(await ask(tab, question)).toBe(false);
  // The time is still 0 and the no holds until 30,000. This question gets past it because it has
  // other words and stops something.
  const stop = ask(tab, { ...question, message: 'Stop?', stops: true });
  await answer(1);
  expect(await stop).toBe(true);
  // At 60,000 the no has run out, so the first question is asked again.
  wait(60_000);
  const later = ask(tab, question);
  await answer(1);
  expect(await later).toBe(true);
});
