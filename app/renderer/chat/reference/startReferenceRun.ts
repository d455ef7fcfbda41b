import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readAgents, requestAgent } from '../../composer/agents/agentChoice.ts';
import { isAgentReady, SendCancelled } from '../../composer/connect/connectAgent.ts';
import { sendToProjectChat } from '../../composer/send/sendRequest.ts';
import { currentProject } from '../../frame/project/projectSession.ts';
import { failureSentence } from '../../frame/reports.ts';
import { limitLine } from '../head/usageLines.ts';
import { rowOfFile } from '../../composer/staged/stagedEditRow.ts';
import { referenceOf, type ReferenceState } from '../../composer/references/referenceState.ts';

const usualSkill = 'viral-clone';
const underWay = new Set<Folder>();

/** Sends the first request of a film that follows a reference video, once. Whatever comes of it is in its record. */
export async function startReferenceVideoRun({
  createdAt,
  name,
  path,
}: Pick<RecentProject, 'path' | 'name' | 'createdAt'>) {
  const store = referenceOf(path);
  const plan = store.getState();
  if (createdAt === undefined || !plan.video || plan.started || underWay.has(path)) return;
  underWay.add(path);
  store.setState({ failure: null });
  try {
    // The person has closed the way to an agent: the step stays, and waits for their press.
    if (!(await isAgentReady(path))) return store.setState({ carried: true });
    const { engine } = requestAgent(path);
    const skill = (await desktop.agent.skills(path, engine)).workflows.find(
      (one) => one.name === (plan.skill ?? usualSkill),
    );
    if (skill) await desktop.agent.setSkill(path, skill.id, true, engine);
    if (currentProject()?.path !== path) throw new Error("Open this project's chat to start.");
    store.setState({ started: true });
    const followed = { ...rowOfFile(plan.video.path), instruction: `The reference: ${plan.video.path}` };
    store.setState({
      runId: await sendToProjectChat(path, requestWords(name, plan), {
        ...{ rows: [followed], files: plan.files, folders: plan.folders, shown: plan.words ?? '' },
      }),
    });
  } catch (failure) {
    const isCalledOff = failure instanceof SendCancelled;
    store.setState({ started: false, ...(isCalledOff ? { carried: true } : { failure: failureSentence(failure) }) });
  } finally {
    underWay.delete(path);
  }
}

/** What the person has settled beside their words. */
export function settledWords({ answers = {}, planned = [], setup }: ReferenceState): { setup: string; said: string } {
  const said = planned.flatMap(({ id, question }) => (answers[id] ? `- ${question} ${answers[id].join(', ')}` : []));
  return { setup: setup ?? '', said: said.length > 0 ? `I was asked:\n${said.join('\n')}` : '' };
}

function requestWords(name: string, state: ReferenceState): string {
  const { brand, video, words } = state;
  const { said, setup } = settledWords(state);
  return [
    `Make “${name}” the way the reference video ${video!.path} is made${brand ? `, in the brand “${brand.name}”` : ''}.`,
    setup,
    words,
    said,
    'Decide everything else yourself.',
  ]
    .filter(Boolean)
    .join('\n\n');
}

/** From here on a long run may not come through. */
const LOW_PERCENT = 85;

/** A warning before a long run; null when there is nothing to say, or nothing can be found out. */
export async function referenceVideoLimitNote(): Promise<string | null> {
  try {
    const row = (await readAgents()).find(({ selected }) => selected);
    const usage = row && !row.custom ? (await desktop.agent.usageLimits())[row.id] : undefined;
    const low = usage?.windows.find(
      ({ resetsAt = Infinity, usedPercent }) => usedPercent >= LOW_PERCENT && resetsAt > Date.now(),
    );
    const phrase =
      (usage && limitLine(usage)) ?? (low && `${Math.round(low.usedPercent)}% of the ${low.label} limit is used`);
    if (!phrase) return null;
    return `${row!.label}: ${phrase}. A reference video can run an hour or more and stops if the limit runs out. Switch agent at the top of the chat, or start anyway.`;
  } catch {
    return null;
  }
}
