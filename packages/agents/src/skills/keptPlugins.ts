/*
 * Keeps finished runs as plugins on disk, one folder each, and tells which of them a project has
 * switched on. A save reads the run and the run that wrote its recipe from the job list, checks
 * that they belong together, and writes a record built from both. Reads go through the same
 * validation of the folders, while the on and off choices are stored per project, apart from the
 * plugins.
 */
import type { JobFacts } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { KeptPlugin, PluginRecord } from '@vantora/studio-contracts/plugins/keptPlugin.ts';
import { packRun, readRecipe, recipeRequest } from '@vantora/studio-contracts/plugins/recipe.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { readdir } from 'node:fs/promises';
import { existsSync } from 'node:fs';
import { join } from 'node:path';

import { filesOf, readPlugin, readPluginRecord } from './pluginFolder.ts';
import { writeFolder } from './skillFile.ts';
import { readPicks, savePick } from './skillPicks.ts';

interface KeptPluginsParts {
  /** A folder for each plugin. */
  folder: Folder;
  jobs: () => readonly JobFacts[];
  onKept?: (jobId: string) => void;
  /** Names of the app's own skills. */
  ownNames: () => Promise<string[]>;
}

/**
 * The prefix marks a plugin's entry among the project's picks; reading and saving must both go
 * through here to meet the same key.
 */
const pickId = (id: string) => `plugin:${id}`;

