/*
 * Drives the sign-in hook against a stubbed desktop whose setup calls stay open until a test
 * settles them by index. So a test can answer an older sign-in late, or break one midway, and then
 * look at the phase and the agent calls made. The answers and mocks are shared by the tests and
 * emptied after each.
 */
import type { SetupResult } from '@vantora/studio-contracts/agents/engineList.ts';
import { act, cleanup, renderHook } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { useAgentSignIn } from './useAgentSignIn.ts';

const answers: { give: (result: SetupResult) => void; fail: (why: Error) => void }[] = [];
const agent = {
  beginAddAccount: vi.fn(async () => {}),
  finishAddAccount: vi.fn(async () => {}),
  cancelSetup: vi.fn(async () => {}),
  engines: async () => ({ rows: [] }),
  setup: () => new Promise<SetupResult>((give, fail) => answers.push({ give, fail })),
};

function show(adding: boolean, isUsable = false) {
  vi.stubGlobal('desktop', { agent });
  return renderHook(() => useAgentSignIn({ engine: 'claude', adding, recheck: async () => isUsable })).result;
}
afterEach(() => {
  cleanup();
  vi.clearAllMocks();
  vi.unstubAllGlobals();
  answers.length = 0;
});

test('an older sign-in counts for nothing; the newest one leads on while the agent can be used', async () => {
  const hook = show(false, true);
  // The promise of start is not awaited: it settles only after answers[0] does, so waiting here
  // would hang the test.
  await act(async () => void hook.current.start());
  await act(async () => void hook.current.start());
  await act(async () => answers[0]!.give({ ok: false, message: 'Too late.' }));
  expect(hook.current).toMatchObject({ phase: 'signing-in', problem: null });
  await act(async () => answers[1]!.give({ ok: true }));
  expect(hook.current.phase).toBe('checking');
  // The phase is "checking" by now, no longer "signing-in", so cancel resets the hook without a
  // cancelSetup call.
  act(() => hook.current.cancel());
  expect(hook.current.phase).toBe('idle');
  expect(agent.cancelSetup).not.toHaveBeenCalled();
});

test('an account that was not added is taken back, also when the sign-in breaks', async () => {
  const hook = show(true);
  await act(async () => void hook.current.start());
  await act(async () => answers[0]!.fail(new Error('The line was cut.')));
  expect(agent.finishAddAccount).toHaveBeenCalledExactlyOnceWith('claude', false);
  expect(hook.current).toMatchObject({ phase: 'failed', problem: 'The line was cut.' });
  await act(async () => void hook.current.start());
  await act(async () => hook.current.cancel());
  expect(agent.cancelSetup).toHaveBeenCalledOnce();
});
