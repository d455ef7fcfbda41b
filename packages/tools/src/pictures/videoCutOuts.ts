import { cutOutVideo } from '@vantora/pictures/cutOutVideo.ts';
import type { PictureEngine } from '@vantora/pictures/engine/pictureEngine.ts';
import { placeClip, readClip } from '@vantora/pictures/placeClip.ts';
import type { PictureModels } from '@vantora/pictures/pictureModels.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isActive } from '@vantora/studio-contracts/runs/jobState.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { sideFolder } from '@vantora/studio-server/files/projectFiles.ts';
import { turnWrites } from '@vantora/studio-server/files/turnWrites.ts';
import { insideProject, mkdirInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { randomUUID } from 'node:crypto';
import { mkdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { withEvidence } from '../evidence/withEvidence.ts';
import type { ToolCall } from '../tool.ts';
import type { PictureTarget } from './pictureTarget.ts';

interface CutOut {
  job: string | undefined;
  stop: AbortController;
  /** Of the work. */
  share: number;
  made: Promise<{ path: ProjectPath; vnaId?: string }>;
  /** Once it is made. */
  path?: ProjectPath | undefined;
}

/** Shorter than any agent's patience with a tool. */
const patienceMs = 45_000;

/**
 * A video loses its background in minutes, which no agent waits for in one call: it asks again, and the work goes on in
 * between. It ends with the request that it was for.
 */
export function createVideoCutOuts({
  engine,
  models,
  patience = patienceMs,
}: {
  engine: Pick<PictureEngine, 'request'>;
  models: Pick<PictureModels, 'ensure'>;
  patience?: number;
}) {
  const known = new Map<string, CutOut>();

  function begin(target: PictureTarget, { job, project }: ToolCall): CutOut {
    const stop = new AbortController();
    const cut: CutOut = { job, stop, share: 0, made: make() };
    return cut;

    async function make() {
      const { asset, element } = target;
      const place = element && {
        page: element.page,
        element: element.vnaId === undefined ? { selector: element.selector! } : { vnaId: element.vnaId },
      };
      const { signal } = stop;
      const span = place && (await readClip(project, place)).span;
      if (!(await models.ensure(['subject'], { signal }))) throw new Refusal('The download was stopped.');
      const folder = join(await mkdirInside(project, `${sideFolder}/incoming`), randomUUID());
      try {
        await mkdir(folder);
        const file = await insideProject(project, asset);
        const made = await cutOutVideo({
          ...{ engine, file, folder, signal },
          ...(span && { span }),
          onProgress: (stage, done, total) =>
            (cut.share = (stage === 'track' ? 0 : 0.9) + (done / total) * (stage === 'track' ? 0.9 : 0.1)),
        });
        signal.throwIfAborted();
        const edit = { edit: 'background-removed', label: 'Removed the background' } as const;
        const { files, vnaId } = await placeClip(turnWrites, project, { asset, place, ...edit, ...made });
        return { path: files[0]!, ...(vnaId !== undefined && { vnaId }) };
      } finally {
        await rm(folder, { recursive: true, force: true });
      }
    }
  }

  return {
    async wait(target: PictureTarget, call: ToolCall): Promise<object> {
      const { asset, element } = target;
      const owner = [call.job ?? 'app', call.project];
      const key = JSON.stringify([...owner, element ? [element.page, element.vnaId ?? element.selector] : asset]);
      const held = known.get(key);
      // The person may have taken the result back since.
      const isHeld = held && (held.path === undefined || (await isThere(call.project, held.path)));
      const cut = isHeld ? held : begin(target, call);
      known.set(key, cut);
      const waiting = new AbortController();
      try {
        const late = wait(patience, undefined, { signal: AbortSignal.any([call.signal, waiting.signal]) });
        const made = await Promise.race([cut.made, late]);
        cut.path = made?.path;
        if (made) {
          const { project, signal } = call;
          const measured = await withEvidence(project, made, { edited: true, signal });
          return { status: 'done', ...measured, check: 'Look at it with preview.frame before you go on.' };
        }
        return {
          status: 'working',
          percent: Math.floor(cut.share * 100),
          next: 'Still removing the background. Call this tool again with the same arguments to keep waiting.',
        };
      } catch (failure) {
        if (!call.signal.aborted) known.delete(key);
        throw failure;
      } finally {
        waiting.abort();
      }
    },
    /** Hears of every change of a request. */
    follow(job: AgentJob): void {
      if (isActive(job)) return;
      for (const [key, cut] of known)
        if (cut.job === job.id) {
          cut.stop.abort();
          known.delete(key);
        }
    },
  };
}

const isThere = async (project: Folder, path: ProjectPath) =>
  (await unlessMissing(stat(await insideProject(project, path)))) !== undefined;

export type VideoCutOuts = ReturnType<typeof createVideoCutOuts>;
