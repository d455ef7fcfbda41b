import { pathInside } from '@vantora/exports/exportFolder.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { realpath } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';

interface Session {
  project: Folder;
  folder: Folder;
  only?: string[];
  originals?: { path: string }[];
}

const sameFiles = (a: readonly string[] | undefined, b: readonly string[] | undefined) =>
  JSON.stringify(a ?? null) === JSON.stringify(b ?? null);

/**
 * Which project works on which recordings. Only what the person has chosen here may be read for a project: its own record of
 * cameras may have come from somebody else, and name any folder.
 */
export function createSessionLedger(file: string) {
  const read = async () => ((await readKept<{ sessions?: Session[] }>(file, {})).sessions ?? []) as Session[];
  const trueOf = (path: Folder) => unlessMissing(realpath(path), path);
  const find = async (project: Folder, folder: Folder) => {
    const [of, at] = [pathKey(await trueOf(project)), pathKey(await trueOf(folder))];
    return (await read()).find((one) => pathKey(one.project) === of && pathKey(one.folder) === at);
  };

  /** Nothing is lost with the ledger but the way back to the recordings: work goes on without. */
  const change = (what: string, edit: (sessions: Session[]) => Session[] | undefined) =>
    withFileLock(file, async () => {
      const sessions = edit(await read());
      if (sessions) await writeKept(file, { schema: 1, sessions });
    }).catch((failure: unknown) => noteError(failure, `[podcast] ${what}`));

  async function record(project: Folder, folder: Folder, what: string, add: (known?: Session) => Partial<Session>) {
    const entry = { project: await trueOf(project), folder: await trueOf(folder) };
    await change(what, (sessions) => {
      const at = sessions.findIndex(
        (one) => pathKey(one.project) === pathKey(entry.project) && pathKey(one.folder) === pathKey(entry.folder),
      );
      const known = sessions[at];
      const next = { ...entry, ...add(known) };
      if (known && JSON.stringify(known) === JSON.stringify(next)) return undefined;
      return at < 0 ? [...sessions, next] : sessions.with(at, next);
    });
  }

  return {
    find,

    recordSession: (project: Folder, folder: Folder, only?: string[]) =>
      record(project, folder, 'a session was not recorded', (known) => ({
        ...(known?.originals && sameFiles(known.only, only) && { originals: known.originals }),
        ...(only && { only }),
      })),

    recordOriginals: (project: Folder, folder: Folder, paths: readonly string[]) =>
      record(project, folder, 'the originals were not recorded', (known) => ({
        originals: paths.map((path) => ({ path })),
        ...(known?.only && { only: known.only }),
      })),

    /** A project lies elsewhere now; recordings inside of it have moved along. */
    async follow(left: Folder, at: Folder): Promise<void> {
      // Nothing is there any more, but the folder around it tells where links have led.
      const from = join(await trueOf(dirname(left)), basename(left));
      const to = await trueOf(at);
      const moved = (path: string) => {
        const inner = pathInside(from, path);
        return inner === undefined ? path : join(to, inner);
      };
      await change('the sessions did not follow the project', (sessions) => {
        const own = sessions.filter(({ project }) => pathKey(project) === pathKey(from));
        if (!own.length) return undefined;
        const others = sessions.filter(({ project }) => ![from, to].some((path) => pathKey(path) === pathKey(project)));
        const there = own.map((one) => ({
          ...{ ...one, project: to, folder: moved(one.folder) },
          ...(one.originals && { originals: one.originals.map(({ path }) => ({ path: moved(path) })) }),
        }));
        return [...others, ...there];
      });
    },
  };
}
