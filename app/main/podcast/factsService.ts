/*
 * Answers two questions about a recorded talk: what could be done with it next, and what its
 * cameras see at one moment. Both start from the camera record and say little or nothing without
 * it. The first joins the session's words, a cut estimate from the episode thread and laughs
 * searched in the background; the second joins one still for each camera with the places of faces
 * on the widest. Laughs and faces are slow, so their searches stay in two maps, and a later call
 * picks up what an earlier one began.
 */
import { captionFilesIn } from '@vantora/podcast/episode/captionFiles.ts';
import { readEpisode } from '@vantora/podcast/episode/readEpisode.ts';
import { cameraCopy } from '@vantora/podcast/projectPaths.ts';
import { readCameraRecord } from '@vantora/podcast/session/cameraRecord.ts';
import { editSignals } from '@vantora/podcast/session/editSignals.ts';
import { readWorkflow } from '@vantora/podcast/session/projectWorkflow.ts';
import { sessionLaughs } from '@vantora/podcast/sound/sessionLaughs.ts';
import { readSessionWords, sessionKey, type SessionWords } from '@vantora/podcast/words/sessionWords.ts';
import { grabStill } from '@vantora/footage/proxies/makeProxy.ts';
import type { podcastSessionBridge } from '@vantora/studio-contracts/bridge/areas/podcast/session.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { RecordingSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { CameraRecord } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Epoch, Folder } from '@vantora/studio-contracts/units.ts';
import { pathKey } from '@vantora/system/paths/pathKey.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { footageOf } from '../footage/footageService.ts';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';
import { episodeThreadOf } from './episodeThreadService.ts';
import { podcastOf } from './podcastService.ts';

type Session = Handlers<typeof podcastSessionBridge>;
type Facts = Awaited<ReturnType<Session['podcast:facts']>>;
type Stills = Awaited<ReturnType<Session['podcast:stills']>>;

/** A search that has failed is not tried again before. */
const retryMs = 5 * 60_000;

/** Milliseconds. */
const longestWait = 200;

