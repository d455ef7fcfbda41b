/*
 * Finds the moments of a finished recording from its chat, its sound, the clips of viewers and,
 * where wished, its pictures, and has a clip made of each that is still free. Lost sound or a
 * failed clip is noted and the work goes on, while an abort ends it with an error. Spans are
 * compared on the wall clock, because the recording's own seconds leave out its pauses.
 */
import { probe } from '@vantora/ffmpeg/probe.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { type Material, materialOf } from '../clips/makeClip.ts';
import { measureLoudness } from '../moments/loudness.ts';
import { type Moment, pickMoments, type SeenChunk } from '../moments/pickMoments.ts';
import type { ViewerClip } from '../twitch/helix.ts';
import type { LookAtRecording } from '../vision/lookAtRecording.ts';
import type { LiveCuts } from './liveCuts.ts';
import { type RecordingClock, secondsAt, wallAt } from './recordingClock.ts';
import { isBuilt, mostClips, onWall, type StreamSession } from './streamSession.ts';

interface CutParts {
  session: StreamSession & { clock: RecordingClock };
  file: string;
  /** Of its moments. */
  most: number;
  live: Pick<LiveCuts, 'isCut'>;
  viewerClips: readonly ViewerClip[];
  /** Where the person wishes that pictures are looked at too. */
  look?: LookAtRecording | undefined;
  make: (clip: { material: Material; moment: Moment; peak: Seconds; index: number }) => Promise<unknown>;
  onProgress: (done: number, of: number) => void;
  signal: AbortSignal;
}

export interface CutResult {
  seconds: Seconds;
  failed: number;
  /** How often people began to write. */
  bursts: number;
  soundLost: boolean;
  /** What was looked at. */
  seen: SeenChunk[];
  vision?: 'on' | 'unavailable';
}

/** People press the button when they have seen it, some seconds after it happened. */
const viewersLagMs = 15_000;

/** Cuts the best moments of a whole recording that are no clips yet. They join those of the session. */
export async function cutRecording(parts: CutParts): Promise<CutResult> {
  const { file, live, look, make, most: room, onProgress, session, signal, viewerClips } = parts;
  const { clock } = session;
  const material = materialOf(file, await probe(file, signal));
  const duration = material.seconds;
  let loud: number[] = [];
  let soundLost = false;
  // Without room no sound is measured and no picture looked at, but moments are still picked from
  // the rest, for the count of bursts.
  if (material.hasSound && room > 0)
    loud = await measureLoudness(file, { signal, background: true }).catch((failure: unknown) => {
      // An abort also lands here and must not pass for lost sound.
      signal.throwIfAborted();
      noteError(failure, 'streamClipsLoudness');
      soundLost = true;
      return [];
    });

  const made = viewerClips.flatMap(({ createdAt, views }) => {
    // A clip made 100 s into an unpaused recording points to second 85. One that falls before the
    // start or into a pause has no second and is dropped.
    const at = secondsAt(clock, createdAt - viewersLagMs);
    return at === undefined ? [] : [{ at, views }];
  });
  const looked = room > 0 ? await look?.score({ file, duration }, signal) : undefined;
  // Asks for as many more as the session has clips, since those may be picked again and are then
  // filtered out: with 4 made, 14.
  const picked = pickMoments({
    ...{ chat: session.chat, loud, duration, viewerClips: made, most: mostClips + session.clips.length },
    ...(looked && { seen: looked }),
  });
  const isFree = (moment: Moment) =>
    !isBuilt(session, onWall(clock, moment)) && !live.isCut(wallAt(clock, moment.peak));
  // Filtered before it is cut to length, or moments that are clips already would use up the room.
  const left = picked.filter(isFree).slice(0, room);
  const moments = looked?.length ? await look!.centre(left, { file, duration, isFree }, signal) : left;

  onProgress(0, moments.length);
  let failed = 0;
  for (const [done, moment] of moments.entries()) {
    try {
      // Failures count too, so the index moves on past a clip that was not made: 2 clips and 1
      // failure give 3.
      await make({ material, moment, peak: moment.peak, index: session.clips.length + failed });
    } catch (failure) {
      signal.throwIfAborted();
      noteError(failure, 'streamClipsMoment');
      failed += 1;
    }
    onProgress(done + 1, moments.length);
  }
  const vision = look && room > 0 && { vision: looked?.length ? ('on' as const) : ('unavailable' as const) };
  // Counted among all that were picked, also those that are clips already or found no room.
  const bursts = picked.filter(({ ratio }) => ratio !== undefined).length;
  return { seconds: duration, failed, bursts, soundLost, seen: looked ?? [], ...vision };
}
