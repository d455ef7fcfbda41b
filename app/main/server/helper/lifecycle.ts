/**
 * Holds the helper's states as a table, in which `go` looks up the event under the current state
 * and, if it finds an entry, stores the new state before it calls `onChange`. From `ready`,
 * `missed` leads to `stalled` and `heard` leads back. A late `listening` after `stop` finds
 * nothing, as no event leads out of `stopped`.
 */
export type HelperState = 'off' | 'starting' | 'ready' | 'stalled' | 'restarting' | 'failed' | 'stopped';
type HelperEvent = 'forked' | 'startFailed' | 'listening' | 'exited' | 'missed' | 'heard' | 'gaveUp' | 'stop';

/** An event that is not listed changes nothing. */
const transitions: Record<HelperState, Partial<Record<HelperEvent, HelperState>>> = {
  off: { forked: 'starting', startFailed: 'failed' },
  starting: { listening: 'ready', startFailed: 'failed', exited: 'restarting', stop: 'stopped' },
  ready: { missed: 'stalled', exited: 'restarting', stop: 'stopped' },
  stalled: { heard: 'ready', exited: 'restarting', stop: 'stopped' },
  restarting: { forked: 'starting', startFailed: 'failed', gaveUp: 'failed', stop: 'stopped' },
  failed: { stop: 'stopped' },
  stopped: {},
};

export function createLifecycle(onChange: (state: HelperState) => void) {
  let state: HelperState = 'off';
  return {
    now: () => state,
    go(event: HelperEvent): void {
      const next = transitions[state][event];
      if (next) onChange((state = next));
    },
  };
}
