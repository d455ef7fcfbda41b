/*
 * Plays lists of events through the reducer, from the initial state, and checks the two questions
 * asked of the result: is he visible, and has he a line. The two are independent, so he may have
 * words while hidden and be visible without any.
 */
import { expect, test } from 'vitest';
import {
  hasLine,
  initialPresenceState,
  isPresenceVisible,
  nextPresenceState,
  type PresenceEvent,
} from './presenceState.ts';

/**
 * Both are needed, since the initial state is switched off and focused.
 */
const away: PresenceEvent[] = [
  { type: 'enabled', enabled: true },
  { type: 'focus', focused: false },
];
/**
 * A short visit to the app. Gaining focus clears both the dismissal and the notice, and losing it
 * again lets him appear.
 */
const back: PresenceEvent[] = [
  { type: 'focus', focused: true },
  { type: 'focus', focused: false },
];
const works = (workId: string): PresenceEvent => ({ type: 'running', running: true, workId });
const ends: PresenceEvent = { type: 'running', running: false, notice: true };
const escape: PresenceEvent = { type: 'escape' };

// The run's id decides after an escape: the same `a` again changes nothing, while `b` lifts the
// dismissal. In the last case the run ends while the app still has focus, so no notice is left.
test.each<{ after: string; events: PresenceEvent[]; visible: boolean; says: boolean }>([
  { after: 'the person has turned away', events: away, visible: true, says: false },
  {
    after: 'they come back',
    events: [...away, works('a'), { type: 'focus', focused: true }],
    visible: false,
    says: true,
  },
  { after: 'they send him away', events: [...away, works('a'), escape], visible: false, says: true },
  { after: 'the same run goes on', events: [...away, works('a'), escape, works('a')], visible: false, says: true },
  { after: 'another run begins', events: [...away, works('a'), escape, works('b')], visible: true, says: true },
  { after: 'they have been back since', events: [...away, escape, ...back], visible: true, says: false },
  { after: 'a run has ended unseen', events: [...away, works('a'), ends], visible: true, says: true },
  { after: 'they have seen it', events: [...away, works('a'), ends, ...back], visible: true, says: false },
  { after: 'it ended before their eyes', events: [works('a'), ends, ...away], visible: true, says: false },
])('after $after he is there: $visible, with words: $says', ({ events, says, visible }) => {
  // Starts afresh for each case, and each event sees the state that the one before it left.
  const state = events.reduce(nextPresenceState, initialPresenceState);
  expect([isPresenceVisible(state), hasLine(state)]).toEqual([visible, says]);
});
