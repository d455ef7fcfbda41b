/** When Zibbo is on the desktop, and whether he has something to say there. */
export interface PresenceState {
  running: boolean;
  asking: boolean;
  /** The run that he tells of. */
  workId: string | undefined;
  /** The person looks at the app, where he is already. */
  focused: boolean;
  dismissed: boolean;
  enabled: boolean;
  /** A run has ended that the person has not seen. */
  notice: boolean;
}

export type PresenceEvent =
  | { type: 'running'; running: true | 'asking'; workId: string }
  | { type: 'running'; running: false; notice: boolean }
  | { type: 'focus'; focused: boolean }
  | { type: 'escape' }
  | { type: 'enabled'; enabled: boolean };

export const initialPresenceState: PresenceState = {
  ...{ running: false, asking: false, workId: undefined },
  ...{ focused: true, dismissed: false, enabled: false, notice: false },
};

/** The same state where the event changes nothing. */
export function nextPresenceState(state: PresenceState, event: PresenceEvent): PresenceState {
  switch (event.type) {
    case 'running': {
      if (!event.running) {
        if (!hasWork(state)) return state;
        return { ...state, running: false, asking: false, workId: undefined, notice: event.notice && !state.focused };
      }
      const asking = event.running === 'asking';
      if (state.workId === event.workId && (asking ? state.asking : state.running)) return state;
      // News brings him back to a person who has sent him away.
      return { ...state, running: !asking, asking, workId: event.workId, dismissed: false, notice: false };
    }
    case 'focus': {
      const { focused } = event;
      if (focused === state.focused) return state;
      return { ...state, focused, notice: state.notice && !focused, dismissed: false };
    }
    case 'escape':
      return state.dismissed ? state : { ...state, dismissed: true };
    case 'enabled':
      return event.enabled === state.enabled ? state : { ...state, enabled: event.enabled };
  }
}

const hasWork = ({ asking, running }: PresenceState) => running || asking;
export const hasLine = (state: PresenceState): boolean => hasWork(state) || state.notice;
export const isPresenceVisible = ({ dismissed, enabled, focused }: PresenceState): boolean =>
  enabled && !focused && !dismissed;
