import type { GuideLook, ResolvedChrome } from '../../appearance.ts';
import type { Epoch, Point } from '../../units.ts';
import { call, event, send } from '../entry.ts';

/** Pixels of the screen. */
export const presenceOverlayBridge = {
  'presence:meta': event<{ chrome: ResolvedChrome; agent: GuideLook }>(),
  'presence:running': event<boolean>(),
  'presence:since': event<Epoch | null>(),
  'presence:text': event<string | null>(),
  'presence:frame': event<{ dataUrl: string; [detail: string]: unknown } | null>(),
  'presence:side': event<Point>(),
  /** Id of the update that waits. */
  'presence:update': event<string | null>(),
  'presence:click': send<(updateId?: string) => void>(),
  'presence:escape': send<() => void>(),
  'presence:menu': send<() => void>(),
  'presence:move': send<(dx: number, dy: number) => void>(),
  'presence:dragging': send<(dragging: boolean) => void>(),
  'presence:interactive': send<(interactive: boolean) => void>(),
  'presence:nib': send<(place: { left: number; bottom: number; width: number; height: number }) => void>(),
  'presence:resize': send<(width: number, height: number) => void>(),
  'presence:pill':
    call<
      (ask: {
        kind: string;
        words?: string;
        files?: string[];
        token?: string;
      }) => { kind: 'files'; files: string[] } | { kind: 'sent' } | { kind: 'error'; message: string }
    >(),
};
