import { checkNames, checkPicks, noLabels, pickCamera } from '@vantora/podcast/people/nameCameras.ts';
import { readCameraRecord } from '@vantora/podcast/session/cameraRecord.ts';
import type { podcastSessionBridge } from '@vantora/studio-contracts/bridge/areas/podcast/session.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { keepLastSettings } from './episodeHandlers.ts';
import { podcastOf } from './podcastService.ts';
import { sessionWordsOf } from './sessionWordsService.ts';
import { setSpeakerCaptions } from './speakerCaptions.ts';

type People = Pick<
  Handlers<typeof podcastSessionBridge>,
  'podcast:transcribe' | 'podcast:setLabel' | 'podcast:setPeople' | 'podcast:captionStyles' | 'podcast:captionColors'
>;

/** Who is who: on the cameras, in the words, and in the captions. */
export function buildPeopleHandlers(host: Host): People {
  const podcast = podcastOf(host);
  const words = sessionWordsOf(host);
  const { check } = projectsOf(host).open;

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

    'podcast:captionStyles': async (_event, path, styles) =>
      setSpeakerCaptions(host, await check(path), 'captionStyles', styles),
    'podcast:captionColors': async (_event, path, colors) =>
      setSpeakerCaptions(host, await check(path), 'captionColors', colors),
  };
}
