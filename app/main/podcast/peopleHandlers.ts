/*
 * Handles who is who in a recording: writing down the words, naming people and cameras, tying
 * voices to people, and choosing their captions. Changes to names and picks go through
 * `changeCameras`, which works on a copy of the camera record and writes it as one step, so a
 * refusal on the way leaves the files alone. Work on the words goes through `inRun`, which keeps
 * other runs off the project meanwhile. Most calls answer with the project's status afterwards.
 */
import { checkNames, checkPicks, noLabels, pickCamera } from '@vantora/podcast/people/nameCameras.ts';
import { answerVoices, offCameraNames } from '@vantora/podcast/people/answerVoices.ts';
import { readVoices } from '@vantora/podcast/people/linkVoices.ts';
import { readSessionWords } from '@vantora/podcast/words/sessionWords.ts';
import { cameraCopy } from '@vantora/podcast/projectPaths.ts';
import { pictureSnippet } from '@vantora/podcast/sound/soundSample.ts';
import { readCameraRecord } from '@vantora/podcast/session/cameraRecord.ts';
import type { podcastSessionBridge } from '@vantora/studio-contracts/bridge/areas/podcast/session.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { CameraRecord } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { join } from 'node:path';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { setEpisodeCaptions } from './episodeCaptions.ts';
import { keepLastSettings } from './episodeHandlers.ts';
import { podcastOf } from './podcastService.ts';
import { sessionWordsOf } from './sessionWordsService.ts';
import { setSpeakerCaptions } from './speakerCaptions.ts';

type People = Pick<
  Handlers<typeof podcastSessionBridge>,
  | 'podcast:linkVoices'
  | 'podcast:transcribe'
  | 'podcast:voiceClips'
  | 'podcast:setLabel'
  | 'podcast:setPeople'
  | 'podcast:captionPick'
  | 'podcast:captionStyles'
  | 'podcast:captionColors'
>;

/** An episode would look for the pictures of a camera that nobody has. */
function assertCameras({ analysis }: CameraRecord, named: readonly string[]): void {
  // One unknown name refuses the whole request; an empty list passes.
  if (!named.every((name) => analysis.cameras.some((camera) => camera.name === name)))
    throw new Refusal('This recording has no such camera.');
}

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
      // Refusals and aborts end here, and the status below is the answer. Any other failure goes
      // on to the caller.
      await podcast
        .inRun(project, 'transcribe', (run) => words.writeDown(project, cameras, run))
        .catch((failure: unknown) => {
          // Why it failed is in the status.
          if (!(failure instanceof Refusal) && (failure as Error).name !== 'AbortError') throw failure;
        });
      return podcast.status(project);
    },

    'podcast:setLabel': async (_event, path, camera, pick) => {
      // One camera goes in, so one pair is expected back; the `!` below rests on that.
      const [checked] = checkPicks({ [camera]: pick });
      return podcast.changeCameras(await check(path), `Name ${camera}`, (cameras) => {
        // Comes before the labels are touched: a throw in this callback ends the step with nothing
        // written.
        assertCameras(cameras, [camera]);
        cameras.labels ??= noLabels();
        pickCamera(cameras.labels, ...checked!);
      });
    },

    async 'podcast:setPeople'(_event, path, names, picks, voices, offCamera) {
      const project = await check(path);
      const [people, checked] = [checkNames(names), checkPicks(picks)];
      const others = offCameraNames(offCamera, people.length);
      const status = await podcast.changeCameras(project, 'Name the people', async (cameras) => {
        assertCameras(
          cameras,
          checked.map(([camera]) => camera),
        );
        const labels = (cameras.labels ??= noLabels());
        // Has to be read before `people` is replaced on the next line. With two people named
        // before and three now, `wasOnCamera` is 2 and `onCamera` is 3; with nobody named before,
        // both are 3.
        const wasOnCamera = labels.people?.length ?? people.length;
        labels.people = people;
        for (const [camera, pick] of checked) pickCamera(labels, camera, pick);
        const known = await readVoices(project, cameras);
        answerVoices(labels, { seats: voices, offCamera: others, onCamera: people.length, wasOnCamera, known });
      });
      // Reached only if the change went through, so refused names do not become the last settings.
      keepLastSettings(host, project);
      return status;
    },

    async 'podcast:linkVoices'(_event, path) {
      const project = await check(path);
      // Refuses early, before the records are read; `inRun` claims the project only further down.
      podcast.runs.assertIdle(project);
      const cameras = await readCameraRecord(project);
      const said = cameras && (await readSessionWords(project, cameras));
      // Without cameras or written words there is nothing to link, and the present status is the
      // answer. Unlike in `podcast:transcribe`, a failure of this run reaches the caller.
      if (said)
        await podcast.inRun(project, 'transcribe', ({ signal }) => words.whoSays(project, cameras, said, signal));
      return podcast.status(project);
    },

    async 'podcast:voiceClips'(_event, path, voice) {
      const project = await check(path);
      const cameras = await readCameraRecord(project);
      const sample = cameras && (await readVoices(project, cameras))?.voices[voice]?.sample;
      // No cameras, an unknown voice and a voice without a sample all give an empty list.
      if (!sample) return [];
      // The middle of the sample, on the session's clock: a sample from 100 to 110 gives 105.
      const at = (sample[0] + sample[1]) / 2;
      // Only cameras that have been given a seat can show a speaker; without labels there are
      // none.
      const people = (cameras.labels?.labels ?? []).filter(({ seat }) => seat !== null).map(({ camera }) => camera);
      // A clip holds its start but not its end, so where one clip of a camera ends at 105 and the
      // next begins there, only the next one counts.
      const shown = cameras.analysis.session.clips.filter(
        ({ camera, duration, start }) => people.includes(camera) && start <= at && at < start + duration,
      );
      const clips = shown.map(async ({ camera, mediaStart, rel, start }) => {
        // Turns session time into time within the camera's file. For a clip that starts at 90 with
        // `mediaStart` 5, the moment 105 lies at 5 + 105 - 90 = 20. A snippet that comes back null
        // drops out when the lists are flattened.
        const src = await pictureSnippet(join(project, cameraCopy(cameras, rel)), mediaStart + at - start);
        return src === null ? [] : [{ camera, src }];
      });
      return (await Promise.all(clips)).flat();
    },

    'podcast:captionPick': async (_event, path, pick) => setEpisodeCaptions(host, await check(path), pick),
    'podcast:captionStyles': async (_event, path, styles) =>
      setSpeakerCaptions(host, await check(path), 'captionStyles', styles),
    'podcast:captionColors': async (_event, path, colors) =>
      setSpeakerCaptions(host, await check(path), 'captionColors', colors),
  };
}
