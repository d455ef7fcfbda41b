/*
 * Checks which button the build picker offers for a given pin and choice, and what a press on it
 * hands to the desktop bridge. Each case renders the picker with b118 running, chooses an option
 * where one is named, compares all buttons there are and then presses the expected one.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { BuildPicker } from './BuildPicker.tsx';

afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

const builds = ['b119', 'b118', 'b117'].map((build) => ({ build, date: '', title: `Of ${build}`, holds: true }));

// A pick of null means going back to the latest build, a name means staying on that one. In the
// last case nothing is pinned or chosen, so no button may show and the test ends before the press.
test.each([
  { stays: 'b118', chooses: undefined, press: 'Back to latest', picks: null },
  { stays: 'b118', chooses: /Latest/, press: 'Back to latest', picks: null },
  { stays: 'b118', chooses: /b117/, press: 'Switch to b117', picks: 'b117' },
  { stays: undefined, chooses: undefined, press: undefined, picks: undefined },
])('who stays on $stays and chooses $chooses can "$press"', async ({ chooses, picks, press, stays }) => {
  const pick = vi.fn(async () => {});
  vi.stubGlobal('desktop', { update: { pick } });
  const status = { state: 'up-to-date', current: 'b118' } as const;
  // Spreading undefined adds nothing, so without a pin the prop is absent.
  const pinned = stays && { pinned: stays };
  render(<BuildPicker {...{ builds, running: 'b118', changelog: [], status, onPicked: () => {} }} {...pinned} />);
  if (chooses) {
    await act(async () => void fireEvent.click(screen.getByRole('combobox')));
    const option = screen.getByRole('option', { name: chooses });
    // A mouse would have come over it first.
    await act(async () => void fireEvent.pointerDown(option, { pointerType: 'touch' }));
    await act(async () => void fireEvent.click(option));
  }
  const buttons = screen.queryAllByRole('button').map(({ textContent }) => textContent);
  expect(buttons).toEqual(press ? [press] : []);
  if (!press) return;
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: press })));
  expect(pick).toHaveBeenCalledWith(picks);
});
