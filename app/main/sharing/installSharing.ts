/*
 * Registers the handlers for review pages, their comments, public pages and the opening of shares
 * on the host. The feed service hands its `projectChanged` to the review handlers, so a page
 * shared or removed there is made known to the feed.
 */
import type { Host } from '../host.ts';
import { buildFeedHandlers } from './feedHandlers.ts';
import { feedsOf } from './feedService.ts';
import { buildReviewHandlers } from './reviewHandlers.ts';
import { buildShareOpenHandlers } from './shareOpening.ts';
import { buildShareHandlers } from './shareHandlers.ts';
import { sharingOf } from './sharingService.ts';

/** Films that go to others: review pages, and what is said there. */
export function installSharing(host: Host): void {
  const sharing = sharingOf(host);
  const { projectChanged } = feedsOf(host);
  host.handlers.add(buildReviewHandlers(host, sharing, projectChanged));
  host.handlers.add(buildFeedHandlers(host));
  host.handlers.add(buildShareHandlers(host, sharing));
  host.handlers.add(buildShareOpenHandlers(host));
}
