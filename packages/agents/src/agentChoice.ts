import { folderIdentity } from '@vantora/system/files/findMovedFolder.ts';
import type { EnginePick } from '@vantora/studio-contracts/agents/engineList.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { withFileLock } from '@vantora/system/locks/withFileLock.ts';
import { randomUUID } from 'node:crypto';
import type { CustomEngine } from './customEngine.ts';

export interface AgentChoice {
  /** The agent that works when a request names none. */
  engine?: string;
  picks: Record<string, EnginePick>;
  /** Without asking: what each agent's own safety check allows, or everything. */
  access: 'auto' | 'full';
  /** Agents that the person has added. */
  own: CustomEngine[];
  /** The agent that was chosen in a project, by what names its folder wherever that is moved. */
  projects: Record<string, string>;
  /** Projects in which a request waits for a usage limit to end. */
  held: Folder[];
  /** A request was sent on this computer before. */
  hasSent?: true;
  /** The secret by which this computer knows its own runs in a project's log. */
  computer?: string;
}

/** What the person chose about agents, for all projects. */
export function createAgentChoice(file: string) {
  async function read(): Promise<AgentChoice> {
    const saved = (await readKept(file, {})) as Partial<AgentChoice>;
    const { access, computer, engine, hasSent, held, own, picks, projects } = saved;
    return {
      access: access === 'full' ? 'full' : 'auto',
      projects: typeof projects === 'object' && projects !== null ? projects : {},
      held: Array.isArray(held) ? held : [],
      own: Array.isArray(own) ? own : [],
      picks: typeof picks === 'object' && picks !== null ? picks : {},
      ...(typeof engine === 'string' && { engine }),
      ...(typeof computer === 'string' && { computer }),
      ...(hasSent === true && { hasSent }),
    };
  }

  const change = (to: (choice: AgentChoice) => AgentChoice): Promise<AgentChoice> =>
    withFileLock(file, async () => {
      const choice = to(await read());
      await writeKept(file, choice, { mode: 0o600 });
      return choice;
    });

  async function nameComputer(): Promise<string> {
    const known = (await read()).computer;
    if (known) return known;
    const computer = randomUUID();
    return (await change((choice) => ({ computer, ...choice }))).computer ?? computer;
  }

  let computer: Promise<string> | undefined;
  return {
    read,
    change,
    computer: () => (computer ??= nameComputer()),
    /** After every choice that was made before it was asked. */
    async pickIn(project: Folder): Promise<string | undefined> {
      const [id = '', { projects }] = await Promise.all([folderIdentity(project), withFileLock(file, read)]);
      return typeof projects[id] === 'string' ? projects[id] : undefined;
    },
    /**
     * `expected`: what the caller took the choice to be. Where the person has chosen otherwise since, nothing changes.
     */
    async setPickIn(project: Folder, engine: string, expected?: { engine: string | undefined }): Promise<void> {
      const id = await folderIdentity(project);
      if (!id) return;
      await change((choice) =>
        expected && choice.projects[id] !== expected.engine
          ? choice
          : { ...choice, projects: { ...choice.projects, [id]: engine } },
      );
    },
  };
}

export type AgentChoices = ReturnType<typeof createAgentChoice>;
