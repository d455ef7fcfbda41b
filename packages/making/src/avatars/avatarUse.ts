import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { z } from 'zod';

const use = z.object({ count: z.number(), lastUsedAt: z.number() });
const ownUse = z.object({ avatars: z.record(z.string(), use).default({}), videos: z.array(z.string()).default([]) });

export type AvatarUse = z.infer<typeof use>;

/** Which presenters each account has had speak, and how often: the usual ones are offered first. */
export function createAvatarUse(file: string) {
  const read = async (owner: string) => {
    const all = await readKept(file, {});
    return { all, own: ownUse.safeParse(all[owner]).data ?? { avatars: {}, videos: [] } };
  };
  return {
    of: async (owner: string | undefined): Promise<Record<string, AvatarUse>> =>
      owner === undefined ? {} : (await read(owner)).own.avatars,

    /** A video counts once, however often it is told. */
    async note(owner: string, avatar: string, video: string, at: Epoch = Date.now()): Promise<void> {
      await withFileLock(file, async () => {
        const { all, own } = await read(owner);
        if (own.videos.includes(video)) return;
        const before = own.avatars[avatar];
        const now = { count: (before?.count ?? 0) + 1, lastUsedAt: Math.max(before?.lastUsedAt ?? 0, at) };
        const avatars = { ...own.avatars, [avatar]: now };
        await writeKept(file, { ...all, [owner]: { avatars, videos: [...own.videos, video] } });
      }).catch((failure: unknown) => noteError(failure, 'avatarUse'));
    },
  };
}

/** Those that were used most come first; all else stays in its order. */
export function usedFirst<Avatar extends { id: string }>(avatars: readonly Avatar[], uses: Record<string, AvatarUse>) {
  const of = ({ id }: Avatar) => uses[id] ?? { count: 0, lastUsedAt: 0 };
  return avatars.toSorted((one, other) => of(other).count - of(one).count || of(other).lastUsedAt - of(one).lastUsedAt);
}
