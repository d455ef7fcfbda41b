/*
 * Runs the sign-in flow against the real account store and dialog, with only the desktop bridge
 * faked. Tests move the account from state to state with become, and followSignIns carries each
 * change to the open question, which settles the promises that signInFor gave out. The steps list
 * records which bridge calls were made and in what order. Store and question outlive a test, so
 * the hooks reset both.
 */
import type { Desktop } from '@vantora/studio-contracts/bridge/desktop.ts';
import type { AccountState } from '@vantora/studio-contracts/account/accountState.ts';
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { useAccount } from './accountStore.ts';
import { SignInDialog } from './SignInDialog.tsx';
import { followSignIns, giveUpSignIn, signInFor, signInNow } from './signInFor.ts';

const steps: string[] = [];
/**
 * How the next signIn call turns out; a test swaps in a rejection to make it fail.
 */
let begins: () => Promise<void>;
let stop: () => void;
const become = (account: AccountState | null) => act(() => useAccount.setState({ account }));
const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole('button', { name })));

beforeEach(() => {
  // Emptied in place, since the tests and the fake share this one array; the giveUpSignIn after a
  // test can add to it too.
  steps.length = 0;
  begins = async () => undefined;
  const account = {
    signIn: async () => {
      // Noted before the wait, so that an attempt that fails is counted as well.
      steps.push('begun');
      await begins();
      useAccount.setState({ account: { state: 'signing-in' } });
    },
    cancelSignIn: async () => void steps.push('called off'),
  };
  // The presence of reveal makes isInBrowser false, so no test opens a window.
  globalThis.desktop = { account, projects: { reveal: () => undefined } } as unknown as Desktop;
  useAccount.setState({ account: { state: 'signed-out' } });
  stop = followSignIns();
  render(<SignInDialog />);
});
afterEach(() => {
  // Settles a question that a failed test may have left open; otherwise the next signInFor would
  // join it.
  giveUpSignIn();
  stop();
  cleanup();
});

test('two presses that need the account ask once, and both go on after a second try', async () => {
  const answers = [signInFor('share your film'), signInFor('make a clip')];
  await act(async () => undefined);
  screen.getByRole('dialog', { name: 'Sign in to share your film' });
  await press('Sign in');
  screen.getByText('Waiting for your browser');
  // An error does not settle the question, so both promises keep waiting for the second try.
  become({ state: 'error', reason: 'token_failed', detail: { code: 'ECONNREFUSED' } });
  screen.getByText(/Zentrik didn’t answer/);
  await press('Try again');
  become({ state: 'signing-in', finishing: true });
  become({ state: 'signed-in', email: null, name: 'Ada' });
  expect([await Promise.all(answers), steps]).toEqual([
    [true, true],
    ['begun', 'begun'],
  ]);
});

test('who says no, here or in another window, is asked no more, and the press does not go on', async () => {
  const first = signInFor('share your film');
  await act(async () => undefined);
  await press('Not now');
  // The empty list shows that saying no before anything began neither starts nor cancels a sign-in
  // at the bridge.
  expect([await first, steps]).toEqual([false, []]);

  const second = signInFor('share your film');
  await act(async () => undefined);
  await press('Sign in');
  // Signed out counts as a no only once the question is under way, which the press on "Sign in"
  // has brought about.
  become({ state: 'signed-out' });
  expect(await second).toBe(false);
});

test('a sign-in that cannot begin fails for who pressed "Sign in"; without services every press goes on', async () => {
  begins = () => Promise.reject(new Error('no service'));
  // signInNow has no purpose, so the failure rejects its promise; with a purpose the dialog would
  // stay open as not-started.
  await expect(act(signInNow)).rejects.toThrow('no service');
  become(null);
  expect(await signInFor('share your film')).toBe(true);
});
