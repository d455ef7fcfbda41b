/*
 * Runs made-up visits through `measureVisit` and `healthLine` together and checks chosen fields of
 * the line. A hand-moved clock and a bare store stand in for time and player, so each duration is
 * exact. Fields are named by their position, which makes these tests the guard of the line's
 * order.
 */
import type { PreviewEvent } from '@vantora/studio-contracts/preview/messages.ts';
import { expect, test } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { createFilmEvents } from '../filmEvents.ts';
import { atRest, type PlayerState } from '../playerState.ts';
import { healthLine } from './healthLine.ts';
import { measureVisit } from './visit.ts';

/**
 * Gives undefined for a visit without a line, else a function that picks fields. Its first answer
 * is the count of parts, 58: the line's name at 0 and then the 57 fields, so field 1 is at index
 * 1.
 */
function visitOf(act: (film: ReturnType<typeof filmOf>['film']) => void) {
  const { film, player, clock } = filmOf();
  const cost = { filmScriptPct: 1, appScriptPct: 2, renderPct: 3 };
  const end = measureVisit({ player, costOf: () => cost, onChoppy() {}, now: () => clock.now });
  act(film);
  const fields = healthLine(end(), atRest)?.split(':');
  return fields && ((...numbers: number[]) => [fields.length, ...numbers.map((number) => fields[number])]);
}

function filmOf() {
  const events = createFilmEvents();
  const store = createStore<PlayerState>(() => ({ ...atRest, at: 'painted' }));
  const clock = { now: 0 };
  // Does nothing until the measuring registers through `onSeek`; from then on each call reports a
  // seek by the person.
  let sought = () => {};
  const player = {
    store,
    on: events.on,
    link: () => undefined,
    onSeek: (hear: (byPerson: boolean) => void) => ((sought = () => hear(true)), () => {}),
  };
  const film = {
    seek: () => sought(),
    wait: (milliseconds: number) => (clock.now += milliseconds),
    play: (playing: boolean) => store.setState({ playing }),
    stall: (waiting: boolean) => store.setState({ waiting }),
    say: (type: string, fields = {}) => events.tell({ type, ...fields } as PreviewEvent),
  };
  return { film, player, clock };
}

test('a visit in which nothing happened has no line; one whose seek never showed has', () => {
  expect(visitOf(() => {})).toBeUndefined();
  // Field 38 counts late seeks: four seconds passed without a `seeked`.
  expect(visitOf((film) => [film.seek(), film.wait(4000)])?.(1, 38)).toEqual([58, '0', '1']);
});

// Both seeks end at 40 ms: the first took 40 and the second 10, so field 3 holds 40. Of the four
// starts, 150 and 151 leave a latency, and only 150 is prompt. The other two are split between
// cancelled and without a frame.
test('an overtaken seek is over with the picture of the next, and starts are told apart', () => {
  const fields = visitOf((film) => {
    for (const gap of [30, 10]) {
      film.seek();
      film.wait(gap);
    }
    film.say('seeked');
    for (const took of [150, 151, 3001, null]) {
      film.play(true);
      film.wait(took ?? 0);
      if (took) film.say('state', { isPlaying: true });
      film.play(false);
    }
  });
  expect(fields?.(1, 3, 30, 32, 33, 34, 35)).toEqual([58, '2', '40', '4', '2', '1', '1', '1']);
});

// The 80 ms come before the first `state` that says it is playing, and belong to the start. Only
// the later 700 ms make an episode.
test('standing still counts as a stall only once the film has moved', () => {
  const fields = visitOf((film) => {
    film.play(true);
    for (const milliseconds of [80, 700]) {
      film.stall(true);
      film.wait(milliseconds);
      film.stall(false);
      film.say('state', { isPlaying: true });
    }
  });
  expect(fields?.(39, 40)).toEqual([58, '1', '700']);
});

// The median of the five rates is 30, and 12 and 24 are the choppy ones. Field 48 holds the gap of
// the first of them, 12. The facts arrive after that reading and still fill its fields.
test('the first choppy stretch is told with what the film held then', () => {
  const fields = visitOf((film) => {
    for (const fps of [30, 12, 45, 24, 60])
      film.say('preview-health', { health: { fps, choppy: fps < 25, droppedShare: 0.1, gapP95Ms: fps } });
    // The colon in the codec would split the field, so `ab` is expected.
    const videos = [{ codec: 'a:b', height: 2160, count: 2 }];
    film.say('preview-facts', { facts: { sceneCount: 4, durationSeconds: 9.6, videos, copiesReady: true } });
  });
  expect(fields?.(4, 5, 7, 10, 15, 17, 19, 46, 48)).toEqual([58, '5', '30', '2', '1', '4', '10', '2160', 'ab', '12']);
});
