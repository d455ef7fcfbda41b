import { engineLabel } from '@vantora/agents/engines.ts';
import type { RunGuides } from '@vantora/agents/skills/runGuides.ts';
import { runSkillTexts } from '@vantora/agents/skills/runSkillTexts.ts';
import { basename } from 'node:path';

import type { Conversation } from '../conversation.ts';
import type { JobRecord } from '../jobRecord.ts';
import { reviewNote } from '../reviewResults.ts';
import { attachedFiles, holds, runFolders } from '../runFolders.ts';
import { handOverBlock, terminalTurns } from '../sessions/handOver.ts';
import { sessionFoldersOf } from '../sessions/sessionFiles.ts';
import { describeFiles } from './attachmentFacts.ts';
import { buildPrompt, replacedNote } from './buildPrompt.ts';
import { readProject } from './projectSummary.ts';
import type { Pointing } from './targetParts.ts';
import { type NamedSkill, withSkillMentions } from './skillMentions.ts';

export interface PromptParts {
  conversation: Conversation;
  guides?: RunGuides & { named?: readonly NamedSkill[] };
  /** All jobs, for the words of a message that this one replaces. */
  jobs: readonly JobRecord[];
  /** The variables of the person's terminal: they tell where agents keep what was said in one. */
  terminal: () => Promise<NodeJS.ProcessEnv>;
  /** What other concerns know about the request: transcripts, footage, referenced films. */
  contextFor?: (job: JobRecord) => Promise<string[]>;
}

/** All that an agent reads of a request in its first turn. */
export async function composeRunPrompt(job: JobRecord, parts: PromptParts): Promise<string> {
  const { conversation, guides, jobs, contextFor } = parts;
  const { attachments = [], engine, instruction, kind, projectPath, replaces = [] } = job;
  const isOnboarding = kind === 'onboarding';
  const [project, files, earlier, more] = await Promise.all([
    readProject(projectPath),
    describeFiles(projectPath, attachedFiles(attachments)),
    earlierText(job, parts),
    isOnboarding ? [] : contextFor?.(job),
  ]);
  const named = job.own.request.program || isOnboarding ? [] : (guides?.named ?? []);
  const mentioned = withSkillMentions(instruction, engine, named);
  if (mentioned.skills.length) job.own.conversation.skillsNamed = mentioned.skills;
  const wanted = { mentioned: mentioned.skills, isFirst: !conversation.resume };
  const skillTexts = guides && !job.own.request.apart ? await runSkillTexts(engine, guides, wanted) : '';
  const size = job.moment === undefined && job.still ? { ...job.still, still: job.still } : project.size;
  const prompt = buildPrompt(mentioned.text, {
    ...job,
    ...pointingOfComments(job),
    ...(isOnboarding && { mode: 'onboarding' }),
    frame: size && { ...size, ...(job.scene && { scene: job.scene }) },
    steerPlayheads: job.own.request.steerPlayheads,
    files,
    readOnly: runFolders(projectPath, attachments, job.access).readOnlyDirs.filter(
      (folder) => !holds(projectPath, folder),
    ),
    repos: attachments.filter((one) => one.kind === 'repo').map(({ name, path }) => name ?? basename(path)),
    threadIds: kind === 'comment' ? [] : job.threadIds,
    guides: guides?.picked,
    earlier,
    more: [reviewNote(job), ...(job.own.request.notes ?? []), ...(more ?? []), skillTexts],
    project: conversation.resume ? '' : project.summary,
  });
  if (!replaces.length) return prompt;
  const edited = jobs.find(({ id }) => id === replaces[0]);
  return `${prompt}\n\n${replacedNote(replaces.length, edited?.ask || edited?.instruction)}`;
}

/** Of several comments each tells its own moment. What was drawn is that of the one whose number the request has. */
function pointingOfComments({ kind, mark, moment, number, threadIds = [] }: JobRecord): Partial<Pointing> {
  if (kind !== 'comment' || threadIds.length < 2) return {};
  const gestures = mark && [{ label: `Comment #${number}`, target: null, mark, moment }];
  return { mark: undefined, moment: undefined, gestures };
}

/** What was said to other agents of the app, and to one in a terminal. */
async function earlierText(job: JobRecord, { conversation: { heard }, terminal: env }: PromptParts): Promise<string> {
  const terminal =
    job.kind === 'run'
      ? await terminalTurns(job.projectPath, job.chatStart?.at ?? 0, async () => sessionFoldersOf(await env()))
      : undefined;
  job.own.conversation.handoffRead = terminal?.read;
  const turns = [...heard, ...(terminal?.turns ?? [])];
  // The same agent in a terminal held another conversation than this one.
  const others = [
    ...heard.filter(({ engine, unheard }) => engine !== job.engine && !unheard),
    ...(terminal?.turns ?? []),
  ];
  const names = [...new Set(others.map(({ engine }) => engineLabel(engine)))];
  if (names.length) job.notice ??= `Picked up the conversation from ${names.join(' and ')}.`;
  return handOverBlock(turns);
}
