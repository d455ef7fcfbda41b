/*
 * Walks through connecting one app that edits a file and one that only shows an address, against a
 * stubbed bridge. The status and connect promises are settled by hand, so the test can look at the
 * page while each is still open. It checks that nothing is pressed too early, that the key stays
 * hidden, and that a refused copy is not an error.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { ConnectionsSection } from './ConnectionsSection.tsx';

/**
 * Codex is 'off', so its card offers "Connect", and its file path is what the question has to
 * name.
 */
const status = {
  ...{ url: 'http://127.0.0.1:1/mcp', tokenMasked: '••', toolCount: 3, app: 'Vantora', lastUsedAt: null },
  ...{ seen: {}, states: { codex: 'off' }, files: { codex: '/home/ada/.codex/config.toml' } },
};
afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});
/**
 * The async act lets the promises started by the click settle before the next check.
 */
const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })));
const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name });

test('a file is edited only after a yes, one app at a time, and no key is shown', async () => {
  // Each is replaced by the resolver of the newest promise. By the second use, `end` settles the
  // call made by "Show address", not the one for Codex.
  let answer = (_: typeof status) => {};
  let end = (_: object) => {};
  const connect = vi.fn(() => new Promise((settle) => (end = settle)));
  // False is the answer for a person who declined.
  const copyLine = vi.fn(async () => false);
  vi.stubGlobal('desktop', {
    mcp: { status: () => new Promise((settle) => (answer = settle)), connect, copyLine },
    clipboard: {},
  });
  await act(async () => void render(<ConnectionsSection />));
  expect(button('Connect Codex').disabled).toBe(true);
  await act(async () => answer(status));
  await press('Connect Codex');
  expect(document.body.textContent).toContain('Edits /home/ada/.codex/config.toml to add Vantora.');
  expect(connect).not.toHaveBeenCalled();
  await press('Edit file');
  expect(connect).toHaveBeenCalledExactlyOnceWith('codex');
  // Another card is locked although only Codex is being connected.
  expect(button('Connect Claude Code').disabled).toBe(true);
  await act(async () => end({ server: 'vantora', app: 'Vantora', wrote: true, backupPath: '/old' }));
  expect(document.body.textContent).toContain('The file as it was lies at /old.');

  await press('Show address: Another app');
  await act(async () =>
    end({ server: 'vantora', app: 'Vantora', wrote: false, line: 'http://127.0.0.1:1/mcp?token=s3cret' }),
  );
  expect(document.body.textContent).not.toContain('s3cret');
  // The person said no in the window of the system: nothing was copied, and nothing failed.
  await press('Copy address');
  expect(copyLine).toHaveBeenCalledOnce();
  // The label would read "Copied" had the refusal counted as a copy.
  expect(button('Copy address')).toBeTruthy();
  expect(screen.queryByRole('alert')).toBeNull();
});
