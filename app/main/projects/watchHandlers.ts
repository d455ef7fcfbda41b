import type { watcherBridge } from '@vantora/studio-contracts/bridge/areas/watcher.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { Emit } from '../start/host.ts';
import type { ProjectService } from './projectService.ts';
import type { ProjectWatches } from './projectWatches.ts';

export interface WatchParts {
  projects: Pick<ProjectService, 'open'>;
  watches: Pick<ProjectWatches, 'watch'>;
  emit: Emit;
  /** The app's own writes among the changes, by their tokens. */
  ownWrites: (project: Folder, files: string[]) => string[];
  /** Looks for a folder that went away; a project that is found goes on under its new path. */
  followFolder: (project: Folder, identity: string) => Promise<boolean>;
  /** A page no longer shows the project. */
  onLeft: (project: Folder) => void;
}

/** A page follows one project at a time. */
export function buildWatchHandlers({
  projects,
  watches,
  emit,
  ownWrites,
  followFolder,
  onLeft,
}: WatchParts): Handlers<typeof watcherBridge> {
  const followed = new Map<string, () => void>();

  const pageOf = ({ sender }: CallEvent) => (sender.kind === 'window' ? sender.windowId : sender.sessionId);
  function stop(event: CallEvent) {
    followed.get(pageOf(event))?.();
    followed.delete(pageOf(event));
  }

  function watch(projectPath: Folder) {
    return watches.watch(projectPath, {
      changed({ changes, firstEventAt }) {
        const files = changes.map(({ path }) => path);
        const writes = ownWrites(projectPath, files);
        const timing = { seenAt: firstEventAt, sentAt: Date.now() };
        emit('watcher:changed', { projectPath, files, ...(writes.length && { writes }), timing });
      },
      async gone(identity) {
        if (await followFolder(projectPath, identity)) return;
        const words = "This project's folder was moved, renamed or deleted.";
        emit('watcher:changed', { projectPath, files: [], gone: true, words });
        emit('projects:changed', { path: projectPath });
      },
      back() {
        emit('watcher:changed', { projectPath, files: [] });
        emit('projects:changed', { path: projectPath });
      },
      moving: () => emit('watcher:stopped', { projectPath, why: 'moving' }),
      kept: () => emit('watcher:stopped', { projectPath, why: 'kept' }),
      left: () => emit('watcher:stopped', { projectPath }),
    });
  }

  return {
    async 'watcher:start'(event, path) {
      stop(event);
      if (!path) return;
      const page = pageOf(event);
      const project = await projects.open.check(path);
      const unwatch = await watch(project);
      const end = () => {
        unwatch();
        onLeft(project);
      };
      followed.get(page)?.(); // a second call was faster
      followed.set(page, end);
      event.signal.addEventListener('abort', () => followed.get(page) === end && stop(event), { once: true });
      if (event.signal.aborted) stop(event);
    },
    'watcher:stop': stop,
  };
}
