import { type ClipPlace, placeClip, readClip } from '@vantora/pictures/placeClip.ts';
import type { Removals, Removed } from '@vantora/pictures/removals.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isActive } from '@vantora/studio-contracts/runs/jobState.ts';
import { isRefusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { stat } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { withEvidence } from '../evidence/withEvidence.ts';
import type { Writes } from '../callWrites.ts';
import type { ToolCall } from '../tool.ts';
import type { PictureTarget } from './pictureTarget.ts';

interface Placed {
  path: ProjectPath;
  vnaId?: string | null;
  /** Why the film does not show it. */
  placement?: { reason: string; next: string };
}

interface CutOut {
  job: string | undefined;
  asset: ProjectPath;
  stop: AbortController;
  /** Of the work. */
  share: number;
  /** It stays beside the film as long as its request: it can be placed again after an undo. */
  made: Promise<Removed>;
  placing?: Promise<Placed> | undefined;
  placed?: Placed | undefined;
}

/** Shorter than any agent's patience with a tool. */
const patienceMs = 45_000;
const keptOutsideMs = 10 * 60_000;

/**
 * A video loses its background in minutes, which no agent waits for in one call: it asks again, and the work goes on in
 * between. It ends with the request that it was for.
 */
export function createVideoCutOuts({
  patience = patienceMs,
  removals,
}: {
  removals: Pick<Removals, 'remove'>;
  patience?: number;
}) {
  const known = new Map<string, CutOut>();

  function begin({ asset, element }: PictureTarget, { job, project }: ToolCall): CutOut {
    const stop = new AbortController();
    const cut: CutOut = { job, asset, stop, share: 0, made: make() };
    return cut;

    async function make(): Promise<Removed> {
      const span = element ? (await readClip(project, placeOf(element))).span : null;
      return removals.remove({
        ...{ project, asset, span, way: 'here', signal: stop.signal },
        onProgress: (share) => (cut.share = share),
      });
    }
  }

  async function place(
    { asset }: CutOut,
    made: Removed,
    { element }: PictureTarget,
    project: Folder,
    writes: Writes,
  ): Promise<Placed> {
    const { covers, file } = made;
    const put = async (at: ClipPlace | undefined) => {
      const edit = { edit: 'background-removed', label: 'Removed the background' } as const;
      const { files, vnaId } = await placeClip(writes, project, { asset, file, covers, place: at, ...edit });
      return { path: files[0]!, ...(vnaId !== undefined && { vnaId }) };
    };
    if (!element) return put(undefined);
    try {
      return await put(placeOf(element));
    } catch (failure) {
      if (!isRefusal(failure)) throw failure;
      // The clip has changed in these minutes; their work is not lost.
      const next = 'The cut-out is saved but not placed. Reuse this file; do not remove the background again.';
      return { ...(await put(undefined)), vnaId: null, placement: { reason: failure.message, next } };
    }
  }

  function drop(key: string): void {
    const cut = known.get(key);
    known.delete(key);
    cut?.stop.abort();
    cut?.made
      .then(({ release }) => release())
      .catch((failure: unknown) => cut.stop.signal.aborted || noteError(failure, 'videoCutOut'));
  }

  /** The work of a program outside the app belongs to no request that ends. */
  function dropLater(key: string, cut: CutOut): void {
    const later = () => void setTimeout(() => known.get(key) === cut && drop(key), keptOutsideMs).unref();
    void cut.made.then(later, later);
  }

  return {
    async wait(target: PictureTarget, call: ToolCall, writes: Writes): Promise<object> {
      const { asset, element } = target;
      const owner = [call.job ?? 'app', call.project];
      const key = JSON.stringify([...owner, element ? [element.page, element.vnaId ?? element.selector] : asset]);
      const held = known.get(key);
      // The clip plays another video by now.
      if (held && asset !== held.asset && asset !== held.placed?.path) drop(key);
      const cut = known.get(key) ?? begin(target, call);
      if (call.job === undefined && !known.has(key)) dropLater(key, cut);
      known.set(key, cut);
      const waiting = new AbortController();
      try {
        const late = wait(patience, undefined, { signal: AbortSignal.any([call.signal, waiting.signal]) });
        const made = await Promise.race([cut.made, late]);
        if (!made)
          return {
            status: 'working',
            percent: Math.floor(cut.share * 100),
            next: 'Still removing the background. Call this tool again with the same arguments to keep waiting.',
          };
        call.signal.throwIfAborted();
        const { placed } = cut;
        const isFile = !element || placed?.placement;
        const isThere = placed && (isFile ? await isFileOf(call.project, placed.path) : asset === placed.path);
        // The person has taken it back since, and it is wanted again.
        if (placed && !isThere && cut.placed === placed) cut.placed = cut.placing = undefined;
        const { project } = call;
        cut.placing ??= place(cut, made, target, project, writes).then((now) =>
          withEvidence(project, now, { edited: true, signal: cut.stop.signal }),
        );
        cut.placed = await cut.placing;
        return { status: 'done', ...cut.placed, check: 'Look at it with preview.frame before you go on.' };
      } catch (failure) {
        if (!call.signal.aborted) drop(key);
        throw failure;
      } finally {
        waiting.abort();
      }
    },

    /** Hears of every change of a request. */
    follow(job: AgentJob): void {
      if (isActive(job)) return;
      for (const [key, cut] of known) if (cut.job === job.id) drop(key);
    },
  };
}

const placeOf = ({ page, selector, vnaId }: NonNullable<PictureTarget['element']>): ClipPlace => ({
  page,
  element: vnaId === undefined ? { selector: selector! } : { vnaId },
});

const isFileOf = async (project: Folder, path: ProjectPath) =>
  (await unlessMissing(stat(await insideProject(project, path)))) !== undefined;

export type VideoCutOuts = ReturnType<typeof createVideoCutOuts>;
