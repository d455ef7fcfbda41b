/*
 * Answers the bridge calls that list, open, copy and remove projects in the cloud. The engine is
 * asked for anew at each call: the two lists answer with empty values when there is none, while
 * the calls that must act on the cloud refuse. Whatever puts a project on this computer ends by
 * presenting it and answering with its path.
 */
import type { syncBridge } from '@vantora/studio-contracts/bridge/areas/sync.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { NOT_REMOVED } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { track } from '@vantora/system/reports/track.ts';
import { z } from 'zod';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { confirmRemoval } from './confirmRemoval.ts';
import type { syncOf } from './syncService.ts';

/**
 * Between 1 and 100 letters, digits, underscores or hyphens, so no slash, dot or space can be part
 * of an id.
 */
const id = z.string().regex(/^[\w-]{1,100}$/);
/**
 * Trimmed before it is measured, so outer spaces do not count towards the 200; an empty name
 * passes.
 */
const name = z.string().trim().max(200);
const copy = z.object({ version: z.enum(['mine', 'latest']), name });

type CloudHandlers = Pick<
  Handlers<typeof syncBridge>,
  | 'sync:cloudCopies'
  | 'sync:cloudProjects'
  | 'sync:duplicate'
  | 'sync:duplicateFromCloud'
  | 'sync:openFromCloud'
  | 'sync:removeFromCloud'
>;

/** Projects in the cloud, and what comes of them on this computer. */
export function buildCloudHandlers(host: Host, engineNow: ReturnType<typeof syncOf>['engine']): CloudHandlers {
  const { maker, open, present } = projectsOf(host);

  async function cloud() {
    const engine = await engineNow();
    if (engine) return engine.cloud;
    throw new Refusal('This copy of Vantora is connected to no service, so nothing lies in the cloud.');
  }
  // The path is answered only after the project has been presented, so a failure there fails the
  // call.
  async function shown(projectPath: string) {
    await present(projectPath);
    return { projectPath };
  }
  // Works on the local project alone and needs no engine, so one's own version can be copied
  // without a connected service. The measured time covers the duplication only.
  async function copyMine(project: string, wanted: string): Promise<string> {
    const since = Date.now();
    const { path } = await maker.duplicate(project, { name: wanted, pickFreeName: true, source: 'sync' });
    const fields = { version: 'mine', entry: 'popover', outcome: 'made' };
    track('desktop_sync_duplicated', { ...fields, duration_ms: Date.now() - since });
    return path;
  }

  return {
    'sync:cloudProjects': async () => (await engineNow())?.cloud.cloudProjects() ?? { at: 'hidden' },
    'sync:cloudCopies': async () =>
      (await engineNow())?.cloud.cloudCopies() ?? { copies: [], allowance: null, capped: false },
    'sync:openFromCloud': async (_event, compositionId) => shown(await (await cloud()).open(id.parse(compositionId))),
    'sync:duplicateFromCloud': async (_event, compositionId, wanted) =>
      shown(await (await cloud()).copy(id.parse(compositionId), name.parse(wanted))),
    async 'sync:duplicate'(_event, path, wanted) {
      // The path is checked and the wish parsed before either kind of copy starts, so bad input
      // leaves nothing half made.
      const [project, { name: called, version }] = [await open.check(path), copy.parse(wanted)];
      return shown(
        version === 'mine' ? await copyMine(project, called) : await (await cloud()).copyLatest(project, called),
      );
    },
    // The title shown in the question is looked up in the cloud's own list, not taken from the
    // caller; without a match or a title it reads 'this project'. Anything but a yes ends in a
    // refusal, before remove is reached.
    async 'sync:removeFromCloud'(event, compositionId) {
      const lists = await cloud();
      const { copies } = await lists.cloudCopies();
      const found = copies.find((one) => one.compositionId === compositionId);
      const isMeant = await confirmRemoval(host, event, { kind: 'project', name: found?.title || 'this project' });
      if (!isMeant) throw new Refusal(NOT_REMOVED);
      await lists.remove(id.parse(compositionId));
    },
  };
}
