/*
 * Carries the settings of one episode over to the next through a single kept record.
 * `saveLastSettings` gathers them from a project's plan and camera labels and writes them as they
 * are; `readLastSettings` takes nothing in the record for granted and checks each value when it is
 * read.
 */
import { productionSettings, silenceSettingOf } from '@vantora/studio-contracts/podcast/cutSettings.data.ts';
import { cutStyleOf } from '@vantora/studio-contracts/podcast/cutStyles.data.ts';
import type { EpisodeSettings } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import type { Seat } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import { isSpeakerColor, isSpeakerStyle } from '@vantora/studio-contracts/podcast/speakerCaptions.data.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { readKept, writeKept } from '@vantora/system/files/keptRecord.ts';
import { mostPeople, plainName } from '../people/nameCameras.ts';
import { readCameraRecord } from '../session/cameraRecord.ts';
import { readPlan } from '../episode/readEpisode.ts';
import { fillerSettingOf } from './planCuts.ts';

/**
 * `noise` and `production` can each hold one value only; when they are absent, the setting was
 * another or was not known.
 */
export interface LastSettings extends Pick<EpisodeSettings, 'style' | 'silence' | 'fillers'> {
  noise?: 'clean';
  production?: 'keep';
  captionStyles: Record<Seat, string>;
  captionColors: Record<Seat, string>;
  people: string[];
}

/** How the last episode was made, in whatever project: the next one can begin with it. Null before the first. */
export async function readLastSettings(file: string): Promise<LastSettings | null> {
  const { episode, captionStyles, captionColors, people } = (await readKept(file, {})) as Record<string, unknown>;
  const { style, silence, fillers, noise, production } = (episode ?? {}) as Record<string, unknown>;
  // Style and silence are the two it cannot do without: if either is missing or no longer known,
  // the whole record counts as none.
  if (!cutStyleOf(String(style)) || !silenceSettingOf(String(silence))) return null;
  // Keeps entries whose key is a single digit from 0 to 7 and whose value is known; a seat "9" or
  // an unknown style is dropped without spoiling the rest.
  const known = (values: unknown, isKnown: (value: unknown) => value is string) =>
    Object.fromEntries(
      Object.entries(values ?? {}).filter(([seat, value]) => /^[0-7]$/.test(seat) && isKnown(value)),
    ) as Record<Seat, string>;
  // A name that is not text becomes an empty one instead of being removed, so the names behind it
  // keep their places.
  return {
    style: style as string,
    silence: silence as string,
    fillers: fillerSettingOf(fillers),
    ...(noise === 'clean' && { noise }),
    ...(production === ('keep' satisfies keyof typeof productionSettings) && { production: 'keep' }),
    captionStyles: known(captionStyles, isSpeakerStyle),
    captionColors: known(captionColors, isSpeakerColor),
    people: (Array.isArray(people) ? people : [])
      .slice(0, mostPeople)
      .map((name: unknown) => (typeof name === 'string' ? plainName(name) : '')),
  };
}

/** Nothing for a project without an episode. */
export async function saveLastSettings(file: string, project: Folder): Promise<void> {
  const [plan, cameras] = await Promise.all([readPlan(project), readCameraRecord(project)]);
  // Returning before the write leaves the settings of an earlier episode in place.
  if (!plan) return;
  const { style, silence, fillers, noise, production } = plan;
  // Without a camera record or labels, the captions and people are saved empty, and the episode's
  // settings are still kept.
  const { captionColors = {}, captionStyles = {}, people = [] } = cameras?.labels ?? {};
  await writeKept(file, {
    schema: 1,
    project,
    episode: {
      ...{ style, silence, fillers },
      ...(noise === 'clean' && { noise }),
      ...(production === 'keep' && { production }),
    },
    ...{ captionStyles, captionColors, people },
  });
}
