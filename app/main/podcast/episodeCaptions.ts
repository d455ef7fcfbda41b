/*
 * Gives an episode one caption look for all its speakers and keeps that look in the labels of the
 * camera record, where the next cut finds it. `setEpisodeCaptions` takes a person's pick and has
 * the page dressed anew in the same change. `keepEpisodeCaptions` is for a page that has already
 * been restyled: it writes nothing itself and hands back the record changes for the caller's step.
 */
import { filmPrint, readRows, recordText } from '@vantora/podcast/episode/readEpisode.ts';
import { noLabels } from '@vantora/podcast/people/nameCameras.ts';
import { records } from '@vantora/podcast/projectPaths.ts';
import { readCameraRecord } from '@vantora/podcast/session/cameraRecord.ts';
import type { FileWrite } from '@vantora/studio-contracts/history/write.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';
import { jsonText } from '@vantora/system/files/jsonFile.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { z } from 'zod';
import type { Host } from '../host.ts';
import { captionPartsOf } from '../words/captionService.ts';
import { episodesOf } from './episodeService.ts';
import { podcastOf } from './podcastService.ts';
import { versionsOf } from './versionService.ts';

/**
 * `#ffe14d` passes in either case of letters; `#fff` and `amber` do not.
 */
const colour = z
  .string()
  .regex(/^#[\da-f]{6}$/i)
  .optional();
const pickShape = z.object({ style: z.string(), text: colour, highlight: colour });

/** How the words of all look who have no captions of their own; the page shows it at once. */
export async function setEpisodeCaptions(host: Host, project: Folder, given: unknown) {
  // Only the form is checked here. Whether there is such a style shows in the lookup below, before
  // anything is changed.
  const { data: pick } = pickShape.safeParse(given);
  if (!pick) throw new Refusal('Captions have a style, and colors like #ffe14d.');
  const { title } = await captionPartsOf(host).styles.style(pick.style);
  return podcastOf(host).changeCameras(
    project,
    `Captions: ${title}`,
    (cameras) => {
      // The trip through JSON drops colors that are undefined, so a pick without colors is kept as
      // its style alone. Speakers' own looks stay.
      cameras.labels = { ...(cameras.labels ?? noLabels()), captionPick: JSON.parse(JSON.stringify(pick)) };
    },
    (cameras) => episodesOf(host).redress(project, cameras),
    async (entryId) => {
      const piece = { piece: 'cap', settings: { pick }, label: title };
      // For the versions of the episode, which stands without them.
      if (entryId !== null)
        await versionsOf(host)
          .recordPieces(project, [piece], entryId)
          .catch((failure: unknown) => noteError(failure, 'episodeCaptions'));
    },
  );
}

/** A film that is an episode gets other captions, all alike: they are its own from then on, and no edit by hand. */
export async function keepEpisodeCaptions(
  project: Folder,
  style: string,
  page: { before: string; after: string },
): Promise<FileWrite[]> {
  const [cameras, rows] = [await readCameraRecord(project), await readRows(project)];
  if (!cameras || !rows) return [];
  // Here the speakers' own colors and styles go, as all captions now look alike.
  const { captionColors: _colors, captionStyles: _styles, ...labels } = cameras.labels ?? noLabels();
  const write = async (path: ProjectPath, after: string) => ({
    ...{ path, after },
    before: (await readInside(project, path)).toString('utf8'),
  });
  // If the page was already changed by hand, its record keeps the old print and the film still
  // counts as edited. Otherwise the print moves on to the new page.
  const isByHand = rows.film !== filmPrint(page.before);
  return [
    await write(records.cameras, jsonText({ ...cameras, labels: { ...labels, captionPick: { style } } })),
    ...(isByHand ? [] : [await write(records.episode, recordText({ ...rows, film: filmPrint(page.after) }))]),
  ];
}
