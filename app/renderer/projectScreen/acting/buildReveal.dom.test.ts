/*
 * Checks which clips revealBuild hides while scenes are pending, by reading the style it puts in
 * the document's head.
 */
import { expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { useFirstVideo } from '../../studio/buildState.ts';
import type { Film } from '../../studio/film.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { clips } from '../../studio/tracks/clips.testkit.ts';
import { revealBuild } from './buildReveal.ts';

test('scenes that are still to come are hidden, and the music with them; whatever ends that shows all', () => {
  vi.stubGlobal('CSS', { escape: (text: string) => text });
  // Clips come one by one only where things may move.
  vi.stubGlobal('matchMedia', () => ({ matches: true }));
  // The length matters: music lasts these 20 seconds, so it counts as sound of the whole film.
  const playerStore = createStore(() => ({ duration: 20, playing: false }));
  const film = {
    id: 'film',
    player: { store: playerStore },
    store: createStore(() => ({ atWork: false })),
  } as unknown as Film;
  // Names come in the order of this list, not of the style.
  const hidden = () =>
    ['a', 'b', 'b-voice~', 'music'].filter((name) => document.head.textContent.includes(`"${name}"`));
  // Takes the ids still pending, not those that have landed.
  const land = (...pendingIds: string[]) =>
    useFirstVideo.setState({ status: { projectPath: '/film', state: 'running', pendingIds }, phase: 'building' });

  land('a', 'b', 'b-voice~');
  const stop = revealBuild(film);
  const elements = clips(['a', 0, 0, 10], ['b', 0, 10, 20], ['b-voice~', 1, 10, 15], ['music', 2, 0, 20]);
  useStudio.setState({ elements, timelineReady: true });
  expect(hidden()).toEqual(['a', 'b', 'b-voice~', 'music']);
  // With a no longer pending and motion reduced, it skips the queue and is seen at once. Music
  // waits on, though it is not in the list.
  land('b', 'b-voice~');
  expect(hidden()).toEqual(['b', 'b-voice~', 'music']);
  stop();
  expect(hidden()).toEqual([]);
});
