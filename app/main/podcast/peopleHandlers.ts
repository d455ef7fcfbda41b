import {
  checkBySeat,
  checkNames,
  checkPicks,
  noLabels,
  pickCamera,
  setBySeat,
} from '@vantora/podcast/people/nameCameras.ts';
import { readCameraRecord } from '@vantora/podcast/session/cameraRecord.ts';
import type { podcastSessionBridge } from '@vantora/studio-contracts/bridge/areas/podcast/session.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { isSpeakerColor, isSpeakerStyle } from '@vantora/studio-contracts/podcast/speakerCaptions.data.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { keepLastSettings } from './episodeHandlers.ts';
import { episodesOf } from './episodeService.ts';
import { podcastOf } from './podcastService.ts';
import { sessionWordsOf } from './sessionWordsService.ts';

type People = Pick<
  Handlers<typeof podcastSessionBridge>,
  'podcast:transcribe' | 'podcast:setLabel' | 'podcast:setPeople' | 'podcast:captionStyles' | 'podcast:captionColors'
>;

/** Who is who: on the cameras, in the words, and in the captions. */
export function buildPeopleHandlers(host: Host): People {
  const podcast = podcastOf(host);
  const episodes = episodesOf(host);
  const words = sessionWordsOf(host);
  const { check } = projectsOf(host).open;

  async function setCaptions(
    path: Folder,
    given: unknown,
    {
      field,
      label,
      ...known
    }: { field: 'captionStyles' | 'captionColors'; label: string } & Parameters<typeof checkBySeat>[1],
  ) {
    const project = await check(path);
    const changes = checkBySeat(given, known);
    const status = await podcast.changeCameras(
      project,
      label,
      (cameras) => {
        cameras.labels ??= noLabels();
        cameras.labels[field] = setBySeat(cameras.labels[field], changes);
      },
      (cameras) => episodes.redress(project, cameras),
    );
    keepLastSettings(host, project);
    return status;
  }

  return {
    async 'podcast:transcribe'(_event, path) {
      const project = await check(path);
      const cameras = await readCameraRecord(project);
      if (!cameras) throw new Refusal('This project has no podcast cameras yet. Line up a recording first.');
      await podcast
        .inRun(project, 'transcribe', (run) => words.writeDown(project, cameras, run))
        .catch((failure: unknown) => {
          // Why it failed is in the status.
          if (!(failure instanceof Refusal) && (failure as Error).name !== 'AbortError') throw failure;
        });
      return podcast.status(project);
    },

    'podcast:setLabel': async (_event, path, camera, pick) => {
      const [checked] = checkPicks({ [camera]: pick });
      return podcast.changeCameras(await check(path), `Name ${camera}`, (cameras) => {
        cameras.labels ??= noLabels();
        pickCamera(cameras.labels, ...checked!);
      });
    },

    async 'podcast:setPeople'(_event, path, names, picks) {
      const project = await check(path);
      const [people, checked] = [checkNames(names), checkPicks(picks)];
      const status = await podcast.changeCameras(project, 'Name the people', (cameras) => {
        cameras.labels ??= noLabels();
        cameras.labels.people = people;
        for (const [camera, pick] of checked) pickCamera(cameras.labels, camera, pick);
      });
      keepLastSettings(host, project);
      return status;
    },

    'podcast:captionStyles': (_event, path, styles) =>
      setCaptions(path, styles, {
        ...{ field: 'captionStyles', label: 'Caption styles', isKnown: isSpeakerStyle, kind: 'a caption style' },
      }),
    'podcast:captionColors': (_event, path, colors) =>
      setCaptions(path, colors, {
        ...{ field: 'captionColors', label: 'Caption colors', isKnown: isSpeakerColor, kind: 'a caption color' },
      }),
  };
}
