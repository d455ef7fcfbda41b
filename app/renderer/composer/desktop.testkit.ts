import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import type { Desktop } from '@vantora/studio-contracts/bridge/desktop.ts';
import { useAgentChoice } from './agents/agentChoice.ts';

type Areas = { [Area in keyof Desktop]?: Desktop[Area] extends object ? Record<string, unknown> : Desktop[Area] };

const claude: EngineRow = {
  id: 'claude',
  label: 'Claude Code',
  state: 'ready',
  installed: true,
  runnable: true,
  selected: true,
};

/** A main process that answers only what a test names, and has an agent ready. Answers the usage records it gets. */
export function fakeDesktop(areas: Areas = {}): string[] {
  const records: string[] = [];
  const agent = {
    engines: async () => ({ rows: [claude] }),
    chatState: async () => ({ current: null }),
    ...areas.agent,
  };
  const usage = { reportUsageLine: (line: string) => records.push(line) };
  globalThis.desktop = { usage, ...areas, agent } as unknown as Desktop;
  useAgentChoice.setState({ engines: [claude], known: true });
  return records;
}
