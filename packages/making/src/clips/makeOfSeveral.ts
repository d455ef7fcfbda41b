import { paidCallRecord } from '@vantora/account/paying/paidCallRecord.ts';
import { probe } from '@vantora/ffmpeg/probe.ts';
import { isChained, longestPiece } from '@vantora/studio-contracts/making/clipChain.ts';
import type { CreationRow, VideoRequest } from '@vantora/studio-contracts/making/creations.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { insideProject } from '@vantora/system/files/insideProject.ts';
import { posix } from 'node:path';
import { madeFile } from '../madeFile.ts';
import type { Brought } from '../orders.ts';
import { largerPerformance, type Performers } from '../reperform/performers.ts';
import { reperform } from '../reperform/reperform.ts';
import { relocateFiles } from '../relocateFiles.ts';
import { pieceBody } from './clipBody.ts';
import { finishLarger } from './finishLarger.ts';
import type { ImportParts } from './importJoined.ts';
import { makeLongClip } from './longClip.ts';

export interface SeveralParts extends ImportParts {
  order: (key: string, body: () => Promise<object>) => Promise<Brought>;
  /** Whether more may be ordered. */
  isWanted: () => boolean;
  /** Nothing where faces cannot be looked at. */
  performers: Performers | undefined;
  /** Shown while it works. */
  tell: (message: string) => void;
}

/** It takes more than one order. */
export const isSeveral = (wish: VideoRequest): boolean =>
  (wish.finish_2k ?? wish.reperform_job) !== undefined || isChained(wish);

/** A clip that is joined from several, each ordered under a key of its own: what is there is not paid for again. */
export async function makeOfSeveral(
  project: Folder,
  id: string,
  wish: VideoRequest,
  { isWanted, order, performers, tell, ...parts }: SeveralParts,
): Promise<Partial<CreationRow>> {
  if (wish.reperform_job !== undefined) {
    if (!performers) throw new Refusal("Re-performing needs the face engine, which isn't running.");
    return reperform(project, wish.reperform_job, { ...parts, isWanted, order, performers, tell });
  }
  const record = await paidCallRecord(project, id);
  if (record.reason === 'saved') {
    const [now] = await relocateFiles(project, [{ files: record.saved.map((file) => madeFile.parse(file)) }]);
    if (!now!.files[0]!.missing) return { state: 'done', files: now!.files };
  }
  const { isWhole, row } =
    wish.finish_2k === undefined
      ? await makeLongClip(project, await timeSpeech(project, wish, parts.signal), {
          ...{ ...parts, lookAt: performers?.lookAt },
          take: async (at, piece, start) => order(`${id} ${at}`, async () => pieceBody(wish, piece, start, project)),
        })
      : await finishLarger(project, wish.finish_2k, wish, {
          ...parts,
          take: order,
          performance: performers && largerPerformance(project, performers, { ...parts, isWanted, tell }),
        });
  // What stopped early goes on when it is asked for again.
  if (isWhole) await record.keepSaved(row.files!.map((file) => ({ ...file })));
  return row;
}

const longestSpeech = 11.5;

/** A stretch that is spoken lasts as long as its recording, and until the seam after it. */
async function timeSpeech(project: Folder, wish: VideoRequest, signal: AbortSignal): Promise<VideoRequest> {
  const { segments } = wish;
  if (!segments) return wish;
  return {
    ...wish,
    segments: await Promise.all(
      segments.map(async (segment) => {
        if (segment.audio === undefined) return segment;
        const { seconds } = await probe(await insideProject(project, segment.audio), signal);
        if (seconds === null || seconds > longestSpeech)
          throw new Refusal(
            `${posix.basename(segment.audio)} is ${seconds === null ? 'no recording' : `${seconds.toFixed(1)} s long`}; a segment speaks at most ${longestSpeech} s. Nothing was paid for.`,
          );
        return { ...segment, duration: Math.min(longestPiece, Math.max(5, Math.ceil(seconds + 2))) };
      }),
    ),
  };
}
