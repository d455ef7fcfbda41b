/*
 * Lets pages follow a project's folder and sends them its changes. Pages on the same project share
 * one watch, which opens with the first follower and stops when the last one leaves. A change is
 * first noted, then compared for touched elements and outdated films, and only then sent. When the
 * folder goes away it is searched for, and pages hear that it is gone only if the search fails.
 */
import type { ProjectChange, watcherBridge } from '@vantora/studio-contracts/bridge/areas/watcher.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readPage } from '@vantora/studio-server/reading/readPage.ts';
import { staleFilms } from '@vantora/studio-server/preview/staleFilms.ts';
import type { FileChange } from '@vantora/system/files/watch/watchMessages.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { ProjectWatches } from '@vantora/projects/projectWatches.ts';
import type { Emit } from '../host.ts';
import type { ProjectService } from './projectService.ts';

/**
 * What the handlers need from the rest of the app, passed in so that they hold no state but their
 * followers and watches.
 */
export interface WatchParts {
  projects: Pick<ProjectService, 'open'>;
  watches: Pick<ProjectWatches, 'watch'>;
  emit: Emit;
  /** Hears of every change, also of the app's own. */
  noteChanged: (project: Folder, files: string[]) => void;
  /** The app's own writes among the changes, by their tokens. */
  ownWrites: (project: Folder, files: string[]) => string[];
  /** Looks for a folder that went away; a project that is found goes on under its new path. */
  followFolder: (project: Folder, identity: string) => Promise<boolean>;
  /** A page no longer shows the project. */
  onLeft: (project: Folder) => Promise<void>;
  onTrouble: (failure: Refusal) => unknown;
}

/**
 * Made anew for each start and compared as an object, so leaving with an old one cannot remove a
 * newer one of the same page.
 */
interface Follower {
  project: Folder;
}

/** A page follows one project at a time; pages that follow the same one hear of each change once. */
export function buildWatchHandlers({
  projects,
  watches,
  emit,
  noteChanged,
  ownWrites,
  followFolder,
  onLeft,
  onTrouble,
}: WatchParts): Handlers<typeof watcherBridge> {
  const byPage = new Map<string, Follower>();
  // `begun` resolves to the function that stops the watch. Keeping the promise lets a second page
  // wait for a watch that is still starting.
  const feeds = new Map<Folder, { followers: Set<Follower>; begun: Promise<() => void> }>();

  const pageOf = ({ sender }: CallEvent) => (sender.kind === 'window' ? sender.windowId : sender.sessionId);

  // Can be called twice for the same follower, as when a page stops and its signal aborts later:
  // the second `delete` finds nothing, so the watch is not stopped again.
  function leave(follower: Follower | undefined) {
    const feed = follower && feeds.get(follower.project);
    if (!feed?.followers.delete(follower!) || feed.followers.size) return;
    // Removed before the watch has stopped, so a page that starts meanwhile gets a new watch and
    // not the one that is ending.
    feeds.delete(follower!.project);
    feed.begun
      .then((stop) => {
        stop();
        return onLeft(follower!.project);
      })
      .catch((failure: unknown) => noteError(failure, 'projectLeft'));
  }

  function feed(projectPath: Folder) {
    return watches.watch(projectPath, {
      async changed({ changes, firstEventAt }) {
        const files = changes.map(({ path }) => path);
        noteChanged(projectPath, files);
        const writes = ownWrites(projectPath, files);
        // Changes that include the app's own writes are not compared and go out without elements.
        // A comparison that fails adds none, but the change is still sent.
        const comparing = writes.length ? [] : changes.map((change) => changedElements(change).catch(() => []));
        const [elements, films] = await Promise.all([
          Promise.all(comparing).then((lists) => lists.flat()),
          staleFilms(projectPath, files).catch(() => null),
        ]);
        // `sentAt` is taken after the comparisons, so the span from `seenAt` includes their time.
        const timing = { seenAt: firstEventAt, sentAt: Date.now() };
        emit('watcher:changed', { projectPath, files, elements, films, ...(writes.length && { writes }), timing });
      },
      async gone(identity) {
        // A project that was found goes on under its new path, so its pages must not be told that
        // it is gone.
        if (await followFolder(projectPath, identity)) return;
        const words = "This project's folder was moved, renamed or deleted.";
        emit('watcher:changed', { projectPath, files: [], gone: true, words });
        emit('projects:changed', { path: projectPath });
      },
      back() {
        // An empty list of files without `gone` tells the pages that the folder is there again.
        emit('watcher:changed', { projectPath, files: [] });
        emit('projects:changed', { path: projectPath });
      },
      trouble: (failure) => void onTrouble(failure),
      moving: () => emit('watcher:stopped', { projectPath, why: 'moving' }),
      kept: () => emit('watcher:stopped', { projectPath, why: 'kept' }),
      left: () => emit('watcher:stopped', { projectPath }),
    });
  }

  return {
    async 'watcher:start'(event, path) {
      const page = pageOf(event);
      // The path is checked before the page leaves its current project, so a refused path leaves
      // that one followed. Starting without a path only leaves.
      const follower = path ? { project: await projects.open.check(path) } : undefined;
      leave(byPage.get(page));
      byPage.delete(page);
      // The page may have closed during the check. Adding it now would keep a watch open that
      // nobody ends.
      if (!follower || event.signal.aborted) return;

      const { project } = follower;
      // Nothing is awaited between looking up the watch and storing it, so two pages that start
      // together share one.
      const known = feeds.get(project) ?? { followers: new Set(), begun: feed(project) };
      feeds.set(project, known);
      known.followers.add(follower);
      byPage.set(page, follower);
      event.signal.addEventListener('abort', () => leave(follower), { once: true });
      // A watch that fails to begin is given up, so the next start tries afresh, and the page that
      // asked receives the failure.
      await known.begun.catch((failure: unknown) => {
        leave(follower);
        throw failure;
      });
    },
    'watcher:stop'(event) {
      leave(byPage.get(pageOf(event)));
      byPage.delete(pageOf(event));
    },
  };
}

/** The word of a change waits for the comparison, so long pages go without. */
const longestCompared = 200_000;

async function changedElements({
  path: file,
  movedFrom,
  text,
}: FileChange): Promise<NonNullable<ProjectChange['elements']>> {
  // A text of exactly 200,000 characters is still compared; if either side is one longer, the
  // change goes out without elements.
  if (!text || movedFrom || Math.max(text.before.length, text.after.length) > longestCompared) return [];
  const names = (await readPage('changes', text.before, text.after)).map(({ name }) => name);
  // Each element is listed once, by its `id` or else its `vna`; of two with the same key the later
  // one stays. Those with neither gather under undefined and are dropped.
  const byKey = new Map(names.map((name) => [name.id ?? name.vna, { ...name, file }]));
  byKey.delete(undefined);
  return [...byKey.values()];
}
