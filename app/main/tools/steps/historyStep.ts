/*
 * Answers the history command of an agent. Listing and showing are open to it, while undo and
 * restore need full access and are recorded under the agent's name. An undo without an id takes
 * back the last step of the same conversation that still stands. Results go out as text or JSON
 * through one helper, and a conflict is an answer with its own exit code rather than a Refusal.
 */
import { standingOf } from '@vantora/studio-server/history/steps.ts';
import { findStep, shortId, tellStep, tellSteps } from '@vantora/studio-server/history/tellHistory.ts';
import { engineLabel } from '@vantora/agent-runtime/agents/engines.ts';
import type { JobRecord } from '@vantora/agent-runtime/runs/jobRecord.ts';
import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { StepAnswer, StepRequest } from '@vantora/studio-contracts/runs/stepFiles.ts';
import { readArguments, type StepParts } from './stepArguments.ts';

/** What an agent sees of the project's past, and what it may take back of its own. */
export async function runHistoryStep(
  { agents, studio }: Pick<StepParts, 'agents' | 'studio'>,
  job: JobRecord,
  { args }: StepRequest,
): Promise<StepAnswer> {
  const { positionals, values } = readArguments(args, {
    json: { type: 'boolean' },
    diff: { type: 'boolean' },
    'just-this': { type: 'boolean' },
    'back-to-before': { type: 'boolean' },
  });
  // A bare history command lists.
  const [verb = 'list', id] = positionals;
  const history = await studio.histories.historyFor(job.projectPath);
  const steps = history.list();
  const tell = (data: unknown, text: string, code = 0): StepAnswer => ({
    stdout: `${values.json ? JSON.stringify(data, null, 2) : text}\n`,
    stderr: '',
    code,
  });
  // Leaves before the access check below, so reading the past works for an agent on Auto as well.
  if (verb === 'list' || verb === 'show') {
    const told = verb === 'list' ? tellSteps(history, values) : await tellStep(history, id, values);
    return { stdout: `${told}\n`, stderr: '', code: 0 };
  }
  if (verb !== 'undo' && verb !== 'restore')
    throw new Refusal(`history: there is no ${verb}. Use list, show, undo or restore.`);
  // The person sees these as their own undo.
  if ((await agents.choice.read()).access !== 'full')
    throw new Refusal(`history ${verb}: not run for an agent on Auto; ask the person to undo it in Vantora`);
  const who = { kind: 'agent' as const, name: engineLabel(job.engine) };
  if (verb === 'restore') {
    const step = findStep(steps, verb, id);
    await history.restore(step.id, who, `Went to: ${step.label}`);
    return tell({ ok: true, restored: step.id }, `Went to ${shortId(step.id)}: ${step.label}`);
  }
  const step = id ? findStep(steps, verb, id) : lastOwn(agents.table.all(), job, steps);
  if (!step) throw new Refusal(`${who.name} has no entry still in effect`);
  // If both flags are given, just-this wins. Without either, no mode is passed and a step whose
  // files changed later may come back as a conflict.
  const mode = values['just-this'] ? 'just-this' : values['back-to-before'] ? 'back-to-before' : undefined;
  const done = await history.undo([step.id], who, mode && { mode });
  if (!done.ok) {
    const { files, newer } = done.conflict;
    const words = `${shortId(step.id)} cannot be undone alone: ${files.join(', ')} changed since in ${newer.map(shortId).join(', ')}. Undo those first, or use --just-this.`;
    // Code 2 sets a conflict apart from a success with 0; the JSON form carries the whole result,
    // with the files and the newer steps.
    return tell(done, words, 2);
  }
  return tell(
    { ok: true, entry: done.step },
    done.step ? `Undid ${shortId(step.id)}: ${step.label}` : 'Nothing to undo.',
  );
}

/** Of this conversation: another agent may work in the project at the same time. */
function lastOwn(jobs: readonly JobRecord[], { projectPath, sessionId }: JobRecord, steps: readonly HistoryStep[]) {
  // A job without a session id owns nothing, or it would match other jobs that have none either.
  // Jobs that left no history entry add only undefined, which equals no step's id.
  const own = new Set(
    jobs
      .filter((job) => job.projectPath === projectPath && sessionId && job.sessionId === sessionId)
      .map((job) => job.historyEntryId),
  );
  const { stands } = standingOf(steps);
  return steps.findLast((step) => own.has(step.id) && stands.has(step.id));
}
