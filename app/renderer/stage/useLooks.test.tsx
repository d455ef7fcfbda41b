import { cleanup, renderHook } from '@testing-library/react';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { afterEach, expect, test, vi } from 'vitest';
import { createStyleDrafts } from '../studio/edits/styleDrafts.ts';
import type { Film } from '../studio/film.ts';
import { FilmContext } from '../studio/FilmContext.ts';
import { createSaveQueue } from '../studio/saves/saveQueue.ts';
import { useLooks } from './useLooks.ts';

afterEach(cleanup);

test('a drag that was taken back is not written, neither with the next look nor when the tools go', async () => {
  const commit = vi.fn(async () => ({ status: 'saved' as const }));
  const link = { request: async () => null } as never;
  const drafts = createStyleDrafts({ link: () => link, commit });
  const film = { drafts, saves: createSaveQueue({ onOpen: () => '' }) } as unknown as Film;
  const title = { handle: 'h' } as unknown as DomEditSelection;
  const { result, unmount } = renderHook(() => useLooks(title), {
    wrapper: ({ children }) => <FilmContext value={film}>{children}</FilmContext>,
  });

  // Shown but not chosen, so the save that write starts commits the colour alone.
  result.current.show('font-size', '48px');
  result.current.write({ color: 'red' });
  // Shown again after that save began, and still not chosen when the queue settles.
  result.current.show('font-size', '48px');
  await film.saves.settle();
  // The unmount comes before the rest of 400 ms is over, so the effect's cleanup has to write the
  // opacity.
  result.current.writeAtRest('opacity', '0.5');
  unmount();
  expect(commit.mock.calls).toEqual([
    [title, { color: 'red' }],
    [title, { opacity: '0.5' }],
  ]);
});
