/*
 * Works out the settings for the next cut from three layers: the usual ones, those of the finished
 * episode, and what the person has picked since.
 */
import type { EpisodeSettings } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import { usualSettings } from '@vantora/studio-contracts/podcast/cutSettings.data.ts';
import { usualStyle } from '@vantora/studio-contracts/podcast/cutStyles.data.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { changePodcast, podcastOf, usePodcast } from '../podcastStore.ts';

/** How the next episode will be cut. `was`: how the one there is was; none before the first. */
export function useCutSettings(project: Folder): { settings: EpisodeSettings; was: EpisodeSettings | undefined } {
  const picks = usePodcast(project, (page) => page.picks);
  const episode = usePodcast(project, ({ status }) => (status?.state === 'done' ? status.episode : undefined));
  // An episode may lack noise or production; both then count as 'keep', so that `was` can be
  // compared field by field.
  const was = episode && {
    style: episode.style,
    silence: episode.silence,
    fillers: episode.fillers,
    noise: episode.noise ?? 'keep',
    production: episode.production ?? 'keep',
  };
  // Later spreads win: a picked style beats the episode's, which beats the usual one. An undefined
  // `was` adds nothing.
  return { settings: { style: usualStyle, ...usualSettings, ...was, ...picks }, was };
}

/**
 * Earlier picks are spread in first, so picking a silence leaves a picked style as it was.
 */
export const pickSettings = (project: Folder, picks: Partial<EpisodeSettings>): void =>
  changePodcast(project, { picks: { ...podcastOf(project).picks, ...picks } });
