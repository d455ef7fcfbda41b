/*
 * Drives the key popup through its rendered form, with a stubbed desktop bridge in place of the
 * real one. Each test mounts the host with show, opens a request through openKeyAsk with a
 * callback as then, and judges the outcome by how often that callback ran. The request is opened
 * only after mounting. One test follows a refused and then an accepted key, the other closes the
 * popup under different answers from peek.
 */
import type { SavedKey } from '@vantora/studio-contracts/bridge/areas/zentrikKey.ts';
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { openKeyAsk } from '../../frame/keyAsk.ts';
import { KeyAskHost } from './KeyAskHost.tsx';

const kept: SavedKey = { at: 'saved', last4: '0001', usd: 20 };

async function show(zentrikKey: object) {
  // Says yes to every media query, and its listeners do nothing, so no change is ever reported.
  vi.stubGlobal('matchMedia', () => ({ matches: true, addEventListener() {}, removeEventListener() {} }));
  // The defaults come before the spread, so a test replaces just the zentrikKey methods it names.
  vi.stubGlobal('desktop', {
    zentrikKey: { peek: async () => null, status: async () => null, ...zentrikKey },
    account: { pages: async () => null },
    usage: { reportUsageLine() {} },
  });
  await act(async () => void render(<KeyAskHost />));
}
afterEach(() => {
  // Unmounting comes first, so that whatever runs on unmount still finds the stubbed globals.
  cleanup();
  vi.unstubAllGlobals();
});
async function enter(key: string) {
  const field = screen.getByLabelText('Zentrik API key');
  // Typing and submitting are separate acts: the typed value is rendered before the form is sent.
  await act(async () => void fireEvent.change(field, { target: { value: key } }));
  await act(async () => void fireEvent.submit(field.closest('form')!));
}

test('what waits for a key goes on once one is taken, and not before', async () => {
  const then = vi.fn();
  const save = vi.fn(async (key: string) => (key === 'good' ? kept : { at: 'refused', reason: 'invalid' }));
  // A placeholder until status is called; from then on it settles that pending promise, so the
  // test picks the moment of the answer.
  let answerLate = (_: SavedKey) => {};
  await show({ save, status: () => new Promise((settle) => (answerLate = settle)) });
  await act(async () => openKeyAsk({ from: 'chat', then }));
  await enter('bad');
  expect(screen.getByText('Zentrik does not know this key. Copy it again.')).toBeTruthy();
  expect(screen.getByLabelText<HTMLInputElement>('Zentrik API key').value).toBe('bad');
  // The question of the moment when it opened: there was no key then.
  await act(async () => answerLate(null));
  expect(then).not.toHaveBeenCalled();
  await enter('good');
  // The same mock has counted since the popup opened, so this also rules out a second call.
  expect(then).toHaveBeenCalledOnce();
});

// The expected counts split as isUsable does: null gives false, a saved key with 20 left gives
// true, and the same key with rejected set gives false.
test.each([
  { why: 'no key is there', key: null, goesOn: 0 },
  { why: 'one was saved elsewhere meanwhile', key: kept, goesOn: 1 },
  { why: 'the one that is there is refused', key: { ...kept, rejected: true }, goesOn: 0 },
])('closed in the way to a reference film, while $why', async ({ goesOn, key }) => {
  const then = vi.fn();
  // status keeps its default of null here, so only peek can tell of a key.
  await show({ peek: async () => key });
  await act(async () => openKeyAsk({ from: 'reference', then }));
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'Close key popup' })));
  expect(then).toHaveBeenCalledTimes(goesOn);
});
