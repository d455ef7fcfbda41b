/*
 * Renders one unreadable transcript row with an update ready and the film's store holding a
 * refusal, then checks the message and that pressing Update calls the install function once.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import type { TranscriptRow } from '@vantora/studio-contracts/words/transcriptList.ts';
import { afterEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand';
import type { Film } from '../studio/film.ts';
import { FilmContext } from '../studio/FilmContext.ts';
import { useUpdates } from '../updates/updateStore.ts';
import { TranscriptLine } from './TranscriptLine.tsx';

// The rendered tree and the stubbed `desktop` are global, and would otherwise reach into the next
// test.
afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

test('a script that a newer version has written offers the update, also while the film is locked', async () => {
  const install = vi.fn(async () => {});
  vi.stubGlobal('desktop', { update: { install } });
  useUpdates.setState({ status: { state: 'available', phase: 'ready', version: 'b119' } });
  // The refusal in `locks` is what makes the film locked; the button must work in spite of it.
  const film = { store: createStore(() => ({ locks: { refused: 'An agent is writing.' } })), edits: {} };
  const row = { src: 'assets/talk.mp4', state: 'unavailable', readable: false, unreadable: 'newer' } as TranscriptRow;
  render(
    <FilmContext value={film as unknown as Film}>
      <TranscriptLine project="/film" row={row} />
    </FilmContext>,
  );
  expect(document.body.textContent).toContain('talk.mp4 saved by a newer version of Vantora. Update to open it.');
  // The async `act` lets promises started by the click settle before the check, and `getByRole`
  // throws if there is no such button.
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'Update' })));
  expect(install).toHaveBeenCalledOnce();
});
