/*
 * Holds, for each project folder, how far the keeping of one run as a plugin has come, and takes
 * it from step to step. `packForKeeping` starts a second run that writes the recipe and leaves the
 * entry ready or failed; `savePlugin` takes only a ready one and leaves it saved. The entry can be
 * dropped or moved to another folder while that run works, so the result is matched by job id and
 * not by folder.
 */
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { isLive, jobState } from '@vantora/studio-contracts/runs/jobState.ts';
import { pluginIdFrom, type PluginRecord } from '@vantora/studio-contracts/plugins/keptPlugin.ts';
import { packRun, readRecipe, recipeRequest, type Recipe } from '@vantora/studio-contracts/plugins/recipe.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { flagOn } from '../../frame/flags.ts';
import { failureSentence } from '../../frame/reports.ts';
import { declinedOffers } from '../declinedOffers.ts';
import { sendFromCard } from '../sendFromCard.ts';

/**
 * `jobId` and `ask` go along through each state. The recipe is there only when ready, and the
 * record only when saved.
 */
export type Keep = { jobId: string; ask: string } & (
  | { state: 'packing' | 'failed' }
  | { state: 'ready'; recipe: Recipe; recipeRunId: string }
  | { state: 'saved'; record: PluginRecord }
);

/** For each project, the run that is being kept. */
export const useKeeps = create<{ keeps: Record<Folder, Keep | undefined> }>(() => ({ keeps: {} }));

const keepOf = (project: Folder) => useKeeps.getState().keeps[project];
const setKeep = (project: Folder, keep: Keep | undefined) =>
  useKeeps.setState(({ keeps }) => ({ keeps: { ...keeps, [project]: keep } }));

export function moveKeep(from: Folder, to: Folder): void {
  // Takes the old key out and overwrites whatever stood under the new one.
  useKeeps.setState(({ keeps: { [from]: keep, ...others } }) => ({ keeps: { ...others, [to]: keep } }));
}

/** A change of the person's asking that took the agent more than a line to write. */
export function canKeep(job: AgentJob): boolean {
  const { changedFiles = [], from, kind, pluginKept, shipped, undoEntryId } = job;
  const isOwnChange = kind === 'run' && !from && !shipped && jobState(job) === 'done' && changedFiles.length > 0;
  // The log must pack into at least one step, or there would be nothing to repeat.
  return isOwnChange && !pluginKept && !undoEntryId && packRun(job.log).steps.length > 0;
}

export function declineKeep({ id, projectPath }: AgentJob): void {
  // The project may by now be keeping another run, and that entry is left alone.
  if (keepOf(projectPath)?.jobId === id) setKeep(projectPath, undefined);
  declinedOffers.storeOf(projectPath).setState(({ keeps }) => ({ keeps: [...keeps, id] }));
}

/** Has the agent write down how it is done again. */
export async function packForKeeping(job: AgentJob): Promise<void> {
  const { id: jobId, projectPath: project } = job;
  if (!canKeep(job) || keepOf(project)?.state === 'packing') return;
  // The main process words the same request, and takes no other.
  const [ask, packed] = [(job.ask || job.instruction).trim().slice(0, 2000), packRun(job.log)];
  // Set before the first await, so a second call finds `packing` and returns.
  setKeep(project, { jobId, ask, state: 'packing' });
  let stop = () => {};
  // Listens before the request is sent, so that a run which ends quickly is not missed.
  const ended = new Promise<AgentJob>((resolve) => {
    const begun = Date.now();
    stop = desktop.agent.onJobEvent(({ job: run }) => {
      // The time test shuts out an earlier attempt for the same job: one that ended before `begun`
      // does not count. A run without an end time passes as Infinity.
      if (run.recipeOf === jobId && (run.dismissed || !isLive(run)) && (run.endedAt ?? Infinity) >= begun) resolve(run);
    });
  });
  const details = { recipeOf: jobId, shownOn: 'card', noGeneration: true } as const;
  const isSent = await sendFromCard({ projectPath: project, target: null }, recipeRequest(ask, packed), details).catch(
    (failure: unknown) => console.warn('[plugins] the recipe run did not start:', failureSentence(failure)),
  );
  // `ended` is awaited only after a successful send, as without a run it would never settle.
  const run = isSent ? await ended : undefined;
  stop();
  // The film may have been renamed meanwhile.
  const [now] = Object.entries(useKeeps.getState().keeps).find(([, keep]) => keep?.jobId === jobId) ?? [];
  // The entry was declined or replaced meanwhile, so the result is dropped.
  if (now === undefined) return;
  const recipe = run && jobState(run) === 'done' && readRecipe(run.message ?? '', packed.tools);
  setKeep(now, recipe ? { jobId, ask, state: 'ready', recipe, recipeRunId: run.id } : { jobId, ask, state: 'failed' });
}

export async function savePlugin(project: Folder, name: string): Promise<void> {
  const keep = keepOf(project);
  if (keep?.state !== 'ready') return;
  if (!flagOn('desktop-plugins')) throw new Refusal("Plugins aren't on for this account.");
  const { ask, jobId, recipe, recipeRunId } = keep;
  const wanted: PluginRecord = {
    schema: 1,
    id: pluginIdFrom(name),
    name: name.trim(),
    source: 'kept',
    createdAt: new Date().toISOString(),
    opens: [],
    access: { project: 'edit', network: false, paid: false, outsideCode: false },
    tools: recipe.tools,
    recipe: { ask, steps: recipe.steps },
  };
  // The entry keeps the record that the save answers, not `wanted`. If the save rejects, it stays
  // ready and can be saved again.
  setKeep(project, { jobId, ask, state: 'saved', record: await desktop.plugins.save(wanted, jobId, recipeRunId) });
}
