import type { Host } from '../host.ts';
import { buildReviewHandlers } from './reviewHandlers.ts';
import { sharingOf } from './sharingService.ts';

/** Films that go to others: review pages, and what is said there. */
export function installSharing(host: Host): void {
  const sharing = sharingOf(host);
  host.handlers.add(buildReviewHandlers(host, sharing));
}
