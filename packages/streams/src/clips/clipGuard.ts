import { isRecorded } from '@vantora/studio-server/files/projectFiles.ts';
import { walkProject } from '@vantora/studio-server/files/walkProject.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';

/** Words beside a recording are the app's own record of it. */
const isWords = (path: string) => path.endsWith('.transcript.json');

/**
 * All that the clip is made of. Its export, its picture and the app's records change nothing in it, and neither do the ids
 * that the app writes into pages.
 */
async function signatureOf(project: Folder): Promise<string | null> {
  const files = await walkProject(project).catch(() => new Map<string, string>());
  const lines = [...files].filter(([path]) => isRecorded(path) && !isWords(path)).map((line) => line.join('\n'));
  return lines.length > 0 ? lines.toSorted().join('\n\n') : null;
}

interface GuardParts {
  /** Whether somebody else's film was opened since then: it could have brought what is no clip of this stream. */
  strangerSince: (at: Epoch) => Promise<boolean>;
  now?: () => Epoch;
}

/** Knows the clips that the app has made, as long as nobody else has changed them. */
export function createClipGuard({ strangerSince, now = Date.now }: GuardParts) {
  /** Null for good once a clip was found changed. */
  const made = new Map<Folder, string | null>();
  const madeAt = new Map<Folder, Epoch>();
  const writing = new Map<Folder, Promise<unknown>>();

  async function isUnchanged(project: Folder): Promise<boolean> {
    const known = made.get(project) ?? null;
    if (known !== null && known !== (await signatureOf(project))) made.set(project, null);
    return known !== null && made.get(project) === known;
  }

  return {
    async markMade(project: Folder): Promise<void> {
      made.set(project, await signatureOf(project));
      madeAt.set(project, now());
    },
    /** For the app's own changes, one after another. */
    async ownWrite<Result>(project: Folder, work: () => Promise<Result>): Promise<Result> {
      const before = writing.get(project) ?? Promise.resolve();
      const mine = before.then(async () => {
        if (!made.has(project)) return work();
        if (!(await isUnchanged(project))) throw new Refusal('The stream clip changed after it was made.');
        try {
          return await work();
        } finally {
          made.set(project, await signatureOf(project));
        }
      });
      writing.set(
        project,
        mine.catch(() => undefined),
      );
      return mine;
    },
    /** Why the app does not answer for what is in a clip. */
    async refusal(project: Folder): Promise<'clip_changed' | 'film_loaded' | null> {
      await writing.get(project);
      if (!(await isUnchanged(project))) return 'clip_changed';
      return (await strangerSince(madeAt.get(project)!)) ? 'film_loaded' : null;
    },
  };
}
