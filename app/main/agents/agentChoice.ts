import type { CustomEngine } from '@vantora/agent-runtime/agents/customEngine.ts';
import type { EnginePick } from '@vantora/studio-contracts/agents/engineList.ts';
import { readJsonOr, writeJson } from '@vantora/system/files/jsonFile.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { randomUUID } from 'node:crypto';

export interface AgentChoice {
  /** The agent that works when a request names none. */
  engine?: string;
  picks: Record<string, EnginePick>;
  /** Without asking: what each agent's own safety check allows, or everything. */
  access: 'auto' | 'full';
  /** Agents that the person has added. */
  own: CustomEngine[];
  /** By which a project's own log knows this computer again. */
  computer?: string;
}

/** What the person chose about agents, for all projects. */
export function createAgentChoice(file: string) {
  async function read(): Promise<AgentChoice> {
    const { access, computer, engine, own, picks } = (await readJsonOr(file, {})) as Partial<AgentChoice>;
    return {
      access: access === 'full' ? 'full' : 'auto',
      own: Array.isArray(own) ? own : [],
      picks: typeof picks === 'object' && picks !== null ? picks : {},
      ...(typeof engine === 'string' && { engine }),
      ...(typeof computer === 'string' && { computer }),
    };
  }

  const change = (to: (choice: AgentChoice) => AgentChoice): Promise<AgentChoice> =>
    withFileLock(file, async () => {
      const choice = to(await read());
      await writeJson(file, choice);
      return choice;
    });

  async function nameComputer(): Promise<string> {
    const known = (await read()).computer;
    if (known) return known;
    const computer = randomUUID();
    return (await change((choice) => ({ computer, ...choice }))).computer ?? computer;
  }

  let computer: Promise<string> | undefined;
  return { read, change, computer: () => (computer ??= nameComputer()) };
}
