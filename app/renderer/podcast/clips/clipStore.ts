import type { EpisodeSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { PodcastClip } from '@vantora/studio-contracts/podcast/episode.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { failureSentence } from '../../frame/reports.ts';

interface Clips {
  clips: readonly PodcastClip[];
  /** `waiting`: somebody else is reading the cut already. */
  planning: 'none' | 'planning' | 'stopping' | 'waiting';
  /** Whether a model has picked them; undefined before the first reading. */
  byModel?: boolean;
  problem: string | null;
  /** Pages of their own are being made for so many. */
  making: number;
}

const none: Clips = { clips: [], planning: 'none', problem: null, making: 0 };

const useAll = create<Record<Folder, Clips | undefined>>(() => ({}));

const clipsOf = (project: Folder): Clips => useAll.getState()[project] ?? none;
const change = (project: Folder, to: Partial<Clips>) => useAll.setState({ [project]: { ...clipsOf(project), ...to } });

export const useClips = (project: Folder): Clips => useAll((all) => all[project] ?? none);

export async function readClips(project: Folder): Promise<void> {
  const clips = await desktop.podcast.clips(project).catch((failure: unknown) => {
    console.warn('[podcast] clips not read:', failure);
    return null;
  });
  if (clips) change(project, { clips });
}

/** Has the cut read for moments that stand on their own. */
export async function planClips(project: Folder): Promise<void> {
  if (['planning', 'stopping'].includes(clipsOf(project).planning)) return;
  change(project, { planning: 'planning', problem: null });
  const answer = await desktop.podcast
    .planClips(project)
    .catch((failure: unknown) => ({ ok: false, error: failureSentence(failure), code: undefined }) as const);
  if (answer.ok) {
    change(project, { clips: answer.clips, byModel: answer.planned, planning: 'none' });
    return readClips(project);
  }
  const isTaken = answer.code === 'planning' && clipsOf(project).planning === 'planning';
  change(project, {
    planning: isTaken ? 'waiting' : 'none',
    problem: isTaken || answer.code === 'stopped' ? null : answer.error,
  });
}

export function stopPlanning(project: Folder): void {
  change(project, { planning: 'stopping' });
  void desktop.podcast.cancelPlanClips(project).catch(() => undefined);
}

/** Whoever else has read the cut may have found clips by now. */
export function stopWaiting(project: Folder): void {
  change(project, { planning: 'none' });
  void readClips(project);
}

/** A clip of a stretch that the person has marked. */
export async function makeClipOf(project: Folder, stretch: EpisodeSpan) {
  const answer = await desktop.podcast.makeClip(project, stretch);
  if (answer.ok) await readClips(project);
  return answer;
}

interface ClipLook {
  titleStyle?: string;
  captions?: Record<string, unknown> | null;
}

/** Makes each of these clips a version of the project, one after another. */
export async function makeClipVersions(project: Folder, ids: readonly string[], look: ClipLook = {}): Promise<void> {
  if (clipsOf(project).making > 0 || ids.length === 0) return;
  const failures: string[] = [];
  for (const [index, id] of ids.entries()) {
    change(project, { making: ids.length - index, problem: null });
    const made = await desktop.podcast
      .clipVersion(project, id, look)
      .catch((failure: unknown) => ({ ok: false, error: failureSentence(failure) }) as const);
    if (!made.ok) failures.push(made.error);
  }
  const [first] = failures;
  const isNone = failures.length === ids.length;
  const told =
    first === undefined || isNone ? first : `${failures.length} of ${ids.length} clips were not made: ${first}`;
  change(project, { making: 0, problem: told ?? null });
}
