/*
 * Carries the way the last episode was made over to another project. useLastSettings fetches it
 * once when the component mounts, and applyLastSettings writes it to a project step by step: the
 * cut, the caption looks, then the names.
 */
import type { Desktop } from '@vantora/studio-contracts/bridge/desktop.ts';
import type { EpisodeSettings } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import type { Seat } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useState } from 'react';
import { keepAnswer, type DoneStatus } from '../podcastStore.ts';
import { pickOf, seatCount } from '../who/cameraPicks.ts';
import { pickSettings } from './cutSettings.ts';

export type LastSettings = NonNullable<Awaited<ReturnType<Desktop['podcast']['lastSettings']>>>;

/** How the last episode was made, in whatever project; none before the first. */
export function useLastSettings(): LastSettings | undefined {
  const [last, setLast] = useState<LastSettings>();
  useEffect(() => {
    // An answer that comes after unmounting is dropped. A failed request leaves `last` undefined,
    // just as when there is no last episode.
    let isGone = false;
    desktop.podcast.lastSettings().then(
      (known) => isGone || setLast(known ?? undefined),
      () => undefined,
    );
    return () => {
      isGone = true;
    };
  }, []);
  return last;
}

/**
 * A missing production becomes 'cut' here, whereas useCutSettings reads a missing one on an
 * episode as 'keep'.
 */
export const settingsOf = ({ fillers, noise, production, silence, style }: LastSettings): EpisodeSettings => ({
  ...{ style, silence, fillers },
  noise: noise ?? 'keep',
  production: production ?? 'cut',
});

/** The same cut, the same captions for each place at the table, and the names where nobody has one yet. */
export async function applyLastSettings(project: Folder, status: DoneStatus, last: LastSettings): Promise<void> {
  pickSettings(project, settingsOf(last));
  const seats = seatCount(status);
  // Seats count from 0 and come as string keys. With two seats here, the looks of 0 and 1 stay and
  // that of 2 is left out.
  const here = (looks: Record<Seat, string>) =>
    Object.fromEntries(Object.entries(looks).filter(([seat]) => Number(seat) < seats));
  const [styles, colors] = [here(last.captionStyles), here(last.captionColors)];
  if (Object.keys(styles).length > 0) await keepAnswer(project, desktop.podcast.captionStyles(project, styles));
  if (Object.keys(colors).length > 0) await keepAnswer(project, desktop.podcast.captionColors(project, colors));
  const names = last.people.slice(0, seats);
  // One name that isn't blank is enough to leave the people here alone, so names already given are
  // not overwritten. Nothing is sent either when the last names are all empty.
  if (names.every((name) => !name) || status.people?.some((name) => name.trim())) return;
  // A camera without a pick is sent as null rather than left out, so each row has an entry.
  const picks = Object.fromEntries(status.rows.map((row) => [row.camera, pickOf(row) ?? null]));
  await keepAnswer(project, desktop.podcast.setPeople(project, names, picks));
}
