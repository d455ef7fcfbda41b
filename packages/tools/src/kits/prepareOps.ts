/*
 * Works out which kit each operation is for and refuses a list that can't work, before the person
 * is asked or anything is written. `opTargets` runs first and needs only the list. `prepareOps`
 * then takes its result, place for place, and checks ownership, files and deletions before it
 * reads the kits. What it returns serves twice: the grouped changes and deletions become the
 * question, and the kits as read are where the work starts.
 */
import type { BrandKit, ListedKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { stat } from 'node:fs/promises';
import type { KitClient } from '@vantora/brands/client/kitClient.ts';
import { kitView } from '@vantora/brands/kitView.ts';
import { closedBy, countItems } from './agentKits.ts';
import { isChange, type KitChange, type KitOp } from './kitOp.ts';
import type { ChangedKit, DeletedKit } from './kitQuestion.ts';

const nothing = 'Nothing was changed.';

/** The kit that an operation changes: one that is there, or the one that the create at this place makes. */
export type Target = { kitId: string } | { made: number };
/**
 * For a kit that is there the key is its plain id, so a map of kits by id can be searched with it
 * directly.
 */
export const keyOf = (target: Target): string => ('kitId' in target ? target.kitId : `made ${target.made}`);

/** For each operation the kit that it is about; nothing for those that make or delete kits. */
export function opTargets(ops: readonly KitOp[]): (Target | undefined)[] {
  // The place of the nearest create so far. For create, add_color, create, add_color without ids,
  // the two colors get `made: 0` and `made: 2`.
  let made: number | undefined;
  return ops.map((op, at) => {
    const fail = (why: string) => new Refusal(`Op ${at + 1} (${op.type}) ${why} ${nothing}`);
    if (op.type === 'delete') return undefined;
    if (op.type !== 'create') {
      // An id that is given wins, even right after a create.
      if (op.kitId) return { kitId: op.kitId };
      if (made === undefined) throw fail('has no kitId, and no create before it makes a kit.');
      return { made };
    }
    // The two sides are equal when both are given or neither is. An empty name counts as not
    // given.
    if (Boolean(op.name) === Boolean(op.site)) throw fail('needs a name or a site, and not both.');
    if (op.site && ops.length > 1) throw fail('makes a kit from a site, so it must be the only op.');
    made = at;
    return undefined;
  });
}

const joined = (names: readonly string[]) => names.join(', ');
const areShared = (kits: readonly ListedKit[], more: string) =>
  `${joined(kits.map(({ name }) => name))} ${kits.length === 1 ? 'is' : 'are'} shared with ${more}`;

export interface Prepared {
  changed: ChangedKit[];
  deleted: DeletedKit[];
  /** As they were when the person was asked. */
  read: Map<string, BrandKit>;
}

/** Refuses what cannot work before the person is asked about it. */
export async function prepareOps(
  ops: readonly KitOp[],
  targets: readonly (Target | undefined)[],
  { client, project }: { client: Pick<KitClient, 'list' | 'read'>; project: Folder },
): Promise<Prepared> {
  // Kits that are only used are in here too, so they are read like the others. The ownership check
  // below looks at changes alone, so using a shared kit isn't refused there.
  const targeted = new Set(targets.flatMap((target) => (target && 'kitId' in target ? target.kitId : [])));
  const toDelete = [...new Set(ops.flatMap((op) => (op.type === 'delete' ? op.kitIds : [])))];
  // A list that touches only kits it makes itself needs no call to the service here.
  const listed = targeted.size || toDelete.length ? (await client.list()).kits : [];
  const changes = ops.map((op, at) => (isChange(op) ? { op, target: targets[at]! } : undefined));

  const owned = new Set(changes.flatMap((change) => (change && 'kitId' in change.target ? change.target.kitId : [])));
  const shared = listed.filter((kit) => !kit.owned && owned.has(kit.brand_kit_id));
  if (shared.length)
    throw new Refusal(`${areShared(shared, 'you')}, so ${shared.length === 1 ? 'it' : 'they'} can't be changed.`);
  // Checked in the order of the list, so the refusal names the first operation whose file won't
  // do.
  for (const [at, op] of ops.entries())
    if ('file' in op && op.file !== undefined) await checkFile(project, op.file, `Op ${at + 1} (${op.type})`);
  // Comes before the reading, so an unknown id is refused with a sentence that names it instead of
  // a failed read.
  checkDeletions(toDelete, listed);

  const read = new Map(
    await Promise.all([...targeted, ...toDelete].map(async (id) => [id, await client.read(id)] as const)),
  );
  for (const change of changes) {
    const kit = change && 'kitId' in change.target ? read.get(change.target.kitId) : undefined;
    // Asked only for what adds, replaces or sets the rules: `add_logo` and `replace_context_file`
    // match, `rename` and `remove_item` don't. A kit that is yet to be made has nothing to look at
    // and is passed over.
    const why = kit && /^(?:add|replace)_|^set_rules$/.test(change!.op.type) ? closedBy(kit) : undefined;
    if (why) throw new Refusal(`${why} Nothing was changed or asked.`);
  }
  const nameOf = (target: Target) => {
    const made = 'made' in target ? ops[target.made] : undefined;
    return 'kitId' in target
      ? (read.get(target.kitId)?.name ?? 'this kit')
      : (made?.type === 'create' && made.name) || '';
  };
  // Gathers the changes by kit, in the order in which the kits first come up. Changes to A, B and
  // A again give two entries, the first with two changes.
  const changed = new Map<string, ChangedKit>();
  for (const change of changes) {
    if (!change) continue;
    const { op, target } = change as { op: KitChange; target: Target };
    const kit = 'kitId' in target ? read.get(target.kitId) : undefined;
    const known = changed.get(keyOf(target));
    if (known) known.changes.push(op);
    else
      changed.set(keyOf(target), {
        ...{ name: nameOf(target), changes: [op] },
        ...(kit && { kitId: kit.brand_kit_id, view: kitView(kit) }),
      });
  }
  const deleted = toDelete.map((kitId) => {
    // It is there because each id in `toDelete` was read above, and one failed read would have
    // ended the whole preparation.
    const kit = read.get(kitId)!;
    return { kitId, name: kit.name ?? 'this kit', items: countItems(kit) };
  });
  return { changed: [...changed.values()], deleted, read };
}

async function checkFile(project: Folder, path: string, op: string) {
  const refuse = (reason: string) => new Refusal(`${op} wasn't made: ${reason} ${nothing}`);
  // A refusal is worded again so that it names the operation. Other errors pass through as they
  // are.
  const file = await insideProject(project, path).catch((failure: unknown) => {
    throw failure instanceof Refusal ? refuse(failure.message) : failure;
  });
  // A path that can't be looked up and one that is a folder end in the same refusal.
  const facts = await stat(file).catch(() => undefined);
  if (!facts?.isFile()) throw refuse(`${path} is not a file of this project.`);
}

function checkDeletions(ids: readonly string[], listed: readonly ListedKit[]) {
  // Unknown and shared kits are gathered first and told in one message, so the agent can mend the
  // list in one go.
  const unknown = ids.filter((id) => !listed.some((kit) => kit.brand_kit_id === id));
  const shared = listed.filter((kit) => !kit.owned && ids.includes(kit.brand_kit_id));
  const why = [
    ...(unknown.length ? [`No kit has the kitId ${joined(unknown)}.`] : []),
    ...(shared.length ? [`${areShared(shared, 'the person')} and can't be deleted.`] : []),
  ];
  if (why.length) throw new Refusal([...why, 'Nothing was deleted or asked.'].join(' '));
}
