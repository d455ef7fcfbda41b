import { keptInside, StepRefused } from './stepRefusal.ts';
import type { StepProgress } from './stepFolder.ts';
import type { JobRecord } from '@vantora/runs/jobRecord.ts';
import type { StepAnswer, StepRequest } from '@vantora/studio-contracts/runs/stepFiles.ts';
import type { Options } from './stepNeighbours.ts';
import { join, resolve } from 'node:path';
import { parseArgs } from 'node:util';
import type { LintResult } from '@vantora/core/lint/finding.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { CommandRuns } from '../check/commandRuns.ts';
import type { TurnChecks } from '../check/turnChecks.ts';
import type { FilmAccess } from '../filmAccess.ts';
import type { AgentPreviews } from '../preview/agentPreviews.ts';

export interface StepParts {
  checks: Pick<TurnChecks, 'mark'>;
  commands: CommandRuns;
  lint: (project: Folder, signal: AbortSignal) => Promise<LintResult>;
  previews: Pick<AgentPreviews, 'look'>;
  films: Pick<FilmAccess, 'histories' | 'pictures'>;
}

/** A request that has passed the guards, with the turn that it belongs to. */
export interface Step extends StepRequest, StepProgress {
  job: JobRecord;
}

/** What stands behind a step's name. Options that it does not have are refused. */
export function readArguments<Given extends Options>(args: readonly string[], options: Given) {
  try {
    return parseArgs({ args: [...args], options, allowPositionals: true });
  } catch (cause) {
    throw new StepRefused('arguments', `${(cause as Error).message.split('. ')[0]}.`, { cause });
  }
}

/** A path as the agent wrote it, absolute; refused where it leaves the run's project and these other folders. */
export async function stepPath({ job, cwd }: Step, written: string, others: readonly string[] = []): Promise<string> {
  const { root, inner } = await keptInside([job.projectPath, ...others], resolve(cwd, written));
  return join(others.length > 0 ? root : job.projectPath, inner);
}

/** Each value stays with its option, whatever it begins with. */
export const optionWords = (values: Record<string, string | boolean | undefined>) =>
  Object.entries(values)
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => (value === true ? `--${name}` : `--${name}=${value}`));

export const answerWith = (text: string, code = 0): StepAnswer => ({ stdout: `${text}\n`, stderr: '', code });
