import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import { useEffect } from 'react';
import { create } from 'zustand';
import { failureSentence } from '../../frame/reports.ts';
import { readAgents } from './agentChoice.ts';

type Answer = Awaited<ReturnType<typeof desktop.agent.updateAgent>>;
export type UpdateFailure = Extract<Answer, { ok: false }>;

interface AgentUpdate {
  running?: boolean;
  failure?: UpdateFailure | undefined;
  /** The version that is installed when there is a newer one. */
  behind?: { than: string; latest?: string | undefined } | undefined;
}

/** One update of an agent, whoever shows it. */
const useUpdates = create<Record<string, AgentUpdate>>(() => ({}));

const put = (engine: string, change: AgentUpdate) =>
  useUpdates.setState((all) => ({ [engine]: { ...all[engine], ...change } }));

/** Versions that the maker has been asked about since the page was opened. */
const asked = new Set<string>();

async function lookForNewer(engine: string, version: string) {
  if (asked.has(`${engine} ${version}`)) return;
  asked.add(`${engine} ${version}`);
  try {
    const { version: found } = await desktop.agent.updateOffer(engine);
    if (found?.behind) put(engine, { behind: { than: version, latest: found.latest } });
  } catch (failure) {
    asked.delete(`${engine} ${version}`);
    console.warn('[agents] no word of updates:', failure);
  }
}

/** Nothing for an agent that has nothing newer, unless only a new one would start again. */
export function useAgentUpdate({
  custom,
  id,
  startCrashed,
  version,
}: Pick<EngineRow, 'custom' | 'id' | 'startCrashed' | 'version'>) {
  const update = useUpdates((all) => all[id]);
  useEffect(() => {
    if (!custom && version) void lookForNewer(id, version);
  }, [custom, id, version]);
  const { behind, failure, running = false } = update ?? {};
  const isBehind = behind !== undefined && behind.than === version;
  return running || isBehind || startCrashed
    ? { running, failure, latest: isBehind ? behind.latest : undefined }
    : undefined;
}

/** Wherever on the page it was begun. */
export const useIsUpdating = (engine: string): boolean => useUpdates((all) => all[engine]?.running === true);

/** Renews an agent's program. */
export async function renewAgent(engine: string): Promise<Answer> {
  put(engine, { running: true, failure: undefined });
  try {
    const answer = await desktop.agent.updateAgent(engine);
    await readAgents();
    put(engine, answer.ok ? { behind: undefined } : { failure: answer });
    return answer;
  } catch (failure) {
    const refused: UpdateFailure = { ok: false, kind: 'refused', message: failureSentence(failure) };
    put(engine, { failure: refused });
    return refused;
  } finally {
    put(engine, { running: false });
  }
}
