/*
 * Answers an agent's history command. runHistoryStep parses the arguments, refuses another
 * project's folder and takes a checkpoint under the run's turn, so that files written just before
 * are part of what follows. Listing and showing then read the history directly, while the other
 * verbs go through withSettledHistory to change, which picks the step, checks the run's access and
 * returns both JSON data and plain text.
 */
import { engineLabel } from '@vantora/agents/engines.ts';
import type { JobRecord } from '@vantora/runs/jobRecord.ts';
import { truePath } from '@vantora/runs/sessions/sessionFiles.ts';
import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { StepAnswer, StepRequest } from '@vantora/studio-contracts/runs/stepFiles.ts';
import type { FileHistory } from '@vantora/studio-server/history/fileHistory.ts';
import { standingOf } from '@vantora/studio-server/history/steps.ts';
import { findStep, shortId, tellStep, tellSteps } from '@vantora/studio-server/history/tellHistory.ts';
import { withSettledHistory } from '@vantora/studio-server/history/withSettledHistory.ts';
import { resolve } from 'node:path';
import { answerWith, readArguments, type StepParts } from './stepArguments.ts';

type Parts = Pick<StepParts, 'films'>;
type Asked = ReturnType<typeof readArguments<typeof options>>;

/**
 * With --json the data is printed, otherwise the text. A code left out becomes 0 in answerWith.
 */
interface Outcome {
  data: object;
  text: string;
  code?: number;
}

const flag = { type: 'boolean' } as const;
const options = {
  dir: { type: 'string' },
  json: flag,
  diff: flag,
  off: flag,
  'just-this': flag,
  'back-to-before': flag,
} as const;

/** What an agent sees of the project's past, and what it may take back of its own. */
export async function runHistoryStep(
  { films }: Parts,
  job: JobRecord,
  { args, cwd }: StepRequest,
): Promise<StepAnswer> {
  // Stands outside the try: until the arguments are parsed nobody knows whether --json was given,
  // so a bad option is thrown either way.
  const asked = readArguments(args, options);
  const {
    positionals: [verb = 'list', id],
    values,
  } = asked;
  try {
    // Both sides go through truePath, so a relative folder or a link to the project counts as the
    // project: from inside it, "--dir ." passes.
    if (values.dir !== undefined && (await truePath(resolve(cwd, values.dir))) !== (await truePath(job.projectPath)))
      throw new Refusal(`history ${verb}: only this run's project, ${job.projectPath}, can be changed here`);
    const { histories } = films;
    const turn = job.own.turns.get(job.projectPath);
    if (verb === 'list' || verb === 'show') {
      const history = await histories.historyFor(job.projectPath);
      await history.checkpoint(turn);
      return answerWith(verb === 'list' ? tellSteps(history, values) : await tellStep(history, id, values));
    }
    return await withSettledHistory(histories, job.projectPath, async (history) => {
      // Taken inside the callback, once the history has settled, so that a file still being
      // written for the person is not recorded half done.
      await history.checkpoint(turn);
      const { data, text, code } = await change(job, history, asked);
      return answerWith(values.json ? JSON.stringify(data, null, 2) : text, code);
    });
  } catch (failure) {
    if (!values.json) throw failure;
    return answerWith(JSON.stringify({ ok: false, error: (failure as Error).message }, null, 2), 1);
  }
}

/**
 * Reads the positionals without the default "list"; a missing verb has been answered before this
 * is called.
 */
async function change(
  job: JobRecord,
  history: FileHistory,
  { positionals: [verb, id], values }: Asked,
): Promise<Outcome> {
  if (verb !== 'undo' && verb !== 'restore' && verb !== 'pin')
    throw new Refusal(`history: there is no ${verb}. Use list, show, undo, restore or pin.`);
  const steps = history.list();
  // Only undo may leave the id out, and then it is held to this run's turn. A given id is looked
  // up in the whole list.
  const step = verb === 'undo' && !id ? lastOwn(job, steps) : findStep(steps, verb, id);
  // The person sees these as their own undo. What they allow from now on is for later runs.
  if (verb !== 'pin' && job.access !== 'full')
    throw new Refusal(`history ${verb}: not run for an agent on Auto; ask the person to undo it in Vantora`);
  const who = { kind: 'agent' as const, name: engineLabel(job.engine) };
  if (!step) throw new Refusal(`${who.name} has no entry still in effect`);
  const named = `${shortId(step.id)}: ${step.label}`;
  if (verb === 'pin') {
    await history.pin(step.id, !values.off);
    return {
      data: { ok: true, id: step.id, pinned: !values.off },
      text: `${values.off ? 'Unpinned' : 'Pinned'} ${named}`,
    };
  }
  if (verb === 'restore') {
    await history.restore(step.id, who, `Went to: ${step.label}`);
    return { data: { ok: true, restored: step.id }, text: `Went to ${named}` };
  }
  // Given both flags, just-this wins as the first in the list. Given neither, no mode is passed
  // and a conflict comes back as an answer.
  const mode = (['just-this', 'back-to-before'] as const).find((name) => values[name]);
  const done = await history.undo([step.id], who, mode && { mode });
  // Code 2 sets a conflict, which the agent can settle by choosing a mode, apart from the 1 of a
  // failure.
  if (!done.ok) return { data: done, text: conflictWords(shortId(step.id), done.conflict), code: 2 };
  const entries = done.step ? [done.step] : [];
  return { data: { ok: true, entry: done.step, entries }, text: done.step ? `Undid ${named}` : 'Nothing to undo.' };
}

function conflictWords(id: string, { files, newer }: { files: readonly string[]; newer: readonly string[] }): string {
  return [
    `${id} cannot be undone alone: ${files.join(', ')} changed since in ${newer.map(shortId).join(', ')}.`,
    `"undo ${id} --just-this" keeps the later changes; "undo ${id} --back-to-before" loses them with it.`,
  ].join('\n');
}

/** The latest step of this run that is in effect: what earlier requests have made, the person has seen and kept. */
function lastOwn({ own, projectPath }: JobRecord, steps: readonly HistoryStep[]) {
  const turn = own.turns.get(projectPath);
  const { stands } = standingOf(steps);
  // The check for undefined matters: without it, a run with no turn would match steps that carry
  // none and undo them as its own. The list runs from oldest to newest, so with two steps of this
  // turn and the later one undone, the earlier is chosen.
  return turn === undefined ? undefined : steps.findLast((step) => step.turn === turn && stands.has(step.id));
}
