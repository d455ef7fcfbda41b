/*
 * Runs the card keyboard on real buttons in the DOM, with a stub in place of the desktop bridge
 * that takes the archived card out of the list, and checks where the focus lands and how often the
 * archive call is made.
 */
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { KeyboardEvent } from 'react';
import { expect, test, vi } from 'vitest';
import { cardKeyboard } from './cardKeys.ts';

test('archiving gives the focus to the next card, and a key that is held archives no more of them', async () => {
  const projects = ['/a', '/b', '/c'].map((path) => ({ path }) as RecentProject);
  const scroller = document.createElement('div');
  scroller.innerHTML = projects.map(({ path }) => `<button data-session-tile="${path}"></button>`).join('');
  document.body.append(scroller);
  const card = (path: string) => scroller.querySelector<HTMLElement>(`[data-session-tile="${path}"]`)!;
  const organize = vi.fn(async (path: string) => card(path).remove());
  vi.stubGlobal('desktop', { projects: { organize, list: async () => [] } });
  vi.stubGlobal('CSS', { escape: (text: string) => text });

  const { onKey } = cardKeyboard({ projects, scroller });
  const press = (path: string, repeat: boolean) =>
    onKey({
      key: 'a',
      repeat,
      target: card(path),
      preventDefault() {},
      stopPropagation() {},
    } as unknown as KeyboardEvent<HTMLElement>);
  card('/b').focus();
  press('/b', false);
  await vi.waitFor(() => expect(document.activeElement).toBe(card('/c')));
  // The focus is on `/c` by now, as it is for someone who still holds the key down. `repeat` makes
  // `onKey` drop this press, so the list of calls still holds `/b` alone.
  press('/c', true);
  expect(organize.mock.calls).toEqual([['/b', 'archived', true]]);
});
