import type { ReviewComment, ReviewFeed } from '@vantora/studio-contracts/sharing/reviewFeed.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { track } from '@vantora/system/reports/track.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import type { ReviewClient } from '../client/reviewClient.ts';
import { type FeedPoller, type FeedState, createFeedPoller } from './feedPoller.ts';
import { commentOf } from './feedbackItem.ts';
import { createFrameFetcher } from './frames.ts';

const noFeed: Omit<ReviewFeed, 'project'> = {
  ...{ state: 'none', comments: [], latestVersionId: null, reviewUrl: null, syncedAt: null },
  ...{ canComment: false, boardChangedSince: false, changedSince: [] },
};

/** Between two readings, in milliseconds: while the person looks on, and while other windows lie over the app's. */
const pauses = { shown: 8000, hidden: 60_000 };

interface FeedParts {
  client: Pick<ReviewClient, 'feedback' | 'project'>;
  /** The review project that a folder belongs to, by its own link or by that of whoever shared it. */
  projectFor: (project: Folder) => Promise<string | null>;
  fingerprintOf: (project: Folder) => Promise<string>;
  service: () => string | undefined;
  /** A page shows the project. */
  isWatched: (project: Folder) => boolean;
  /** The person can see the app. */
  isShown: () => boolean;
  onChange: (feed: ReviewFeed) => void;
}

interface Feed {
  projectId: string;
  poller: FeedPoller;
  shown: ReviewFeed;
  changed: () => void;
}

/** What reviewers say of the projects that are on the screen. */
export function createReviewFeeds(parts: FeedParts) {
  const feeds = new Map<string, Feed>();
  /** Projects that pages follow. */
  const followed = new Map<string, Folder>();

  function start(project: Folder, projectId: string): Feed {
    const key = pathKey(project);
    const isLive = () => feeds.get(key) === feed;
    const frames = createFrameFetcher({
      project,
      service: parts.service,
      onFetched: () => render(feed.poller.state()),
      onStale: () => void feed.poller.rescan(),
    });
    let turn = 0;
    const noteShown = createShownReport();

    async function draw(state: FeedState): Promise<void> {
      const mine = ++turn;
      const alive = state.items.filter(({ deleted_at }) => deleted_at === null || deleted_at === undefined);
      const [comments, changedSince] = await Promise.all([
        Promise.all(alive.map(async (item) => commentOf(item, await frames.pathOf(item)))),
        changedVersions(project, state),
      ]);
      if (!isLive() || mine !== turn) return;
      if (state.state === 'ready') {
        const ids = new Set(alive.map(({ id }) => id));
        void frames.keepOnly(ids).catch((failure: unknown) => noteError(failure, 'reviewFrames'));
        noteShown(comments);
      }
      const { canComment, latestVersionId, reviewUrl, syncedAt } = state;
      const { state: at } = state;
      feed.shown = {
        ...{ project, state: at, comments: comments.toSorted(byAge), latestVersionId, reviewUrl, syncedAt, canComment },
        boardChangedSince: comments.some(
          ({ boardTarget, origin }) => boardTarget && origin && changedSince.includes(origin.versionId),
        ),
        changedSince,
      };
      parts.onChange(feed.shown);
    }
    const render = (state: FeedState) => void draw(state).catch((failure: unknown) => noteError(failure, 'reviewFeed'));

    const poller = createFeedPoller({
      client: parts.client,
      projectId,
      onChange: render,
      pauseMs: () => (parts.isWatched(project) ? pauses[parts.isShown() ? 'shown' : 'hidden'] : null),
    });
    const feed: Feed = {
      ...{ projectId, poller, shown: { ...noFeed, project, state: 'loading' } },
      changed: () => render(poller.state()),
    };
    feeds.set(key, feed);
    void poller.refresh();
    return feed;
  }

  function stop(project: Folder) {
    feeds.get(pathKey(project))?.poller.stop();
    feeds.delete(pathKey(project));
  }

  /** Versions that were made of another state than the project is in now. */
  async function changedVersions(project: Folder, { items }: FeedState): Promise<string[]> {
    const made = new Map(
      items.flatMap(({ origin_version: seen }) =>
        seen?.source_fingerprint ? [[seen.version_id, seen.source_fingerprint] as const] : [],
      ),
    );
    if (!made.size) return [];
    const now = await parts.fingerprintOf(project);
    return [...made].filter(([, fingerprint]) => fingerprint !== now).map(([id]) => id);
  }

  async function feedOf(project: Folder): Promise<Feed | undefined> {
    const projectId = await parts.projectFor(project);
    const known = feeds.get(pathKey(project));
    if (known && known.projectId === projectId && !known.poller.isOver()) return known;
    stop(project);
    return projectId === null ? undefined : start(project, projectId);
  }

  /** The project has been shared, or is so no longer. */
  async function projectChanged(project: Folder): Promise<void> {
    if (!parts.isWatched(project)) return;
    const feed = await feedOf(project);
    if (!feed) parts.onChange({ ...noFeed, project });
  }

  function stopAll() {
    for (const { poller } of feeds.values()) poller.stop();
    feeds.clear();
  }

  return {
    /** From then on its changes are told. */
    async read(project: Folder): Promise<ReviewFeed> {
      followed.set(pathKey(project), project);
      return (await feedOf(project))?.shown ?? { ...noFeed, project };
    },
    async refresh(project: Folder): Promise<void> {
      await (await feedOf(project))?.poller.refresh();
    },
    projectChanged,
    /** The film has changed: what reviewers saw may look otherwise now. */
    written: (project: Folder) => feeds.get(pathKey(project))?.changed(),
    known: (project: Folder): ReviewFeed | undefined => feeds.get(pathKey(project))?.shown,
    stopAll,
    /** Another account may see other comments, and nobody signed in sees none. */
    async accountChanged(): Promise<void> {
      stopAll();
      for (const [key, project] of followed) if (!parts.isWatched(project)) followed.delete(key);
      await Promise.all([...followed.values()].map(projectChanged));
    },
  };
}

/** Tells the reports on usage how many comments people get to see, each of them once. */
function createShownReport() {
  const told = new Set<string>();
  return (comments: readonly ReviewComment[]) => {
    const fresh = comments.filter(({ id }) => !told.has(id));
    if (!fresh.length) return;
    for (const { id } of fresh) told.add(id);
    const withFrame = fresh.filter(({ hasFrame }) => hasFrame).length;
    track('desktop_review_comments_shown', { count: fresh.length, with_frame_count: withFrame });
  };
}

const byAge = (one: ReviewComment, other: ReviewComment) => one.createdAt.localeCompare(other.createdAt);
