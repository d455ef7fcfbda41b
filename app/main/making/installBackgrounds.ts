import type { Host } from '../host.ts';
import { buildRemovalHandlers } from './removalHandlers.ts';
import { buildReplaceHandlers } from './replaceHandlers.ts';

/** Clips lose their background, or get another one. */
export function installBackgrounds(host: Host): void {
  host.handlers.add(buildRemovalHandlers(host));
  host.handlers.add(buildReplaceHandlers(host));
}