/** Ways of doing things that the person kept from their chats, for all of their projects. */
export function createKeptPlugins({ folder, jobs, onKept, ownNames }: KeptPluginsParts) {
  /** Read anew each time: a folder that was tampered with meanwhile reaches no agent. */
  async function all(): Promise<PluginRecord[]> {
    // Names with a leading dot are passed over, which covers the `.saving` lock path in this same
    // folder.
    const names = (await unlessMissing(readdir(folder), [])).filter((name) => !name.startsWith('.')).toSorted();
    const found = await Promise.all(
      names.map(async (name) => {
        const record = await readPlugin(join(folder, name));
        // The id inside must match the folder's name, so a renamed or copied folder is skipped
        // with a warning and the others still load.
        if (record?.id === name) return [record];
        console.warn('[plugins] skipped a folder that is not a whole words-only plugin');
        return [];
      }),
    );
    return found.flat();
  }

  /** The run, if it is one to keep: the latest change of its chat before its recipe was written. */
  function keptRun(id: string, recipe: JobFacts | undefined): JobFacts {
    const changed = (job: JobFacts) => job.kind === 'run' && !job.shipped && Boolean(job.changedFiles?.length);
    const job = jobs().find((known) => known.id === id);
    if (!job || !changed(job)) throw new Refusal('Only a run you made in this app can be kept as a plugin.');
    // With the kept run started at 100 and its recipe at 300, a change in the same chat at 200
    // refuses the save, but one at 400 does not. Before a recipe exists the limit is infinite, so
    // any later change refuses.
    const isLater = (other: JobFacts) =>
      other.projectPath === job.projectPath &&
      other.chatStart?.id === job.chatStart?.id &&
      other.startedAt > job.startedAt &&
      other.startedAt < (recipe?.startedAt ?? Infinity);
    if (jobs().some((other) => changed(other) && isLater(other)))
      throw new Refusal("Only the chat's latest change can be kept as a plugin.");
    return job;
  }

  // Both the early check and the save come through here, so they derive the same request from the
  // same run. The words are cut to 2000 characters before that comparison, and the cut text is
  // also what the record stores.
  async function keepable(id: string, recipeJob?: JobFacts) {
    const job = keptRun(id, recipeJob);
    const plugins = await all();
    if (plugins.some(({ keptFrom }) => keptFrom === job.id)) throw new Refusal('That run is already kept as a plugin.');
    const ask = (job.ask || job.instruction).trim().slice(0, 2000);
    if (!ask) throw new Refusal('That run has no words of yours to keep.');
    return { job, ask, packed: packRun(job.log) };
  }

  return {
    /** Before an agent is paid to write a recipe that could not be saved. */
    async checkRecipeRun(keptJobId: string, project: Folder, words: string): Promise<void> {
      const { ask, job, packed } = await keepable(keptJobId);
      if (job.projectPath !== project || words !== recipeRequest(ask, packed)) {
        throw new Refusal("That plugin's recipe couldn't be read from its run.");
      }
    },

    keptIds: async () => (await all()).map(({ id }) => id),

    async list(project: Folder): Promise<KeptPlugin[]> {
      const [plugins, picks] = await Promise.all([all(), readPicks(project)]);
      // A plugin without a pick counts as on; only a stored false turns it off.
      return plugins.map((record) => ({ ...record, on: picks[pickId(record.id)] !== false }));
    },

    /** Those of a run; the one it was started for comes along in any case. */
    async forRun(project: Folder, wanted?: string): Promise<PluginRecord[]> {
      const [plugins, picks] = await Promise.all([all(), readPicks(project)]);
      return plugins.filter(({ id }) => id === wanted || picks[pickId(id)] !== false);
    },

    async setOn(id: string, project: Folder, on: boolean): Promise<void> {
      if (!(await all()).some((record) => record.id === id)) throw new Refusal("That plugin couldn't be changed here.");
      await savePick(project, pickId(id), on);
    },

    save(asked: unknown, keptJobId: string, recipeJobId: string): Promise<PluginRecord> {
      // The lock spans the checks and the write, so that two saves at once cannot both find the
      // run unkept or the name free.
      return withFileLock(join(folder, '.saving'), async () => {
        const recipeJob = jobs().find(({ id }) => id === recipeJobId);
        const { ask, job, packed } = await keepable(keptJobId, recipeJob);
        // The recipe is accepted only from a run that points back to the kept one, was given
        // exactly the expected request, and had no questions or steering along the way, which
        // could have changed its answer.
        const isItsRecipe =
          recipeJob?.recipeOf === job.id &&
          recipeJob.instruction === recipeRequest(ask, packed) &&
          !recipeJob.asked?.length &&
          !recipeJob.steers?.length;
        const recipe = isItsRecipe ? readRecipe(recipeJob.message ?? '', packed.tools) : null;
        if (!recipe) throw new Refusal("That plugin's recipe couldn't be read from its run.");

        const { steps, tools } = recipe;
        const paid = job.log.some((entry) => entry.kind === 'credits' && entry.used > 0);
        const given = readPluginRecord(asked);
        // Order matters in these spreads: whatever the caller sent for project access, payment,
        // tools, recipe, origin or source is overwritten by what the runs show. The merged record
        // is validated again, and this second result decides, even when the first reading gave
        // nothing.
        const record = readPluginRecord({
          ...given,
          access: { ...given?.access, project: 'edit', paid },
          ...{ tools, recipe: { ask, steps }, keptFrom: job.id, source: 'kept' },
        });
        if (!record) throw new Refusal("That plugin couldn't be saved.");
        const { id } = record;
        // This covers every id that begins so, not just the names in use, and `ownNames` covers
        // the app's skills that are named otherwise.
        if (id.startsWith('vantora'))
          throw new Refusal("Names starting with vantora are kept for the app's own. Pick another name.");
        if ((await ownNames()).includes(id))
          throw new Refusal(`Vantora has its own skill named ${id}. Pick another name.`);
        if (existsSync(join(folder, id)))
          throw new Refusal(`You already have a plugin named ${record.name}. Pick another name.`);
        await writeFolder(join(folder, id), Object.entries(filesOf(record)));
        // Told only once the folder is written, so a refused or failed save is never announced.
        onKept?.(job.id);
        return record;
      });
    },
  };
}

export type KeptPlugins = ReturnType<typeof createKeptPlugins>;
