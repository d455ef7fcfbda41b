import { paidBy } from '@vantora/account/paying/payer.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { folderIdentity } from '@vantora/system/files/findMovedFolder.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { z } from 'zod';
import { cloudSettings } from './renderArguments.ts';
import { RenderFailed } from './renderFailed.ts';
import type { RenderOrder } from './renderOrder.ts';

/** The service keeps a render for so long. */
const keptMs = 24 * 60 * 60_000;

const kept = z.object({
  /** Names the render at the service: it is made and charged once for it. */
  key: z.string().min(1),
  at: z.number(),
  project: z.string(),
  /** The project's mark, which it keeps when it is moved. */
  mark: z.string().optional(),
  /** The state of the project that is rendered. */
  film: z.string(),
  order: z.looseObject({ options: z.looseObject({ format: z.string() }) }),
  /** What was sent to the service, and who pays. Empty: nothing has left yet. */
  sends: z.array(z.object({ key: z.string(), by: paidBy, at: z.number() })),
  /** The project, as the service has it. */
  assetId: z.string().optional(),
  renderId: z.string().optional(),
  /** Its film lies there, and is listed among the exports. */
  savedAs: z.string().optional(),
});

export interface KeptCloud extends Omit<z.infer<typeof kept>, 'order'> {
  order: RenderOrder;
}

const unreadable =
  'What the last cloud renders have come to can’t be read, and they may be charged already. Export on this computer.';

/**
 * Cloud renders of which the film is not here yet. They may be rendering and charged while the app is closed, or though an
 * answer was lost: each is collected under its key, and never paid for again.
 */
export function createKeptClouds(file: string) {
  /** At work in this launch. */
  const live = new Set<string>();

  async function read(): Promise<KeptCloud[]> {
    try {
      const all = z.array(kept).parse(await readJsonOr(file, [])) as unknown as KeptCloud[];
      return all.filter(({ at }) => Math.abs(Date.now() - at) < keptMs);
    } catch (cause) {
      throw new Refusal(unreadable, { cause });
    }
  }
  const change = (how: (all: KeptCloud[]) => KeptCloud[]) =>
    withFileLock(file, async () => writeJson(file, how(await read()), { mode: 0o600 }));
  const update = (key: string, news: Partial<KeptCloud>) =>
    change((all) => all.map((one) => (one.key === key ? { ...one, ...news } : one)));

  return {
    all: read,
    update,
    forget: (key: string) => change((all) => all.filter((one) => one.key !== key)),
    moved: (from: Folder, to: Folder) =>
      change((all) => all.map((one) => (pathKey(one.project) === pathKey(from) ? { ...one, project: to } : one))),
    find: async (key: string) => (await read()).find((one) => one.key === key),
    isLive: (key: string) => live.has(key),
    hold: (key: string) => void live.add(key),

    /** The render that an export stands for: one that was broken off and is asked for again as it was, or a new one. */
    async begin(
      order: RenderOrder,
      film: string,
      newKey: string,
      { replacesPending = false } = {},
    ): Promise<KeptCloud> {
      const project = order.options.project.dir;
      const mine = (await read()).filter(
        (one) =>
          pathKey(one.project) === pathKey(project) && one.film === film && (one.sends.length > 0 || live.has(one.key)),
      );
      const wish = JSON.stringify(cloudSettings(order.options));
      const isSame = (one: KeptCloud) => JSON.stringify(cloudSettings(one.order.options)) === wish;
      const found = mine.find(isSame);
      if (found && found.key !== newKey && live.has(found.key))
        throw new Refusal('The cloud is already rendering this film at these settings.');
      const other = mine.find((one) => !live.has(one.key));
      if (!found && other && !replacesPending)
        throw new RenderFailed(
          `Your last cloud render of this project may already be rendering and charged. Render it again at ${wordsOf(other.order)}: it isn’t charged twice, and then every other export is free to go. Or render a new one, which is charged separately.`,
          { kind: 'cloud_pending', cloudPending: true },
        );
      const begun = found ?? {
        ...{ key: newKey, at: Date.now(), project, film, order, sends: [] },
        mark: await folderIdentity(project).catch(() => undefined),
      };
      live.add(begun.key);
      // Written down before anything is sent.
      if (!found) await change((all) => [...all, begun]);
      return begun;
    },
    /** Whoever has begun it lets go of it; it stays kept. */
    release: (key: string) => void live.delete(key),
  };
}

export type KeptClouds = ReturnType<typeof createKeptClouds>;

function wordsOf({ options }: RenderOrder): string {
  const { format, fps, quality, resolution } = cloudSettings(options);
  return `${resolution}, ${format.toUpperCase()}, ${quality} quality, ${Number(fps.toFixed(2))} frames a second`;
}
