import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { SyncApiError, type SyncRefusal } from '../api/syncApiError.ts';
import type { EngineCore } from './engineCore.ts';

/** Somebody waits for the new name to show. */
const limitMs = 15_000;
/** Nobody here can name it any more, and it may keep the name that it has. */
const outOfReach: SyncRefusal[] = [
  ...([
    'signed-out',
    'not-enabled',
    'byok',
    'no-write-role',
    'composition-not-found',
    'not-found',
    'forbidden',
  ] as const),
];

/** Gives a project's copy in the cloud its new title. False: there is none, or it is out of reach. */
export async function renameInCloud(core: EngineCore, project: Folder, title: string): Promise<boolean> {
  const key = await core.keyOf(project);
  const read = key && (await core.read(key));
  const binding = read?.value;
  if (!binding?.composition || binding.sharedFrom) return false;
  const { composition: before, compositionId: id, ownerSpaceId: space } = binding;
  const { readBackComposition, renameComposition } = core.apiFor(key!, binding).renaming(Date.now() + limitMs);
  try {
    const renamed = await renameComposition(space, id, title).catch(async (failure: unknown) => {
      // The answer may be lost, and the name be there.
      const now = await readBackComposition(space, id).catch(() => undefined);
      if (now?.at === 'fresh' && now.composition.title === title && before.title !== title) return now;
      throw failure;
    });
    await core.writeIf({ ...binding, composition: renamed.composition, etag: renamed.etag }, read!.at);
    return true;
  } catch (failure) {
    if (!(failure instanceof SyncApiError)) throw failure;
    const { details, kind } = failure;
    if (outOfReach.includes(kind)) return false;
    const free = details.taken?.suggested;
    if (details.taken) {
      const other = free ? `“${free}” is free.` : 'Choose another name.';
      throw new Refusal(`Another project in the cloud is called “${title}”. ${other}`, { cause: failure });
    }
    const why = kind === 'offline' ? 'Zentrik can’t be reached' : 'Zentrik didn’t take the new name';
    throw new Refusal(`This project syncs, and ${why}. Its name stays the same for now; try again later.`, {
      cause: failure,
    });
  }
}
