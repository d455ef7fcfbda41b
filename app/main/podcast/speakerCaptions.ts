/*
 * Sets one field of the caption labels, by seat, for the people in a recording. The given value is
 * checked first, so a bad one never reaches the cameras. The change then goes through
 * changeCameras, with one callback that edits the labels and one that has the episodes redressed
 * for the new cameras.
 */
import { checkBySeat, noLabels, setBySeat } from '@vantora/podcast/people/nameCameras.ts';
import { isSpeakerColor, isSpeakerStyle } from '@vantora/studio-contracts/podcast/speakerCaptions.data.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { Host } from '../host.ts';
import { keepLastSettings } from './episodeHandlers.ts';
import { episodesOf } from './episodeService.ts';
import { podcastOf } from './podcastService.ts';

const fields = {
  captionStyles: { label: 'Caption styles', isKnown: isSpeakerStyle, kind: 'a caption style' },
  captionColors: { label: 'Caption colors', isKnown: isSpeakerColor, kind: 'a caption color' },
};

/** By seat, how that person's words look; the page shows it at once. */
export async function setSpeakerCaptions(host: Host, project: Folder, field: keyof typeof fields, given: unknown) {
  const { label, ...known } = fields[field];
  const changes = checkBySeat(given, known);
  const status = await podcastOf(host).changeCameras(
    project,
    label,
    (cameras) => {
      // Cameras may have no labels yet, and the next line reads a field of them.
      cameras.labels ??= noLabels();
      cameras.labels[field] = setBySeat(cameras.labels[field], changes);
    },
    (cameras) => episodesOf(host).redress(project, cameras),
  );
  // Reached only if changeCameras did not throw, so a failed change is not kept.
  keepLastSettings(host, project);
  return status;
}
