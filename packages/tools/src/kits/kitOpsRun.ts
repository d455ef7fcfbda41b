/*
 * Takes a list of kit operations from check to result: it finds each one's kit, prepares the whole
 * list, asks the person once if anything needs a yes, then makes the operations one after another.
 * Preparing hands over the kits as read, and the worker keeps its own copies up to date, so that
 * each operation builds on the one before. One that fails is noted and the rest go on, but if
 * nothing at all came about, the run ends in a `Refusal`. Whether the run has stopped is checked
 * again after each long wait and before each operation.
 */
import { kitView, type KitView } from '@vantora/brands/kitView.ts';
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { track } from '@vantora/system/reports/track.ts';
import type { askRunApproval } from '@vantora/runs/runApproval.ts';
import { declinedAnswer } from '../declinedAnswer.ts';
import { type AgentKitParts, createKitChanges, isStale } from './agentKits.ts';
import type { KitChange, KitOp } from './kitOp.ts';
import { kitQuestion } from './kitQuestion.ts';
import { keyOf, opTargets, type Prepared, prepareOps, type Target } from './prepareOps.ts';

type Question = NonNullable<ReturnType<typeof kitQuestion>>;

export interface KitOpsParts extends AgentKitParts {
  project: Folder;
  approve: (question: Question & { yes: { label: string } }) => ReturnType<typeof askRunApproval>;
  /** Fails once the run has stopped. */
  assertRunning: () => void;
}

const moved = 'The kit has changed since it was read. Read it again, then make this change.';
const sentenceOf = (failure: unknown) => (failure instanceof Error ? failure.message : String(failure));

interface KitOpsAnswer {
  /**
   * Never set here, so a caller can tell this answer from a declined one by `approved` alone.
   */
  approved?: never;
  made: number;
  failed?: string[];
  created?: { kitId: string; jobId?: string }[];
  kits?: KitView[];
  used?: string;
  deleted?: string[];
}

/** What an agent does with the person's kits in one go: checked as a whole, asked about once, then made in its order. */
export async function runKitOps(
  ops: readonly KitOp[],
  parts: KitOpsParts,
): Promise<KitOpsAnswer | ReturnType<typeof declinedAnswer>> {
  const { approve, assertRunning, changed } = parts;
  assertRunning();
  const targets = opTargets(ops);
  const prepared = await prepareOps(ops, targets, parts);
  assertRunning();
  // A list with nothing but creates and uses gives no question and goes straight to work.
  const question = kitQuestion(prepared.changed, prepared.deleted);
  if (question) {
    const said = await approve({ ...question, yes: { label: yesTo(prepared) } });
    const names = [...prepared.read.values()].map(({ name }) => name ?? 'this kit');
    const kept = ops.some(({ type }) => type === 'create') ? 'everything' : names.join(', ');
    if (said !== 'approved') return declinedAnswer(said, kept);
    assertRunning();
  }
  const work = createWork(prepared, parts);
  // One at a time, because a later operation may need the kit that an earlier one made, or the
  // state it left behind.
  for (const [at, op] of ops.entries()) {
    try {
      // A stop at this point isn't thrown on, since what is already made must still be told.
      // Stopped before the third of five operations, the answer says that ops 3 through 5 were not
      // started.
      assertRunning();
    } catch {
      work.failed.push(`The run stopped; ops ${at + 1} through ${ops.length} were not started.`);
      break;
    }
    await work.run(op, at, targets[at]);
  }
  const { created, deleted, failed, made, used } = work.told();
  // `deleted` is looked at too: a delete of two kits where one fails isn't counted as made, yet
  // one kit is gone and that must be told.
  if (!made && !deleted.length) throw new Refusal(failed.join(' '));
  const kits = [...work.changed.values()];
  await Promise.all(kits.map(changed));
  // With no changed kit left to pass on, as after a deletion alone, `changed` is still called
  // once, without a kit.
  if (!kits.length) await changed();
  return {
    made,
    ...(failed.length && { failed }),
    ...(created.length && { created }),
    ...(kits.length && { kits: kits.map(kitView) }),
    ...(used !== undefined && { used }),
    ...(deleted.length && { deleted }),
  };
}

/**
 * Gives "Change", "Delete" or "Change and delete".
 */
const yesTo = ({ changed, deleted }: Prepared) =>
  [...(changed.length ? ['Change'] : []), ...(deleted.length ? [changed.length ? 'and delete' : 'Delete'] : [])].join(
    ' ',
  );

