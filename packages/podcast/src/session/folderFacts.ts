/*
 * Measures a folder that may hold a recording session and returns its length, what each camera
 * holds and the number of recorder files, or null. Files are first sorted by their paths alone, so
 * a folder with too little in it is turned down before any file is probed. The cameras are then
 * measured side by side, and one time limit spans the listing, the probes and the stills.
 */
import { probe } from '@vantora/ffmpeg/probe.ts';
import { grabStill } from '@vantora/footage/proxies/makeProxy.ts';
import type { podcastSessionBridge } from '@vantora/studio-contracts/bridge/areas/podcast/session.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { SessionPath } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import { join } from 'node:path';
import { listRecordings } from './sessionFiles.ts';
import { classifySession } from './sessionLayout.ts';

type FolderFacts = Awaited<ReturnType<Handlers<typeof podcastSessionBridge>['podcast:folderFacts']>>;

/** Somebody waits for the answer, and may have dropped a whole disk. */
const longestLook = 15_000;
/** Cameras of one session run about as long as each other. */
const leastShare = 0.3;

/** What a folder holds, if it is a recording session: several cameras, or one and a recorder. */
export async function folderFacts(folder: Folder): Promise<FolderFacts> {
  const signal = timeLimit(longestLook);
  // A failed or timed-out listing becomes an empty one, which leads to null below.
  const rels = await listRecordings(folder, undefined, signal).catch(() => []);
  const { cameras, recorder } = classifySession(rels);
  if (cameras.length + Math.min(1, recorder.length) < 2) return null;
  const secondsOf = async (rel: SessionPath): Promise<Seconds> => {
    const facts = await probe(join(folder, rel), signal).catch(() => undefined);
    return facts?.video ? (facts.seconds ?? 0) : 0;
  };
  const known = await Promise.all(
    cameras.map(async ({ name, rels: files }) => {
      let seconds = 0;
      for (const rel of files) seconds += await secondsOf(rel);
      const still = await grabStill(join(folder, files[0]!), Math.min(10, seconds / 3), signal).catch(() => undefined);
      return { name, still: still ?? null, files: files.length, seconds };
    }),
  );
  const longest = Math.max(...known.map(({ seconds }) => seconds));
  // Without a recorder, a longest camera of 3600 s needs another above 1080 s; the longest itself
  // is one of the two that are counted.
  const isSession = recorder.length > 0 || known.filter(({ seconds }) => seconds > longest * leastShare).length > 1;
  if (!isSession || longest === 0) return null;
  // Tenths of a minute: 100 s gives 16.67, rounded to 17, so 1.7.
  const minutes = (seconds: Seconds) => Math.round(seconds / 6) / 10;
  return {
    minutes: minutes(longest),
    perCamera: known.map(({ seconds, ...camera }) => ({ ...camera, minutes: minutes(seconds) })),
    recorderFiles: recorder.reduce((sum, { mix, tracks }) => sum + tracks.length + (mix === null ? 0 : 1), 0),
  };
}
