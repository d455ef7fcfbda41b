/** What stays of a talk, and who is seen: decided by what was said. Two hours of it take a second. */
import { isSentenceEnd } from '@vantora/core/words/script/splitSentences.ts';
import type { RecordingSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type {
  CutPlan,
  CutPlanSummary,
  EpisodeSettings,
  RecordedWord,
} from '@vantora/studio-contracts/podcast/cutPlan.ts';
import { silenceSettingOf } from '@vantora/studio-contracts/podcast/cutSettings.data.ts';
import { cutStyleOf } from '@vantora/studio-contracts/podcast/cutStyles.data.ts';
import type { EpisodeWord } from '@vantora/studio-contracts/podcast/episode.ts';
import type { CameraLabels, PlacedClip } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { SNAP_S } from '@vantora/studio-contracts/words/wordTime.ts';
import { madeWide, seatCameras } from '../framing/madeWide.ts';
import { planShots } from '../framing/planShots.ts';
import type { PlannedShot } from '../framing/shots.ts';
import { shotsOnCuts } from '../framing/shotsOnCuts.ts';
import type { SpeakerTurn } from '../people/seatsOfTurns.ts';
import { isUm } from '../plan/findWordCuts.ts';
import { silencesBetween } from '../plan/pauses.ts';
import { planCuts } from '../plan/planCuts.ts';
import { summarizeCutPlan } from '../plan/planSummary.ts';
import { findSetupTalk, limitSetupTalk } from '../plan/setupTalk.ts';
import { playWords } from './playWords.ts';

interface Talk {
  words: readonly RecordedWord[];
  settings: EpisodeSettings;
  duration: Seconds;
  laughs?: readonly RecordingSpan[];
  gaps?: readonly RecordingSpan[];
  covered?: RecordingSpan;
}

/** Some camera runs from here to there. */
function coveredBy(clips: readonly { start: Seconds; duration: Seconds }[], duration: Seconds): RecordingSpan {
  if (clips.length === 0) return { start: 0, end: duration };
  return {
    start: Math.max(0, Math.min(...clips.map(({ start }) => start))),
    end: Math.min(duration, Math.max(...clips.map((clip) => clip.start + clip.duration))),
  };
}

/** Of a sentence that begins before there is a picture, nothing stays; and so at the end. Half of a word is understood. */
function wholeSentences(
  { start, end }: RecordingSpan,
  words: readonly RecordedWord[],
  duration: Seconds,
): RecordingSpan {
  const breaks = thoughts(words);
  const middleOf = (word: RecordedWord) => (word.start + word.end) / 2;
  const isWhole = (at: number) => at <= 0 || at >= words.length || isSentenceEnd(words[at - 1]!);
  const first = words.findIndex((word) => middleOf(word) >= start);
  const from = isWhole(first) ? start : (breaks.find((pause) => pause.end > start)?.end ?? start + breath) - breath;
  // Recognisers let the last word run on behind the sound; nothing is missing there.
  const last = end > duration - SNAP_S ? words.length : words.findLastIndex((word) => middleOf(word) <= end) + 1;
  const to = isWhole(last) ? end : (breaks.findLast((pause) => pause.start < end)?.start ?? end - breath) + breath;
  const whole = {
    start: from - start > longestLost ? start : Math.max(start, from),
    end: end - to > longestLost ? end : Math.min(end, to),
  };
  return whole.end > whole.start ? whole : { start, end };
}
const breath: Seconds = 0.2;
/** Where no sentence ends for longer, half of one is better than none of what was said. */
const longestLost: Seconds = 8;

function planTalk({ words, settings, duration, ...more }: Talk): { plan: CutPlan; note?: string | undefined } {
  const { max } = silenceSettingOf(settings.silence) ?? {};
  // An um that is cut leaves its pause behind, and that is one with the pauses beside it.
  const heard = settings.fillers === 'cut' ? words.filter((_, at) => !isUm(words, at)) : words;
  const silences = max === undefined ? [] : silencesBetween(heard, duration, max, more.gaps);
  const setup =
    settings.production === 'cut' ? limitSetupTalk(findSetupTalk(words, duration), duration) : { spans: [] };
  const plan = planCuts({ ...more, ...settings, words, duration, silences, production: setup.spans });
  return { plan, note: setup.note };
}

/** Where a camera may be left without cutting into a thought. */
const thoughts = (words: readonly RecordedWord[]): RecordingSpan[] =>
  words.flatMap((word, at) => {
    const next = words[at + 1];
    return next && isSentenceEnd(word) && next.start > word.end ? [{ start: word.end, end: next.start }] : [];
  });

interface Asked extends Omit<Talk, 'covered'> {
  clips: readonly PlacedClip[];
  turns: readonly SpeakerTurn[];
  overlaps: readonly RecordingSpan[];
  labels: CameraLabels | undefined;
}

interface PlannedEpisode {
  plan: CutPlan;
  /** Why less is cut than was asked for. */
  note?: string | undefined;
  planned: PlannedShot[];
  played: EpisodeWord[];
}

/** By name, so that a thread can be asked for it: what goes in and comes out is plain data. */
export const episodeWork = {
  shots({ clips, labels, overlaps, turns, ...talk }: Asked): PlannedEpisode {
    const { duration, laughs = [], settings, words } = talk;
    const { note, plan } = planTalk({ ...talk, covered: wholeSentences(coveredBy(clips, duration), words, duration) });
    const { keep } = plan;
    const known = labels?.labels ?? [];
    const others = [...new Set(clips.map(({ camera }) => camera))].filter(
      (name) => !known.some(({ camera }) => camera === name),
    );
    // Nobody may have told yet whom the cameras show.
    const labelled = [...known, ...others.map((camera) => ({ camera, seat: null }))];
    const shots = planShots({
      ...{ turns, keep, laughs, overlaps },
      cameras: { labels: labelled, wide: seatCameras(labels, clips).length ? madeWide : (labels?.wide ?? null) },
      style: cutStyleOf(settings.style)!,
      pauses: thoughts(words),
    });
    return { plan, note, planned: shotsOnCuts(shots, keep), played: playWords(words, keep).words };
  },

  /** How long an episode would be, and what there is to cut whether it will be cut or not. */
  estimate({ words, settings, duration }: Talk): { seconds: Seconds; toCut: Pick<CutPlanSummary, 'ums' | 'pauses'> } {
    const { plan } = planTalk({ words, settings, duration });
    const all = planTalk({ words, settings: { ...settings, silence: 'faster', fillers: 'cut' }, duration }).plan;
    const { pauses, ums } = summarizeCutPlan(all, duration);
    return {
      seconds: Math.round(plan.keep.reduce((sum, { start, end }) => sum + end - start, 0) * 10) / 10,
      toCut: { ums, pauses },
    };
  },
};

export type EpisodeWork = typeof episodeWork;
export type AskEpisodeWork = <Name extends keyof EpisodeWork>(
  name: Name,
  request: Parameters<EpisodeWork[Name]>[0],
) => Promise<ReturnType<EpisodeWork[Name]>>;
