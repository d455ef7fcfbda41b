/*
 * Sets up a sync engine with a temporary data folder and a host that answers from the development
 * service, and reads back what that service holds. Computers opened on the same service use the
 * same access but share no files or bindings, unless a test passes the same folder.
 */
import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { cp, mkdir, mkdtemp, realpath, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import type { openHouse } from '../../../../dev/service/house.ts';
import { quietHost } from './quietHost.testkit.ts';
import { createSyncEngine } from './syncEngine.ts';
import type { SyncHost } from './syncHost.ts';

type House = Awaited<ReturnType<typeof openHouse>>;

/** A computer with a data folder and projects of its own. */
export async function openComputer(house: House, { folder, ...host }: Partial<SyncHost> & { folder?: Folder } = {}) {
  // The temporary folder can lie behind a symbolic link. Resolving it first keeps the paths the
  // tests use equal to those that a resolved path would give.
  const data = folder ?? (await realpath(await mkdtemp(join(tmpdir(), 'vantora-sync-'))));
  const told: SyncStatus[] = [];
  const listed: Folder[] = [];
  const access = house.access();
  // Only the first workspace is marked as bound, whatever the number of them.
  const spaces = house.accounts.people[0]!.spaces.map((space, at) => ({
    ...space,
    can_create_review: true,
    bound: at === 0,
  }));
  // Later entries win: the quiet defaults, then the answers of this computer, then whatever the
  // test has passed in.
  const engine = createSyncEngine({
    ...quietHost(join(data, 'projects')),
    access: async () => access,
    who: () => access.owner,
    userId: () => access.owner,
    folder: join(data, 'composition-sync'),
    workspaces: async () => spaces,
    recents: { touch: async ({ path }) => void listed.push(path) },
    async copyHere(project) {
      await cp(project, `${project} copy`, { recursive: true });
      return `${project} copy`;
    },
    tell: ({ status }) => void told.push(status),
    ...host,
  });
  return {
    data,
    engine,
    told,
    listed,
    // Adds or overwrites the given files and leaves the others in place, so a test can change one
    // page by naming only that page. Removing a file takes a separate step.
    async write(project: string, files: Record<string, string | Uint8Array>): Promise<Folder> {
      const at = join(data, 'projects', project);
      for (const [path, content] of Object.entries(files)) {
        await mkdir(dirname(join(at, path)), { recursive: true });
        await writeFile(join(at, path), content);
      }
      return at;
    },
  };
}

/** What the service holds, and what has been brought there. */
export async function lookInCloud({ address }: Pick<House, 'address'>) {
  const answer = await fetch(`${address}/dev/cloud`);
  return (await answer.json()) as {
    compositions: {
      id: string;
      title: string;
      latest_snapshot_id: string | null;
      snapshots: {
        id: string;
        publication_outcome: string;
        conflict_state: string | null;
        manifest: { files: { path: string }[] };
      }[];
    }[];
    stored: { sha256: string; part?: number }[];
  };
}
