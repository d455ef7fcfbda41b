import type { GuideLook, ResolvedChrome } from '../../appearance.ts';
import type { Bounds, Epoch } from '../../units.ts';
import { call, event, send } from '../entry.ts';

/** Where the overlay opens, seen from Zibbo: into the screen. */
export interface PresenceSide {
  x: 'left' | 'right';
  y: 'up' | 'down';
}

export interface PresenceView {
  /** What Zibbo says; nothing when there is nothing to tell. */
  line: string | null;
  running: boolean;
  since: Epoch | null;
  /** A version of the app that the person does not know of yet. */
  update: string | null;
  /** The project that a request goes to; the overlay knows it by a token alone. */
  target: { token: string; name: string } | null;
}

/** A request from the overlay; its files are tokens of those that were picked. */
export type ComposeAction =
  | { kind: 'pick-files' }
  | { kind: 'new-video'; words: string; files: string[] }
  | { kind: 'send'; words: string; files: string[]; token: string };

export interface PickedFile {
  token: string;
  name: string;
  /** As a data address. */
  picture: string | null;
}

export type ComposeAnswer =
  | { kind: 'files'; files: PickedFile[] }
  | { kind: 'sent' }
  | { kind: 'error'; message: string };

export const presenceOverlayBridge = {
  'presence:meta': event<{ chrome: ResolvedChrome; agent: GuideLook }>(),
  'presence:view': event<PresenceView>(),
  'presence:side': event<PresenceSide>(),
  /** The film that is worked on, as a data address. */
  'presence:frame': event<string | null>(),
  /** Its page is there, and knows nothing yet. */
  'presence:ready': send<() => void>(),
  /** Back to the app, or to its update. */
  'presence:click': send<(to?: 'update') => void>(),
  'presence:escape': send<() => void>(),
  'presence:hide': send<() => void>(),
  /** Pixels of the screen, while it is dragged. */
  'presence:move': send<(dx: number, dy: number) => void>(),
  'presence:dragging': send<(dragging: boolean) => void>(),
  /** It takes what the person types. */
  'presence:interactive': send<(interactive: boolean) => void>(),
  /** What of the window is Zibbo's; through all else one sees and presses what lies behind. */
  'presence:outline': send<(parts: (Bounds & { radius: number })[]) => void>(),
  'presence:pill': call<(action: ComposeAction) => ComposeAnswer>(),
};
