/*
 * Picks the next editing steps that a recording gives reason for, each with a sentence and
 * sometimes chips. `editSignals` works out its figures from the words, labels and cuts it is
 * handed, and `add` enters a piece only if its condition holds, so a missing key means no reason
 * was found. Nothing is kept between calls.
 */
import { durationText } from '@vantora/core/words/script/scriptSummary.ts';
import type { RecordingSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { CutPlanSummary } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import type { EpisodeRecord } from '@vantora/studio-contracts/podcast/episode.ts';
import type { CameraLabels } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { plainWord } from '@vantora/studio-contracts/words/fillers.ts';
import { numbersSaid } from '../graphics/saidWords.ts';

interface Heard {
  words: readonly { text: string; end: Seconds }[];
  /** What there is to cut, whether it will be cut or not. */
  toCut: Pick<CutPlanSummary, 'ums' | 'pauses'>;
  cameras: number;
  labels: CameraLabels | undefined;
  /** None where they are not known. */
  laughs: readonly RecordingSpan[];
  /**
   * Zero counts as unknown: the end of the last word is used instead.
   */
  duration: Seconds;
  introductions: EpisodeRecord['introductions'];
  hasCaptions: boolean;
}

type Signals = Record<string, { why: string; chips: string[] }>;

/** So many ums and long pauses are worth a cut. */
const worthCutting = 8;
const leastFigures = 2;

/** What could be done next with a recording, and what speaks for it. */
export function editSignals(heard: Heard): Signals {
  const { cameras, duration, hasCaptions, introductions = [], labels, laughs, toCut, words } = heard;
  const { pauses, ums } = toCut;
  // Either list may be absent or shorter: two seats and three names make three people.
  const people = Math.max(labels?.seats.length ?? 0, labels?.people?.length ?? 0);
  const name = labels?.people?.find((one) => one.trim())?.trim() ?? 'They';
  const texts = words.map(({ text }) => text);
  const figures = numbersSaid(texts).size;
  const [introduced] = introductions;
  const length = duration || (words.at(-1)?.end ?? 0);
  const signals: Signals = {};
  const add = (piece: string, isTrue: boolean, why: string, chips: string[] = []) => {
    if (isTrue) signals[piece] = { why, chips };
  };
  // Ums and pauses count together: 5 and 3 reach the threshold of 8, 5 and 2 do not.
  add('fill', ums + pauses >= worthCutting, `${ums} ums and ${pauses} long pauses in ${durationText(length)}`, [
    `${ums} ums`,
    `${pauses} pauses`,
  ]);
  add('gfx', figures >= leastFigures, `${name} says ${figures} figures${saysList(texts) ? ' and a list' : ''}`);
  // Needs a real `if`, since the arguments are worked out before `add` can test anything and
  // `introduced` may be undefined.
  if (introduced) add('names', true, `${introduced.name} at ${durationText(introduced.at)}`);
  add('clips', laughs.length > 0, `${laughs.length} laugh${laughs.length === 1 ? '' : 's'} worth a clip`);
  add('cut', cameras > 1 && people > 1, `${cameras} cameras, ${people} people talking`);
  // Only an explicit null holds this back; missing labels or a missing pick do not.
  add('cap', !hasCaptions && labels?.captionPick !== null, 'No captions yet');
  return signals;
}

/** "First … second", in this order. */
function saysList(texts: readonly string[]): boolean {
  const words = texts.map(plainWord);
  const first = words.findIndex((word) => word === 'first' || word === 'firstly');
  // Searches from the first "first" on, so "second" said only before it makes no list.
  return first >= 0 && words.slice(first).some((word) => word === 'second' || word === 'secondly');
}
