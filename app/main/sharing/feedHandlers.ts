/*
 * Answers the page's calls about reviewer comments by passing them to the feed service. Each call
 * first runs its path through `open.check`, and the feed service gets the project which that
 * returns, not the raw path.
 */
import { readFrame } from '@vantora/sharing/feed/frames.ts';
import type { reviewFeedBridge } from '@vantora/studio-contracts/bridge/areas/reviewFeed.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { feedsOf } from './feedService.ts';

export function buildFeedHandlers(host: Host): Handlers<typeof reviewFeedBridge> {
  const { open } = projectsOf(host);
  const feeds = feedsOf(host);
  return {
    // The feed is read first and `completeJobs` is started without waiting, so a slow service does
    // not hold up the answer. What it settles is not in the feed returned here.
    async 'reviewFeed:read'(_event, path) {
      const project = await open.check(path);
      const feed = await feeds.read(project);
      // What an agent has done while the service did not answer.
      void feeds.completeJobs(project);
      return feed;
    },
    'reviewFeed:refresh': async (_event, path) => feeds.refresh(await open.check(path)),
    async 'reviewFeed:frame'(_event, path, frame) {
      const bytes = await readFrame(await open.check(path), String(frame));
      // Without bytes the empty result of `readFrame` goes back as it is, instead of a data
      // address with no picture.
      return bytes && `data:image/jpeg;base64,${bytes.toString('base64')}`;
    },
    'reviewFeed:decide': async (_event, path, commentId, action, expectedRevision) =>
      feeds.threads.decide(await open.check(path), commentId, action, expectedRevision),
    'reviewFeed:reply': async (_event, path, commentId, text, operationId) =>
      feeds.threads.reply(await open.check(path), commentId, text, operationId),
  };
}
