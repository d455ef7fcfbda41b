/** From what was said, and by whom, to an episode: what stays, who is seen, and the page that plays it. */
import { isSentenceEnd } from '@vantora/core/words/script/splitSentences.ts';
import type { RecordingSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import { silenceSettingOf } from '@vantora/studio-contracts/podcast/cutSettings.data.ts';
import { cutStyleOf } from '@vantora/studio-contracts/podcast/cutStyles.data.ts';
import type { EpisodeSettings, RecordedWord } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import type { EpisodePlan, EpisodeRows, Seating } from '@vantora/studio-contracts/podcast/episode.ts';
import type { CameraRecord } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { SNAP_S } from '@vantora/studio-contracts/words/wordTime.ts';
import { isFiller } from '@vantora/studio-contracts/words/fillers.ts';
import type { CloseUp } from '../framing/closeups.ts';
import type { EpisodeFaces } from '../framing/episodeFaces.ts';
import { planShots } from '../framing/planShots.ts';
import type { PlannedShot } from '../framing/shots.ts';
import { shotsOnCuts } from '../framing/shotsOnCuts.ts';
import type { SpeakerTurn } from '../people/seatsOfTurns.ts';
import { silencesBetween } from '../plan/pauses.ts';
import { planCuts } from '../plan/planCuts.ts';
import { findSetupTalk, limitSetupTalk } from '../plan/setupTalk.ts';
import { spansIn } from '../plan/snapCut.ts';
import { buildEpisodePage, type EpisodePageParts } from './episodePage.ts';
import { playWords } from './playWords.ts';
import { clipsInStep, lengthOfKeep, rowsOfEpisode, type RowParts } from './rowsOfEpisode.ts';

export interface EpisodeOrder extends Pick<RowParts, 'sounds' | 'srcOf'> {
  title: string;
  cameras: CameraRecord;
  settings: EpisodeSettings;
  /** With the seat of whoever says them, in order. */
  words: readonly RecordedWord[];
  seating?: Seating | undefined;
  turns: readonly SpeakerTurn[];
  /** Two people talk at once. */
  overlaps: readonly RecordingSpan[];
  laughs: readonly RecordingSpan[];
  /** Where the recorder's sound is quiet, in order. */
  gaps: readonly RecordingSpan[];
  grades: EpisodePageParts['grades'];
  /** Frames the shots on the people whom they show. */
  faces: (asked: {
    planned: readonly PlannedShot[];
    words: EpisodeRows['words'];
    keep: readonly RecordingSpan[];
    clips: ReturnType<typeof clipsInStep>;
    frame: Size;
  }) => Promise<EpisodeFaces>;
}

export interface MadeEpisode {
  plan: EpisodePlan;
  /** Without the page's fingerprint: others may lay something over it first. */
  rows: EpisodeRows;
  html: string;
}

const longSide = 1920;

/** The film has the shape of the camera that shows everybody, and no more pixels than pages play. */
function frameOf({ analysis, labels }: CameraRecord): Size {
  const camera = analysis.cameras.find(({ name }) => name === labels?.wide) ?? analysis.cameras[0];
  const { width, height } = camera?.size ?? { width: longSide, height: 1080 };
  const scale = longSide / Math.max(width, height, 1);
  const even = (pixels: number) => Math.round((pixels * scale) / 2) * 2;
  return { width: even(width), height: even(height) };
}

/** Some camera runs from here to there. */
function coveredBy(clips: readonly { start: Seconds; duration: Seconds }[], duration: Seconds): RecordingSpan {
  if (clips.length === 0) return { start: 0, end: duration };
  return {
    start: Math.max(0, Math.min(...clips.map(({ start }) => start))),
    end: Math.min(duration, Math.max(...clips.map((clip) => clip.start + clip.duration))),
  };
}

/** Of a sentence that begins before there is a picture, nothing stays; and so at the end. */
function wholeSentences({ start, end }: RecordingSpan, words: readonly RecordedWord[]): RecordingSpan {
  const breaks = thoughts(words);
  const first = words.findIndex((word) => word.start >= start - SNAP_S);
  const isWhole = (at: number) => at <= 0 || at >= words.length || isSentenceEnd(words[at - 1]!);
  const from = isWhole(first) ? start : (breaks.find((pause) => pause.end > start)?.end ?? start + breath) - breath;
  const last = words.findLastIndex((word) => word.end <= end + SNAP_S) + 1;
  const to = isWhole(last) ? end : (breaks.findLast((pause) => pause.start < end)?.start ?? end - breath) + breath;
  return to > from ? { start: Math.max(start, from), end: Math.min(end, to) } : { start, end };
}
const breath: Seconds = 0.2;

/** Only what is said decides: the same answer for pages that ask how long the episode will be. */
export function planTalk({
  words,
  settings,
  duration,
  ...more
}: {
  words: readonly RecordedWord[];
  settings: EpisodeSettings;
  duration: Seconds;
  laughs?: readonly RecordingSpan[];
  gaps?: readonly RecordingSpan[];
  covered?: RecordingSpan;
}) {
  const { max } = silenceSettingOf(settings.silence) ?? {};
  // An um that is cut leaves its pause behind, and that is one with the pauses beside it.
  const heard = settings.fillers === 'cut' ? words.filter(({ text }) => !isFiller(text)) : words;
  const silences = max === undefined ? [] : silencesBetween(heard, duration, max, more.gaps);
  const setup =
    settings.production === 'cut' ? limitSetupTalk(findSetupTalk(words, duration), duration) : { spans: [] };
  const plan = planCuts({ ...more, ...settings, words, duration, silences, production: setup.spans });
  return { plan, note: setup.note };
}

export async function makeEpisode(order: EpisodeOrder): Promise<MadeEpisode> {
  const { cameras, faces, gaps, grades, laughs, overlaps, seating, settings, srcOf, sounds, title, turns, words } =
    order;
  const { analysis, labels } = cameras;
  const { duration } = analysis.session;
  const clips = clipsInStep(analysis, cameras.nudges);
  const covered = wholeSentences(coveredBy(clips, duration), words);
  const { note, plan } = planTalk({ words, settings, duration, laughs, gaps, covered });
  const { keep } = plan;

  const planned = shotsOnCuts(
    planShots({
      ...{ turns, keep, laughs, overlaps },
      cameras: labels ?? { wide: null, labels: [] },
      style: cutStyleOf(settings.style)!,
      pauses: thoughts(words),
    }),
    keep,
  );
  const played = playWords(words, keep).words;
  const frame = frameOf(cameras);
  const framed = await faces({ planned, words: played, keep, clips, frame });
  const isQuietAt = (at: Seconds) => spansIn(gaps, { start: at - 0.005, end: at + 0.005 }).length > 0;
  const rowsIn = (closeups: readonly CloseUp[]) =>
    rowsOfEpisode({ analysis, labels, keep, mutes: plan.mutes, closeups, sounds, srcOf, isQuietAt, clips });
  const rows = rowsIn(framed.closeups);
  return {
    plan: {
      ...plan,
      ...settings,
      shots: framed.shots,
      recording: duration,
      ...(seating && { seating }),
      ...(note !== undefined && { note }),
    },
    rows: { schema: 1, rows, words: played, duration: lengthOfKeep(keep), keep, shift: 0 },
    html: buildEpisodePage({
      title,
      rows,
      keep,
      recording: duration,
      size: frame,
      grades,
      labelOf: (camera) => nameOn(cameras, camera),
    }),
  };
}

/** Where a camera may be left without cutting into a thought. */
const thoughts = (words: readonly RecordedWord[]): RecordingSpan[] =>
  words.flatMap((word, at) => {
    const next = words[at + 1];
    return next && isSentenceEnd(word) && next.start > word.end ? [{ start: word.end, end: next.start }] : [];
  });

/** The person whom a camera shows, as far as that is known. */
function nameOn({ labels }: Pick<CameraRecord, 'labels'>, camera: string): string {
  if (labels?.wide === camera) return 'Wide';
  const seat = labels?.labels.find((label) => label.camera === camera)?.seat;
  const name = typeof seat === 'number' ? labels?.people?.[seat]?.trim() : undefined;
  return name || camera;
}
