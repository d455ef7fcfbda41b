import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect } from 'react';
import { create } from 'zustand';
import { engineInUse, useAgentChoice } from '../composer/agents/agentChoice.ts';
import { shortName } from '../composer/agents/shortName.ts';
import { agentForSend, SendCancelled } from '../composer/connect/connectAgent.ts';
import { sendChatRequest } from '../composer/send/sendRequest.ts';
import { refreshProjects } from '../frame/project/recentProjects.ts';
import { failureSentence } from '../frame/reports.ts';
import { useJobStates } from '../runs/projectRuns.ts';
import { readRecord } from './kitRecords.ts';
import { showChanged } from './kitStore.ts';

interface Fill {
  agent: string;
  /** Nothing until the request is on its way. */
  jobId?: string;
  failure?: string;
}

/** Agents that fill a kit, by the kit's id. */
const useFills = create<Readonly<Record<string, Fill>>>(() => ({}));
const put = (kitId: string, fill: Fill) => useFills.setState({ [kitId]: fill });

const request =
  'Fill this brand kit from its context files: add the colours with their jobs, the text styles, the logos, the voice and the rules that they name. Take exact values where there are some, invent nothing, and ask before you change what is there already.';

/** Has an agent read what is in a kit, in a project of its own; nothing happens when the person calls it off. */
export async function fillKitWithAgent(kitId: string, name: string): Promise<void> {
  let project: Folder | undefined;
  try {
    await agentForSend(null);
    const engine = engineInUse(useAgentChoice.getState(), null);
    if (!engine) throw new Error('Choose a ready agent before filling the kit.');
    put(kitId, { agent: shortName(engine.label) });
    project = (await desktop.projects.create(name)).path;
    await desktop.brandKits.pick(project, kitId);
    const jobId = await sendChatRequest({ project, words: request, more: { brandKit: kitId } });
    put(kitId, { agent: shortName(engine.label), jobId });
    void refreshProjects();
  } catch (failure) {
    // The project was made for this alone.
    if (project && 'trash' in desktop.projects) await desktop.projects.trash([project]).catch(console.warn);
    if (failure instanceof SendCancelled) {
      const { [kitId]: _over, ...others } = useFills.getState();
      useFills.setState(others, true);
    } else put(kitId, { agent: '', failure: failureSentence(failure) });
  }
}

/** `said`: how it goes, in a few words. */
type FillState = { at: 'running'; said: string } | { at: 'done' } | { at: 'failed'; failure: string };

export function useFill(kitId: string): FillState | undefined {
  const fill = useFills((fills) => fills[kitId]);
  const [state] = useJobStates(fill?.jobId ? [fill.jobId] : []);
  const isOver = state === 'done' || state === 'failed' || state === 'stopped';
  useEffect(() => {
    // What the agent has put in is there for all to see.
    if (isOver) readRecord(kitId).then(showChanged, () => undefined);
  }, [isOver, kitId]);
  if (!fill) return undefined;
  if (fill.failure) return { at: 'failed', failure: fill.failure };
  if (!isOver) {
    const said =
      state === 'asking' ? `${fill.agent} has a question in its project` : `${fill.agent} is filling your kit`;
    return { at: 'running', said };
  }
  return state === 'done'
    ? { at: 'done' }
    : { at: 'failed', failure: `${fill.agent} stopped before the kit was full.` };
}
