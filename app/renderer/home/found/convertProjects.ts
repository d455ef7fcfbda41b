import type { FoundProjects } from '@vantora/studio-contracts/projects/projectRecords.ts';
import type { JobState } from '@vantora/studio-contracts/runs/jobState.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { requestAgent } from '../../composer/agents/agentChoice.ts';
import { agentForSend, SendCancelled } from '../../composer/connect/connectAgent.ts';
import { startRun } from '../../composer/send/startRun.ts';
import { openRecent } from '../../frame/project/openRecent.ts';
import { refreshProjects } from '../../frame/project/recentProjects.ts';
import { failureSentence } from '../../frame/reports.ts';
import { useJobStates } from '../../runs/projectRuns.ts';
import { useFound } from './foundStore.ts';

/** A project of Remotion, which an agent can port. */
export type ForeignProject = FoundProjects['remotion'][number];

type Conversion =
  | { at: 'preparing' }
  /** `job`: the agent's run in the new project. */
  | { at: 'run'; project: Folder; job: string }
  | { at: 'failed'; why: string };

interface Conversions {
  /** By the folder of the project that is ported. */
  conversions: Readonly<Record<Folder, Conversion>>;
  /** Why none could be begun. */
  problem: string;
  /** The agent or the person is being asked. */
  asking: boolean;
}

export const useConversions = create<Conversions>(() => ({ conversions: {}, problem: '', asking: false }));

const keep = (source: Folder, conversion: Conversion) =>
  useConversions.setState(({ conversions }) => ({ conversions: { ...conversions, [source]: conversion } }));

interface ConversionNow {
  state?: 'preparing' | 'converting' | 'done' | 'failed';
  /** The new one, once its agent has been asked. */
  project?: Folder;
  why?: string;
}

const ends: Partial<Record<JobState, ConversionNow>> = {
  done: { state: 'done' },
  failed: { state: 'failed', why: 'The conversion run failed. Open the project to see why.' },
  stopped: { state: 'failed', why: 'The conversion run was stopped. Open the project to go on.' },
};

/** How the conversion of a project stands; without a state while there is none. */
export function useConversion(source: Folder): ConversionNow {
  const conversion = useConversions(({ conversions }) => conversions[source]);
  const [job] = useJobStates(conversion?.at === 'run' ? [conversion.job] : []);
  if (conversion?.at === 'run') {
    return { ...((job && ends[job]) ?? { state: 'converting' }), project: conversion.project };
  }
  return conversion ? { state: conversion.at, ...('why' in conversion && { why: conversion.why }) } : {};
}

/** Its name is a stranger's: it must not become a sentence of the instruction. */
export function portingInstruction(name: string): string {
  const plain = name.replaceAll(/["“”„«»\p{C}\p{Zl}\p{Zp}]+/gu, ' ').trim();
  return [
    `Port the Remotion project in remotion-src/ (a copy of "${plain}") into this Vantora project with /remotion-to-vantora.`,
    'Work only inside this project; the copy is yours to install, edit and render.',
    'The remotion-to-vantora skill in .claude/skills is already current: skip its step that updates skills with `vantora skills update`.',
  ].join('\n');
}

/** Makes a project with a copy of each, and has the chosen agent port it there. */
export async function convertProjects(chosen: readonly ForeignProject[]): Promise<void> {
  if (useConversions.getState().asking) return;
  useConversions.setState({ problem: '', asking: true });
  let confirmed: readonly ForeignProject[] = [];
  let agent: ReturnType<typeof requestAgent>;
  try {
    await agentForSend(null);
    agent = requestAgent(null);
  } catch (failure) {
    const problem =
      failure instanceof SendCancelled ? '' : failureSentence(failure, 'Choose a ready agent before converting.');
    return useConversions.setState({ problem, asking: false });
  }
  try {
    const folders = await desktop.projects.confirmFound(chosen.map(({ sourcePath }) => sourcePath));
    confirmed = chosen.filter(({ sourcePath }) => folders.includes(sourcePath));
  } catch (failure) {
    console.warn('Could not confirm Remotion projects', failure);
    const problem = "Couldn't import these projects. Search again or choose the folders to import.";
    return useConversions.setState({ problem });
  } finally {
    useConversions.setState({ asking: false });
  }
  // One after another: each copies a whole folder.
  for (const project of confirmed) keep(project.sourcePath, { at: 'preparing' });
  for (const project of confirmed) await convert(project, agent, confirmed.length === 1);
}

async function convert({ name, sourcePath }: ForeignProject, agent: ReturnType<typeof requestAgent>, opens: boolean) {
  try {
    const made = await desktop.projects.create(name, { convertFrom: sourcePath });
    const job = await startRun({
      project: made.path,
      engine: agent.engine,
      instruction: portingInstruction(name),
      target: null,
      details: { ...agent.pick },
    });
    keep(sourcePath, { at: 'run', project: made.path, job });
    await refreshProjects();
    if (opens && (await openRecent(made, { onError: (why) => useConversions.setState({ problem: why }) })))
      useFound.setState({ isOpen: false });
  } catch (failure) {
    keep(sourcePath, { at: 'failed', why: failureSentence(failure) });
  }
}
