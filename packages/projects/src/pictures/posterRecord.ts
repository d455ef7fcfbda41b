import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Epoch, Seconds } from '@vantora/studio-contracts/units.ts';

import type { RecentRecord } from '../list/recents.ts';

/** Raised when posters are made in another way; older ones are then made anew. */
const posterRule = 1;

export const POSTER_FILE = 'poster.jpg';
export const HOVER_FRAMES = 12;
/** They count from 1. */
export const hoverFileName = (number: number) => `hover-${number}.jpg`;
export const posterUrl = (id: string) => `/posters/${id}`;

export type PosterOutcome =
  | { at: 'made'; seconds: Seconds; hoverFrames: number }
  /** The film shows nothing, or nothing yet. One that is only heard has a length all the same. */
  | { at: 'empty'; seconds?: Seconds }
  | { at: 'failed' };

/** `madeFrom`: the newest change of the film when the capture began. Until it changes again, nothing is tried again. */
export function withPoster(record: RecentRecord, outcome: PosterOutcome, id: string, madeFrom: Epoch): RecentRecord {
  const { posterFailed: _failed, posterFailedAt: _at, posterHidden: _hidden, ...known } = record;
  if (outcome.at === 'failed') return { ...known, posterRule, posterFailed: true, posterFailedAt: madeFrom };
  if (outcome.at === 'empty') {
    const { posterPath: _path, durationSeconds: _seconds, hoverFrames: _frames, ...bare } = known;
    const length = outcome.seconds && { durationSeconds: outcome.seconds };
    return { ...bare, ...length, posterRule, posterHidden: true, posterFailedAt: madeFrom };
  }
  const { hoverFrames: _frames, ...kept } = known;
  const { seconds, hoverFrames } = outcome;
  return {
    ...kept,
    posterRule,
    posterPath: posterUrl(id),
    ...(seconds > 0 && { durationSeconds: seconds }),
    ...(hoverFrames > 0 && { hoverFrames }),
  };
}

/** Whether a project needs a new poster. */
export function isPosterStale(project: RecentProject): boolean {
  const { editedAt = 0, posterMtime = 0, posterFailedAt = 0, folderGone, folderSilent } = project;
  if (!editedAt || folderGone || folderSilent) return false;
  if (project.posterRule !== posterRule) return true;
  return editedAt > posterMtime && editedAt > posterFailedAt;
}
