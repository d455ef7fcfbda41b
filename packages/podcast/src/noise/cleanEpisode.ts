/*
 * Cleans the recorded sounds that an episode still plays and puts the results in their place. The
 * page and the episode's rows together give the sources and their played spans; after a check of
 * the disk, each source goes through cleanSource in turn, and swapSounds then changes the project
 * once for all of them. Until that last call the pages are untouched, so a stopped run leaves only
 * finished windows, which the next one reuses.
 */
import { mediaClipsOf } from '@vantora/core/words/playingClips.ts';
import { parseComposition } from '@vantora/core/contract/parseComposition.ts';
import { DISK_FLOOR, freeBytesAt } from '@vantora/exports/room.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import type { EpisodeRows } from '@vantora/studio-contracts/podcast/episode.ts';
import type { PodcastProgress } from '@vantora/studio-contracts/podcast/podcastStatus.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { insideProject, readInside } from '@vantora/system/files/insideProject.ts';
import { readRows } from '../episode/readEpisode.ts';
import { type CleanedSource, cleanSource, type SoundCleaner, type SoundSource } from './cleanSource.ts';
import { swapSounds, type SwapParts } from './swapSounds.ts';

export interface CleanedEpisode {
  windows: number;
  /**
   * Windows that an earlier run had finished; `windows` counts those cleaned in this one.
   */
  reused: number;
  /** Of the project. */
  cleaned: ProjectPath[];
  /**
   * The step in the history that swapped the sounds, or null where the change gave no step.
   */
  noiseEntryId: string | null;
}

interface CleanParts extends SwapParts {
  cleaner: SoundCleaner;
  hashOf: (project: Folder, path: ProjectPath) => Promise<string>;
  report: (progress: PodcastProgress) => void;
  /** Seconds of work for a second of sound. */
  measured: (rate: number) => void;
}

const noSound = 'The episode plays no recorded sound, so there is nothing to clean.';
/** Of a window, and once more of the whole. */
const bytesPerSecond = 2 * 150_000;

/** Gives an episode its recorded sound without the noise of the room. What the person has added is left alone. */
export async function cleanEpisode(project: Folder, parts: CleanParts): Promise<CleanedEpisode> {
  const { cleaner, hashOf, measured, report, signal } = parts;
  const rows = await readRows(project);
  const sources = rows ? await playedSounds(project, rows, signal) : [];
  if (!rows || !sources.length) throw new Refusal(noSound);
  // Played seconds, not file length: a part that two clips play counts twice. Progress is told on
  // this same scale.
  const total = sources.reduce((sum, { kept }) => sum + kept.reduce((all, { end, start }) => all + end - start, 0), 0);
  await assertRoom(project, total);

  const swaps: CleanedSource[] = [];
  // `before` is the played length of the sources already done. `rate` stays undefined until a
  // window has really been cleaned.
  let [before, rate]: [Seconds, number | undefined] = [0, undefined];
  try {
    for (const source of sources) {
      const own = source.kept.reduce((sum, { end, start }) => sum + end - start, 0);
      swaps.push(
        await cleanSource(project, source, {
          ...{ cleaner, hashOf, signal },
          onProgress({ cleaned, done, total: all, worked }) {
            // Reused windows cost no work and are not in `cleaned`, so they neither distort the
            // rate nor divide by zero.
            if (cleaned > 0) rate = worked / cleaned;
            // cleanSource counts whole windows, the report counts played seconds. With 85 s played
            // out of 95 s of windows, 60 s done become 85 * 60 / 95, about 54. A source without
            // wanted windows counts as done at once.
            const seconds = before + (all ? (own * done) / all : own);
            report({ step: 'noise', done: Math.round(seconds), total: Math.round(total), label: 'sound' });
          },
        }),
      );
      before += own;
    }
  } finally {
    // Also after a stop or a failure: what was measured until then still holds.
    if (rate !== undefined) measured(rate);
  }
  signal.throwIfAborted();
  const noiseEntryId = await swapSounds(project, { rows, swaps }, parts);
  return {
    windows: swaps.reduce((sum, { windows }) => sum + windows.cleaned, 0),
    reused: swaps.reduce((sum, { windows }) => sum + windows.reused, 0),
    cleaned: swaps.map(({ to }) => to),
    noiseEntryId,
  };
}

/** The recorded sounds that the page still plays, and which parts of them. */
async function playedSounds(project: Folder, { rows }: EpisodeRows, signal: AbortSignal): Promise<SoundSource[]> {
  // Rows name the recorded sounds, so music that is only on the page stays out.
  const own = new Set(rows.flatMap(({ kind, src }) => (kind === 'audio' ? [src] : [])));
  const page = parseComposition(String(await readInside(project, FILM_PAGE)));
  const clips = mediaClipsOf(page).filter(({ src }) => own.has(src));
  // One source for each file, however many clips play it, so that no file is cleaned twice in a
  // run.
  const sources = [...new Set(clips.map(({ src }) => src))].map(async (path) => ({
    path,
    kept: clips.flatMap(({ from, playsTo, src }) => (src === path ? [{ start: from, end: playsTo }] : [])),
    duration: (await probe(await insideProject(project, path), signal)).seconds ?? 0,
  }));
  return Promise.all(sources);
}

async function assertRoom(project: Folder, seconds: Seconds): Promise<void> {
  // Where the free space can't be read it counts as endless, and the clean-up goes ahead.
  const more = seconds * bytesPerSecond + DISK_FLOOR - (await freeBytesAt(project).catch(() => Infinity));
  if (more > 0)
    throw new Refusal(`Cleaning the sound needs ${fileSize(more, Math.ceil)} more on this disk. Free up space first.`);
}
