import { call, event, send } from '../entry.ts';

export const presenceOverlayBridge = {
  'presence:click': send<(updateId?: string) => void>(),
  'presence:escape': send<() => void>(),
  'presence:menu': send<() => void>(),
  'presence:move': send<(dx: number, dy: number) => void>(),
  'presence:frame': event<unknown>(),
  'presence:meta': event<unknown>(),
  'presence:running': event<boolean>(),
  'presence:side': event<{ x: unknown; y: unknown }>(),
  'presence:since': event<unknown>(),
  'presence:text': event<unknown>(),
  'presence:update': event<unknown>(),
  'presence:pill':
    call<(details: { kind: unknown; words?: unknown; files?: unknown; token?: unknown }) => { kind: 'files' }>(),
  'presence:nib': send<(details: { left: unknown; bottom: unknown; width: unknown; height: unknown }) => void>(),
  'presence:resize': send<(width: number, height: number) => void>(),
  'presence:dragging': send<(dragging: string) => void>(),
  'presence:interactive': send<(interactive: string) => void>(),
};
