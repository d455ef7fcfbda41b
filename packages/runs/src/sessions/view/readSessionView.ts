/*
 * Gathers what a session view needs and has it built, for Claude sessions from files and for
 * hosted ones from a session already in memory. Both paths end in the same view builder and then
 * add the session's logged judgements. An unknown session or subagent is refused before any
 * records are read.
 */
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { SessionView } from '@vantora/studio-contracts/runs/sessionView.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { dirname, join } from 'node:path';

import { sessionJudgements, withJudgements } from '../../trace/judgementLog.ts';
import { appendedPrompts } from '../../trace/traceFolder.ts';
import { findClaudeSession, namesIn, readRecords, type SessionFolders } from '../sessionFiles.ts';
import { attributionRecords } from './attribution.ts';
import { buildSessionView } from './buildSessionView.ts';
import { type QuorSession, quorRecords } from './quorRecords.ts';

export interface AskedSession {
  folders: SessionFolders;
  project: Folder;
  id: string;
  agent: string | null;
}

export async function readClaudeSessionView({ folders, project, id, agent }: AskedSession): Promise<SessionView> {
  const file = await findClaudeSession(folders, id);
  if (!file) throw new Refusal('Unknown session.');
  const helpers = join(dirname(file), id, 'subagents');
  // Names that do not fit the pattern are passed over. The file to read is later built from a name
  // listed here, not from the requested agent.
  const known = (await namesIn(helpers)).flatMap((name) => /^([\w-]{1,100})\.jsonl$/.exec(name)?.[1] ?? []);
  const idOf = (name: string) => name.replace(/^agent-/, '');
  // The prefix is optional: agent-abc and abc both answer to abc. A null agent matches none, which
  // selects the session's own file.
  const helper = known.find((name) => idOf(name) === agent);
  if (agent !== null && !helper) throw new Refusal('Unknown subagent.');
  const [records, attribution, appended, judged] = await Promise.all([
    readRecords(helper ? join(helpers, `${helper}.jsonl`) : file),
    attributionRecords(project, 'claude', id),
    appendedPrompts(project),
    sessionJudgements(project, id),
  ]);
  // A helper's view lists no subagents of its own.
  const subagents = helper ? [] : known.map(idOf);
  return withJudgements(buildSessionView(records, { id, agent, attribution, appended, subagents }), judged);
}

export async function readQuorSessionView(project: Folder, session: QuorSession): Promise<SessionView> {
  const { id, injections: attribution } = session;
  const view = buildSessionView(quorRecords(session), { id, agent: null, attribution, appended: [], subagents: [] });
  return withJudgements(view, await sessionJudgements(project, id));
}
