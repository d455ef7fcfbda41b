/*
 * Prepares a run of Antigravity and decides which commands a person may allow it. prepareAgy turns
 * down folders with starter files, then gathers plugins and picked skills in a private folder,
 * with a list of their paths. approvedAfter takes the command from the job that stopped and adds
 * it to the allowed ones once canApproveCommand agrees. commandWord stands apart and cuts a
 * command down to one known word for reports.
 */
import type { AgentJob, JobFacts } from '@vantora/studio-contracts/runs/agentJob.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { writeJson } from '@vantora/system/files/jsonFile.ts';
import { cp, lstat } from 'node:fs/promises';
import { basename, join, resolve } from 'node:path';

import { writableDirs } from '../commandLines/runOptions.ts';
import { agyStarters } from '../engineFacts.data.ts';
import { skillsIn } from '../skills/skillFile.ts';
import { type Launch, LaunchRefusal, type Prepared } from './launch.ts';

/** It can be given a folder only to write in, so it gets guides of its own. */
export async function prepareAgy({ options, privateFolder, project }: Launch): Promise<Prepared> {
  // Stands before the return for onboarding, so the folders are checked in that mode too, and
  // before anything is copied.
  await refuseStarters([project, ...writableDirs(options), ...(options.kitDirs ?? [])]);
  const { mode, pickedSkills = [], pluginDirs = [] } = options;
  if (mode === 'onboarding') return {};
  const guidesDir = await privateFolder('guides');
  const [paths, names] = [new Set<string>(), new Set<string>()];
  let { system } = options;
  for (const [index, plugin] of pluginDirs.entries()) {
    const skills = await skillsIn(join(plugin, 'skills'));
    if (!skills.length) continue;
    // Named by its index, so two plugins whose folders have the same name don't land in one copy.
    const copy = join(guidesDir, 'plugins', String(index));
    await cp(plugin, copy, { recursive: true });
    // The system prompt may name the plugin's original folder, but the agent is given the copy, so
    // the paths are rewritten.
    system = system?.replaceAll(plugin, copy);
    paths.add(`plugins/${index}/skills`);
    for (const { name } of skills) names.add(name);
  }
  // A picked skill is left out when a plugin has already brought one of that name.
  for (const { folder } of pickedSkills.filter(({ name }) => !names.has(name))) {
    // Links are followed, so the copy holds the files themselves and not links that lead out of
    // the folder.
    await cp(folder, join(guidesDir, 'yours', basename(folder)), { recursive: true, dereference: true });
    paths.add('yours');
  }
  const entries = [...paths].map((path) => ({ path }));
  if (entries.length) await writeJson(join(guidesDir, '.agents', 'skills.json'), { entries });
  // What its conversation has heard names the folder of an earlier turn, which is gone.
  return { options: { guidesDir, system, rulesHeld: false } };
}

async function refuseStarters(folders: readonly string[]): Promise<void> {
  for (const folder of folders) {
    for (const path of agyStarters) {
      // lstat looks at the link itself, so a link that leads nowhere still counts as present.
      if (!(await lstat(join(folder, path)).catch(() => undefined))) continue;
      throw new LaunchRefusal(
        `Antigravity can't work here: it would run what ${path} in ${basename(folder)} sets up, and it can't be told not to. Choose another agent for this project.`,
        { failureKind: 'agy-folder-starts' },
      );
    }
  }
}

/** A rule for a command allows all that begins with it, so only those that look and can do nothing else. */
export function canApproveCommand(command: string): boolean {
  const line = command.trim();
  // Bars what could chain, redirect or expand, as well as control and invisible characters. `ls
  // -la` passes, `ls; rm x` fails at the semicolon, and `lsof` fails below because a space or the
  // end must follow the word.
  const isPlain = !/[\p{Cc}\p{Cf}\p{Zl}\p{Zp}\p{Default_Ignorable_Code_Point}*?[\]{}()|&;<>$`]/u.test(line);
  return line.length <= 500 && isPlain && /^(?:ls|pwd|wc|du|which)(?: |$)/.test(line);
}

const knownCommands = new Set(
  'git npm npx pnpm yarn bun node python python3 pip pip3 ffmpeg ffprobe curl wget rm mv cp mkdir open vantora cargo make bash sh zsh pwsh powershell cmd ls cat find grep sed awk'.split(
    ' ',
  ),
);

/** All that is ever reported of a command. */
export function commandWord(command: string): string {
  // The gaps skip the whole match and the quote mark. `"C:\Tools\Git.EXE" status` gives the quoted
  // path, then `Git.EXE`, then `git`; lower case has to come before `.exe` is cut off. An empty or
  // unknown word becomes `other`.
  const [, , quoted, bare] = /^\s*(?:(["'])(.*?)\1|(\S+))/.exec(command) ?? [];
  const word = (quoted ?? bare ?? '')
    .split(/[\\/]/)
    .at(-1)!
    .toLowerCase()
    .replace(/\.exe$/, '');
  return knownCommands.has(word) ? word : 'other';
}

/** The commands that are allowed once the person has allowed the one at which this job stopped. */
export function approvedAfter(
  project: string,
  job: JobFacts | undefined,
  message: string,
  { approved = [], jobs }: { approved?: readonly string[]; jobs: readonly AgentJob[] },
): string[] {
  const command = job?.failure?.kind === 'needs-access' && job.failure.command;
  const isIts = job?.engine === 'agy' && resolve(job.projectPath) === resolve(project);
  if (!job || !command || !isIts || (job.ask ?? job.instruction) !== message) {
    throw new Refusal('Antigravity did not ask to run that command for this message.');
  }
  // Another job that started at the same moment or later makes this approval out of date; the job
  // itself is left out by its id.
  if (jobs.some(({ id, startedAt }) => id !== job.id && startedAt >= job.startedAt)) {
    throw new Refusal('This approval is for an earlier try. Send your message again to be asked.');
  }
  if (!canApproveCommand(command)) {
    throw new Refusal("This command can't be allowed, because a rule for it would allow far more. Use Full access.");
  }
  return [...approved, command.trim()];
}
