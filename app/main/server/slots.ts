import type { HttpBindings } from '@hono/node-server';
import type { Hono } from 'hono';
import type { Asker } from './asker.ts';

/**
 * A request passes the slots from the first to the last, until one answers. Each concern installs its routes or guards
 * into the slot that is kept for it; within a slot they stand in the order of their installing.
 */
export const slotNames = [
  /** Waits for what must be known before any answer. */
  'settled',

  'toolSharing',
  'runtimes',
  'signedIn',
  /** Every change of a project over HTTP: refused while the project is locked, or when it is too large. */
  'writeGuard',
  'videoTools',
  'mediaGuards',

  'diagnostics',

  /** Hands requests on to another process, where there is one. */
  'helper',
  /** The projects' own routes, below `/api`. */
  'projectApi',
  'posters',
  'inspirations',
  'films',
  'lessons',
  'catalog',
  'tabBridge',
  /** What agents and chat apps use. */
  'tools',
  /** Answers every path that is left, so it comes last. */
  'pages',
] as const;

export type SlotName = (typeof slotNames)[number];

export interface ServerEnv {
  Bindings: HttpBindings & { asker: Asker };
}

export type InstallRoutes = (routes: Hono<ServerEnv>) => void;
