/*
 * Renders the question about who is who for a finished recording whose step the person has gone
 * back to, then leaves it by its button. The store is filled before rendering, and checked
 * afterwards through `columnStep` and the picks.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { fakeDesktop } from '../../composer/desktop.testkit.ts';
import { columnStep } from '../columnStep.ts';
import { changePodcast, podcastOf, type DoneStatus } from '../podcastStore.ts';
import { WhoQuestion } from './WhoQuestion.tsx';

/**
 * A null seat makes the row the wide camera, so one argument decides both.
 */
const row = (camera: string, seat: number | null) => ({
  ...{ camera, seat, files: 1, placed: 1, unplaced: 0, doubtful: 0, breaks: 0, driftFixed: false },
  ...{ confirmed: false, wide: seat === null, nudgeMs: 0, fps: 25, firstStart: 0, problems: [] },
});
const status: DoneStatus = {
  ...{ state: 'done', folder: '/rec', mics: 2, micNames: ['a', 'b'], recording: 60 },
  rows: [row('CAM A', 0), row('CAM B', 1), row('WIDE', null)],
  introductions: [
    { name: 'Ingrid', at: 3 },
    { name: 'Jon', at: 9 },
  ],
};

test('whoever goes back to the faces can leave them again, and each empty name has a suggestion of its own', async () => {
  fakeDesktop();
  changePodcast('/talk', { status, back: 'who', picks: { silence: 'tight' }, answered: { who: '/rec' } });
  render(<WhoQuestion project="/talk" status={status} again={false} />);
  // `getByRole` throws on no match and on several, so these two lines already check one suggestion
  // for each name.
  screen.getByRole('button', { name: 'Use Ingrid' });
  screen.getByRole('button', { name: 'Use Jon' });
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'Stay on the wide' })));
  expect(columnStep(podcastOf('/talk'))).toBe('cut');
  // The pick made earlier must survive; leaving only adds the style.
  expect(podcastOf('/talk').picks).toEqual({ silence: 'tight', style: 'one-shot' });
});