function createWork({ deleted: toDelete, read }: Prepared, parts: KitOpsParts) {
  const { client, project, use } = parts;
  const changeKit = createKitChanges(parts);
  /** By kit, or by the place of the create that has made it. */
  const held = new Map(read);
  // The latest state by kit id, for the answer. A kit that is deleted later in the list is taken
  // out again.
  const changed = new Map<string, BrandKit>();
  /** Somebody else has changed them meanwhile. */
  const elsewhere = new Set<string>();
  const created: { kitId: string; jobId?: string }[] = [];
  const [deleted, failed]: [string[], string[]] = [[], []];
  let used: string | undefined;
  let made = 0;

  async function create(op: Extract<KitOp, { type: 'create' }>, at: number) {
    const scan = op.site ? await client.create(op.site) : undefined;
    // `name` is there whenever `site` isn't, as `opTargets` refuses a create with neither or both.
    const kitId = scan?.brand_kit_id ?? (await client.createBlank(op.name!));
    created.push({ kitId, ...(scan && { jobId: scan.job_id }) });
    // It is there, also when it cannot be read just now: nobody should make it again.
    const whole = await client.read(kitId).catch((): BrandKit => ({ brand_kit_id: kitId, name: op.name ?? op.site! }));
    // A create at place 0 is held under "made 0", the key that later operations without a `kitId`
    // look up.
    held.set(keyOf({ made: at }), whole);
    changed.set(kitId, whole);
  }

  // Nothing is held in two cases: an earlier operation has deleted the kit, or its create failed.
  // A kit once found outdated stays refused for the rest of the list, so no later operation is
  // tried on it.
  function kitAt(target: Target): BrandKit {
    const kit = held.get(keyOf(target));
    if (!kit)
      throw new Refusal(
        'kitId' in target ? 'the kit is deleted.' : "the kit the create before it was to make wasn't made.",
      );
    if (elsewhere.has(kit.brand_kit_id)) throw new Refusal(moved);
    return kit;
  }

  async function change(op: KitChange, target: Target) {
    const before = kitAt(target);
    try {
      const after = await changeKit(before, op, project);
      // The next operation on this kit starts from the result, not from the copy that was read
      // before the person was asked.
      held.set(keyOf(target), after);
      changed.set(after.brand_kit_id, after);
    } catch (failure) {
      if (!isStale(failure)) throw failure;
      elsewhere.add(before.brand_kit_id);
      throw new Refusal(moved);
    }
  }

  async function remove(ids: readonly string[]) {
    // The set keeps an id that is named twice from being deleted twice. A failure is noted for its
    // own kit and the loop goes on to the next.
    for (const id of new Set(ids)) {
      // It is always found, since `prepareOps` gathered these entries from the delete operations
      // of the same list.
      const { name } = toDelete.find(({ kitId }) => kitId === id)!;
      try {
        const { revision } = kitAt({ kitId: id });
        await client.remove(id, { revision });
        deleted.push(name);
        // Dropped only after the service has deleted it. From then on `kitAt` answers that the kit
        // is deleted.
        held.delete(id);
        changed.delete(id);
      } catch (failure) {
        if (isStale(failure)) elsewhere.add(id);
        failed.push(`${name} wasn't deleted: ${isStale(failure) ? moved : sentenceOf(failure)}`);
      }
    }
  }

  return {
    changed,
    failed,
    told: () => ({ created, deleted, failed, made, used }),
    async run(op: KitOp, at: number, target: Target | undefined) {
      // `remove` notes failures without throwing, so success is judged by whether `failed` has
      // grown, not by whether something was thrown.
      const before = failed.length;
      try {
        if (op.type === 'create') await create(op, at);
        else if (op.type === 'delete') await remove(op.kitIds);
        else if (op.type === 'use') {
          const kit = kitAt(target!);
          await use(project, kit.brand_kit_id);
          used = kit.name ?? kit.brand_kit_id;
        } else await change(op, target!);
      } catch (failure) {
        failed.push(`Op ${at + 1} (${op.type}) wasn't made: ${sentenceOf(failure)}`);
      }
      const isMade = failed.length === before;
      made += Number(isMade);
      track('desktop_brand_kit_op', { type: op.type, outcome: isMade ? 'done' : 'failed' });
    },
  };
}
