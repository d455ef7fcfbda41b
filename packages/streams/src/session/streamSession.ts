import type { Epoch, Seconds, Span } from '@vantora/studio-contracts/units.ts';
import type { ChatEvent } from '../chat/chatLines.ts';
import { binSeconds, type ChatBins, type CountedEvent, countedEvent, countInto } from '../moments/chatBins.ts';
import { type Moment, overlap, pickMoments } from '../moments/pickMoments.ts';
import type { StreamScene } from '../obs/readScene.ts';
import type { MadeClip } from './orderClips.ts';
import { type RecordingClock, secondsAt, wallAt } from './recordingClock.ts';

/** Of a stream. */
export const mostClips = 10;
/** Longer than any replay buffer that is of use here. */
const recentMs = 5 * 60_000;

/** One stream, from the moment that it is watched until its clips are cut. */
export interface StreamSession {
  /** Nothing while no recording runs. */
  clock?: RecordingClock;
  /** Where it is recorded, where that is known before its end. */
  file?: string;
  /** Files that the recording has gone on from. */
  earlier: { file: string; clock: RecordingClock; chat: ChatBins }[];
  scene: Promise<StreamScene | null>;
  /** By the recording's own seconds. */
  chat: ChatBins;
  /** What was written in the last minutes, for whatever the replay buffer holds. */
  recent: ({ at: Epoch } & CountedEvent)[];
  chatState: 'joining' | 'there' | 'lost' | null;
  replay: boolean;
  /** Tens of seconds in which a moment was found. */
  peaks: Set<number>;
  countedBin: number;
  /** Cut already, on the wall clock in seconds. */
  built: Span[];
  clips: MadeClip[];
  /** Settles when the person is no longer live. */
  over: Promise<void>;
  end: () => void;
}

export function openSession(facts: Pick<StreamSession, 'scene' | 'clock'> & { readsChat: boolean }): StreamSession {
  const { clock, readsChat, scene } = facts;
  let end: () => void;
  const over = new Promise<void>((ended) => (end = ended));
  return {
    ...{ scene, earlier: [], chat: [], recent: [], chatState: readsChat ? 'joining' : null, replay: false },
    ...{ peaks: new Set(), countedBin: -1, built: [], clips: [], over, end: end! },
    ...(clock && { clock }),
  };
}

/** Counts what was written. Answers the moments found so far, at the first words of each ten seconds. */
export function hearChat(session: StreamSession, event: ChatEvent, at: Epoch): Moment[] | undefined {
  const { chat, clock, peaks, recent } = session;
  const counted = countedEvent(event);
  recent.push({ at, ...counted });
  if (recent[0]!.at < at - 2 * recentMs)
    recent.splice(
      0,
      recent.findIndex((one) => one.at >= at - recentMs),
    );
  const seconds = clock && secondsAt(clock, at);
  if (seconds === undefined) return undefined;
  countInto(chat, seconds, counted);
  const bin = Math.floor(seconds / binSeconds);
  if (bin === session.countedBin) return undefined;
  session.countedBin = bin;
  const moments = pickMoments({ chat, duration: seconds });
  for (const { peak } of moments) peaks.add(Math.floor(wallAt(clock!, peak) / (binSeconds * 1000)));
  return moments;
}

/** A stretch of the recording, in seconds of the wall clock. */
export const onWall = (clock: RecordingClock, { end, start }: Span): Span => ({
  start: wallAt(clock, start) / 1000,
  end: wallAt(clock, end) / 1000,
});

export const isBuilt = ({ built }: StreamSession, span: Span): boolean => built.some((one) => overlap(one, span));

/** What was written while a replay was recorded, by its own seconds. `from`: where it begins in the recording. */
export function chatOfReplay({ clock, recent }: StreamSession, from: Seconds, length: Seconds): ChatBins {
  const bins: ChatBins = [];
  for (const { at, ...event } of recent) {
    const seconds = (clock && secondsAt(clock, at)) ?? Number.NaN;
    if (seconds >= from && seconds < from + length) countInto(bins, seconds - from, event);
  }
  return bins;
}
