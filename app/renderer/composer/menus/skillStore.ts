import type { SkillRow } from '@vantora/studio-contracts/agents/engineList.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { failureSentence } from '../../frame/reports.ts';

interface Skills {
  state: 'loading' | 'ready' | 'failed';
  /** The app's own, which are always on. */
  app: string[];
  appState: 'ready' | 'failed';
  /** Kinds of films that the app knows; on when picked. */
  formats: SkillRow[];
  workflows: SkillRow[];
  /** The person's own, for this agent; on when picked. */
  yours: SkillRow[];
}

const none: Skills = { state: 'loading', app: [], appState: 'ready', formats: [], workflows: [], yours: [] };
export const useSkills = create<Skills>(() => none);

export const pickedCount = ({ formats, workflows, yours }: Skills): number =>
  [...formats, ...workflows, ...yours].filter(({ on }) => on).length;

let latest = '';

/** Without a project: those that a new one could have. */
export async function readSkills(project: Folder | null, engine: string): Promise<void> {
  const asked = `${project}\0${engine}`;
  if (latest !== asked) useSkills.setState(none);
  latest = asked;
  try {
    const lists = await desktop.agent.skills(project, engine || undefined);
    if (latest === asked) useSkills.setState({ ...lists, state: 'ready' });
  } catch (failure) {
    console.warn('[skills]', failure);
    if (latest === asked) useSkills.setState({ state: 'failed' });
  }
}

/** Shown at once; what could not be kept goes back, with the reason. */
export async function setSkills(project: Folder, engine: string, ids: readonly string[], on: boolean): Promise<void> {
  const mark = (rows: SkillRow[]) => rows.map((row) => (ids.includes(row.id) ? { ...row, on } : row));
  useSkills.setState(({ formats, workflows, yours }) => ({
    formats: mark(formats),
    workflows: mark(workflows),
    yours: mark(yours),
  }));
  try {
    for (const id of ids) await desktop.agent.setSkill(project, id, on, engine);
  } catch (failure) {
    noticeChannel('agent').showNotice(failureSentence(failure), 'error');
    await readSkills(project, engine);
  }
}

/** "product-launch" is written "Product launch". */
export function skillTitle(name: string): string {
  const words = name
    .replaceAll(/[-_]+/g, ' ')
    .replace(/\bvantora\b/, 'Vantora')
    .trim();
  return words.charAt(0).toUpperCase() + words.slice(1);
}
