import { probe } from '@vantora/ffmpeg/probe.ts';
import type { Epoch, Span } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { setTimeout as wait } from 'node:timers/promises';
import { type Material, materialOf } from '../clips/makeClip.ts';
import { measureLoudness } from '../moments/loudness.ts';
import { type Moment, overlap, pickMoments } from '../moments/pickMoments.ts';
import { chatOfReplay, isBuilt, mostClips, onWall, type StreamSession } from './streamSession.ts';
import { lengthAt, type RecordingClock, wallAt } from './recordingClock.ts';

interface LiveParts {
  session: StreamSession;
  now: () => Epoch;
  save: () => Promise<{ file: string; at: Epoch }>;
  /** Makes the clip of a moment. `moment` has the times of the replay. */
  make: (clip: { material: Material; moment: Moment; peak: number; index: number }) => Promise<unknown>;
  signal: AbortSignal;
}

/** Two moments so near are one for the replay buffer. */
const replayBinMs = 30_000;
const binOf = (at: Epoch) => Math.floor(at / replayBinMs);
const leadSeconds = 9;
/** No buffer holds what is longer ago. */
const heldMs = 3 * 60_000;
const settleMs = 1000;

/** Cuts moments while the stream goes on, from what the recording program holds of the last minutes. One at a time. */
export function createLiveCuts({ make, now, save, session, signal }: LiveParts) {
  const bins = new Set<number>();
  /** Bins that have become clips. */
  const cutBins = new Set<number>();
  let queued = 0;
  let saving: Promise<unknown> = Promise.resolve();
  let cutting: Promise<unknown> = Promise.resolve();

  /** Saved as soon as it is over: by the time that earlier ones are cut, the buffer has forgotten it. */
  function saveInTurn(from: Epoch) {
    const saved = saving.then(async () => {
      await wait(Math.max(0, from + settleMs - now()), undefined, { signal });
      return save();
    });
    saving = saved.catch(() => {});
    return saved;
  }

  /** `clock`: of the file in which it was found. The recording may have gone on in another one. */
  async function cut(queuedMoment: Moment, clock: RecordingClock, replay: { file: string; at: Epoch }) {
    const material = materialOf(replay.file, await probe(replay.file, signal));
    const duration = material.seconds;
    // While the recording is paused the buffer stands still as well: both get their pictures from one encoder.
    const from = lengthAt(clock, replay.at) - duration;
    const peak = queuedMoment.peak - from;
    if (peak < leadSeconds) {
      const words = `The replay buffer held ${Math.floor(duration)} s, short of ${leadSeconds} s before the moment`;
      noteError(new Error(words), 'streamClipsReplayShort');
      return;
    }
    const loud = material.hasSound ? await measureLoudness(material.file, { signal, background: true }) : [];
    const place = { start: peak - leadSeconds, end: Math.min(duration, queuedMoment.end - from) };
    const wallOf = ({ end, start }: Span) => onWall(clock, { start: start + from, end: end + from });
    const found = pickMoments({ chat: chatOfReplay({ ...session, clock }, from, duration), loud, duration }).find(
      (one) => overlap(one, place) && !isBuilt(session, wallOf(one)),
    );
    const moment = found ?? { ...queuedMoment, ...place, peak };
    await make({ material, moment, peak: moment.peak + from, index: session.clips.length });
    session.built.push(wallOf(moment));
    cutBins.add(binOf(wallAt(clock, queuedMoment.peak)));
  }

  return {
    offer(moment: Moment): void {
      const { clips, clock, replay } = session;
      if (!replay || !clock) return;
      const bin = binOf(wallAt(clock, moment.peak));
      if (bins.has(bin) || clips.length + queued >= mostClips) return;
      const over = wallAt(clock, moment.end);
      if (over < now() - heldMs || isBuilt(session, onWall(clock, moment))) return;
      bins.add(bin);
      queued += 1;
      const saved = saveInTurn(over);
      saved.catch(() => {}); // told when its turn comes
      cutting = cutting
        .then(async () => cut(moment, clock, await saved))
        .catch((failure: unknown) => {
          if (!signal.aborted) noteError(failure, 'streamClipsLive');
        })
        .finally(() => (queued -= 1));
    },
    isCut: (peak: Epoch): boolean => cutBins.has(binOf(peak)),
    /** All that was offered is cut, or has failed. */
    settled: () => cutting,
  };
}

export type LiveCuts = ReturnType<typeof createLiveCuts>;
