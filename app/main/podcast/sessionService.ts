import type { SpeakerTurn } from '@vantora/podcast/people/seatsOfTurns.ts';
import { readCameraRecord } from '@vantora/podcast/session/cameraRecord.ts';
import { createSessionLedger } from '@vantora/podcast/session/sessionLedger.ts';
import { micLevels } from '@vantora/podcast/sound/micLevels.ts';
import { type MicSet, micSets } from '@vantora/podcast/sound/micSets.ts';
import { hopSeconds } from '@vantora/podcast/sound/soloPassage.ts';
import { soundSample } from '@vantora/podcast/sound/soundSample.ts';
import { turnsOf } from '@vantora/podcast/sound/speakerTurns.ts';
import type { CameraRecord, Seat, SessionPath } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';

type PathOf = (rel: SessionPath) => string;

/** The recordings of a project, and what is heard in them. */
export const sessionsOf = oncePerApp((host: Pick<Host, 'paths'>) => {
  const ledger = createSessionLedger(join(host.paths.data, 'podcast-sessions.json'));

  /** Nothing where they are away, or where the person has not chosen them for this project: its record may be a stranger's. */
  async function originalsOf(project: Folder, { folder }: Pick<CameraRecord, 'folder'>): Promise<PathOf | undefined> {
    const isTheirs = existsSync(folder) && (await ledger.find(project, folder)) !== undefined;
    return isTheirs ? (rel) => join(folder, rel) : undefined;
  }

  const levelsOf = (project: Folder, { tracks }: MicSet, pathOf: PathOf, signal?: AbortSignal) =>
    micLevels({ project, rels: tracks.map(({ rel }) => rel), pathOf, signal });

  /** What needs the recordings of a project that is lined up; nothing without them, and nothing when it fails. */
  async function withMics<Result>(project: Folder, work: (sets: MicSet[], pathOf: PathOf) => Promise<Result>) {
    const cameras = await readCameraRecord(project);
    const pathOf = cameras && (await originalsOf(project, cameras));
    if (!pathOf) return undefined;
    return work(micSets(cameras.analysis), pathOf).catch((failure: unknown) => {
      noteError(failure, 'podcastMics');
      return undefined;
    });
  }

  return {
    ledger,
    originalsOf,

    /** Who speaks when, by the microphones; nothing where there is only one, or the recordings are away. */
    async speakerTurns(
      project: Folder,
      cameras: CameraRecord,
      signal?: AbortSignal,
    ): Promise<SpeakerTurn[] | undefined> {
      const sets = micSets(cameras.analysis);
      const pathOf = sets.length > 0 ? await originalsOf(project, cameras) : undefined;
      if (!pathOf) return undefined;
      const turns: SpeakerTurn[] = [];
      for (const set of sets) {
        const { db } = await levelsOf(project, set, pathOf, signal);
        const { start, tracks } = set;
        turns.push(...turnsOf(tracks.map(({ seat }, at) => ({ seat, start, hop: hopSeconds, levels: db[at]! }))));
      }
      return turns.toSorted((a, b) => a.start - b.start);
    },

    /** Somebody's microphone where nobody else is heard, to tell whose it is. */
    micSample: async (project: Folder, seat: Seat): Promise<string | null> =>
      (await withMics(project, async (sets, pathOf) => {
        for (const set of sets) {
          const at = set.tracks.findIndex((track) => track.seat === seat);
          const solo = at < 0 ? undefined : (await levelsOf(project, set, pathOf)).solo[at];
          if (solo) return soundSample(pathOf(set.tracks[at]!.rel), solo.start);
        }
        return null;
      })) ?? null,

    async warmMics(project: Folder): Promise<void> {
      await withMics(project, (sets, pathOf) => Promise.all(sets.map((set) => levelsOf(project, set, pathOf))));
    },
  };
});