/** What could be done next with a recording, and what its cameras look like. */
export const sessionFactsOf = oncePerApp((host: Host) => {
  const podcast = podcastOf(host);
  // Keeps promises, not results, so a second call joins a look that is still under way.
  const looked = new Map<string, ReturnType<typeof discsIn>>();
  // One entry for each project. With neither laughs nor failedAt the search is still running; key
  // tells which state of the cameras it belongs to.
  const searches = new Map<string, { key: string; laughs?: RecordingSpan[]; failedAt?: Epoch }>();

  /** Nothing while they are still looked for: that is not the same as none. Pages hear when they are known. */
  function laughsSoFar(project: Folder, cameras: CameraRecord, said: SessionWords): RecordingSpan[] | undefined {
    const at = pathKey(project);
    const known = searches.get(at);
    const key = sessionKey(cameras);
    // A search that failed at 12:00 holds until 12:05; after that the next call starts a new one.
    const holds = known?.failedAt === undefined || Date.now() - known.failedAt < retryMs;
    // This also returns undefined for a search that is running or has lately failed, which keeps a
    // second one from starting beside it.
    if (known?.key === key && holds) return known.laughs;
    // No entry is stored here, so the first call after the run starts the search.
    if (podcast.runs.busy(project) !== undefined) return undefined;
    const search: NonNullable<typeof known> = { key };
    // Stored before the search starts, so calls made meanwhile find it.
    searches.set(at, search);
    sessionLaughs(project, cameras, said).then(
      (laughs) => {
        search.laughs = laughs;
        // If the cameras changed meanwhile, another search has taken this place and the pages are
        // not told of an outdated one.
        if (searches.get(at) === search && !podcast.runs.of(project)) podcast.tell(project);
      },
      (failure: unknown) => {
        // The entry stays in the map with its time, which is what starts the wait before another
        // try.
        search.failedAt = Date.now();
        noteError(failure, 'sessionLaughs');
      },
    );
    return undefined;
  }

  return {
    async facts(project: Folder, hear: boolean): Promise<Facts> {
      const cameras = await readCameraRecord(project);
      const { workflow } = await readWorkflow(project);
      const shown = Object.keys((await captionFilesIn(project)).captions);
      const captions = shown.length > 0 ? { files: shown } : null;
      // Nothing here knows other sounds than voices.
      const hearing = hear && cameras && workflow ? { hearing: false } : {};
      const said = cameras && (await readSessionWords(project, cameras));
      // Without cameras or words there is nothing to estimate, but captions are still reported.
      if (!said) return { signals: {}, captions, ...hearing };
      const { duration } = cameras.analysis.session;
      const settings = {
        style: 'speaker-cuts',
        silence: 'faster',
        fillers: 'cut',
        noise: 'keep',
        production: 'keep',
      } as const;
      // The settings are fixed above, so the estimate does not depend on what the project itself
      // has chosen.
      const { toCut } = await episodeThreadOf(host).ask('estimate', { words: said.words, settings, duration });
      // With a workflow no laughs are searched at all. Laughs still being looked for count as none
      // in this answer.
      const signals = editSignals({
        ...{ duration, words: said.words, labels: cameras.labels, hasCaptions: captions !== null },
        toCut,
        cameras: cameras.analysis.cameras.length,
        laughs: workflow ? [] : (laughsSoFar(project, cameras, said) ?? []),
        introductions: (await readEpisode(project))?.introductions,
      });
      return { signals, captions, ...hearing };
    },

    /** A picture of each camera at one moment of the talk; on the widest one, where each person sits. */
    async stills(project: Folder): Promise<Stills> {
      const cameras = await readCameraRecord(project);
      if (!cameras) return [];
      const { analysis, labels } = cameras;
      const { clips, duration } = analysis.session;
      const stills = analysis.cameras.map(async ({ name }) => {
        const own = clips.filter(({ camera }) => camera === name);
        const moment = duration / 3;
        // In a talk of 90 s the moment is 30 s. A camera that was not recording then falls back to
        // its first clip.
        const clip = own.find(({ duration: length, start }) => start <= moment && moment < start + length) ?? own[0];
        if (!clip) return [];
        const file = join(project, cameraCopy(cameras, clip.rel));
        // From session time to time in the file: a clip with start 20 and mediaStart 5 gives 5 +
        // (30 - 20) = 15. For a fallback clip the offset is held between 0 and 0.1 s before its
        // end, so a frame exists there.
        const at = clip.mediaStart + Math.max(0, Math.min(moment - clip.start, clip.duration - 0.1));
        // A still that fails costs only its own camera; the empty list disappears in the
        // flattening below.
        const still = await grabStill(file, at).catch(() => undefined);
        if (!still) return [];
        return [{ camera: name, still, ...(name === labels?.wide && (await discsSoon(file, at, labels.seats))) }];
      });
      return (await Promise.all(stills)).flat();
    },
  };

  /** The first look for faces takes seconds, and pictures do not wait for it: whoever asks again gets the places. */
  function discsSoon(file: string, at: number, seats: readonly number[]) {
    const key = JSON.stringify([file, at, seats]);
    const looking = looked.get(key) ?? discsIn(file, at, seats);
    looked.set(key, looking);
    // After 200 ms the empty object wins and the still goes out without places. The look itself
    // runs on.
    return Promise.race([looking, setTimeout(longestWait, {})]);
  }

  async function discsIn(file: string, at: number, seats: readonly number[]) {
    const look = await footageOf(host)
      .lookAt(file, at)
      .catch(() => undefined);
    if (!look) return {};
    const { faces, size } = look;
    // The largest faces are taken as the seated people, then paired with seats from left to right.
    // With seats [2, 0] and three faces, the smallest is dropped, the left one gets seat 2 and the
    // right one seat 0. Places are centres as shares of the picture: x 300, w 40 in a width of
    // 1280 gives 0.25.
    const discs = faces
      .toSorted((a, b) => b.w * b.h - a.w * a.h)
      .slice(0, seats.length)
      .toSorted((a, b) => a.x - b.x)
      .map(({ h, w, x, y }, place) => ({
        seat: seats[place]!,
        x: (x + w / 2) / size.width,
        y: (y + h / 2) / size.height,
      }));
    return { discs, seatsAt: discs.map(({ x }) => x) };
  }
});
