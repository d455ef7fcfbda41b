/** The page of an episode: the recorder's sound, and over it one camera after another. */
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE, freshEditId } from '@vantora/core/contract/names.ts';
import { hiddenTimeText } from '@vantora/core/words/hiddenAttribute.ts';
import { escapeAttribute } from '@vantora/parsers/html/patchTag.ts';
import type { RecordingSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { EpisodeRow } from '@vantora/studio-contracts/podcast/episode.ts';
import type { CameraGrade } from '@vantora/studio-contracts/podcast/grade.ts';
import type { Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { SEAM_FADES, SILENCE, WORD_ATTRIBUTES, type HiddenTime } from '@vantora/studio-contracts/words/cutRecords.ts';
import { roundTime, SAME_MOMENT } from '@vantora/studio-contracts/words/wordTime.ts';
import { laneElements, laneIdOf, lanesHead } from '../colour/colourLanes.ts';
import { fullFrame } from '../framing/closeups.ts';

/**
 * `rows` are timed in the episode, `keep` in the recording. Both have to be in order of time:
 * `cutsOf` measures a gap from the end of the span before, and `piecesOf` compares a row with the
 * last one of its source.
 */
export interface EpisodePageParts {
  title: string;
  rows: readonly EpisodeRow[];
  keep: readonly RecordingSpan[];
  /** Length of the whole recording. */
  recording: Seconds;
  size: Size;
  /** By camera. */
  grades: Readonly<Record<string, CameraGrade>>;
  /** Whom a camera shows, or its name. */
  labelOf: (camera: string) => string;
}

/** The sound's clips are one family of this name, by which a film of a recorder is known. */
const soundFamily = 'recorder';

/** A clip on the page, and the one that it was cut from. */
interface Piece {
  row: EpisodeRow;
  id: string;
  editId: string;
  family: string;
  joint: string | undefined;
  /**
   * Also set on an earlier piece when a later one continues it, so it is final once all rows have
   * been walked.
   */
  isCut: boolean;
}

/**
 * The cuts come first, since pieces are joined across them. Elements and hidden time must use the
 * same pieces: each has drawn a fresh edit id, and the record on the root refers to clips by these
 * ids.
 */
export function buildEpisodePage({ title, rows, keep, recording, size, grades, labelOf }: EpisodePageParts): string {
  // Portrait rows get no clip here, no colour lane and no part in the hidden time.
  const shown = rows.filter(({ portrait }) => !portrait);
  const cuts = cutsOf(keep, recording);
  const pieces = piecesOf(shown, cuts);
  // The first sound clip gives the family that each picture names as what it was filmed with.
  // Without sound that attribute is left out.
  const [sound] = pieces.filter(({ row }) => row.kind === 'audio');
  let silences = 0;
  const elements = pieces.map((piece) => {
    const { row, id, editId, family, joint, isCut } = piece;
    const isSound = row.kind === 'audio';
    // The number goes up for silent rows alone, as the right side is not reached for others. Such
    // a clip gets volume 0 and a record of the former value, `null`.
    const fix = row.silent && `${SILENCE}${(silences += 1)}`;
    const attributes = {
      id,
      class: 'clip',
      [ATTRIBUTE.editId]: editId,
      src: row.src.split('/').map(encodeURIComponent).join('/'),
      [ATTRIBUTE.start]: text(row.start),
      [ATTRIBUTE.duration]: text(row.duration),
      [ATTRIBUTE.mediaStart]: row.mediaStart > 0 && text(row.mediaStart),
      [ATTRIBUTE.trackIndex]: text(row.track),
      [ATTRIBUTE.trackKind]: row.kind,
      [ATTRIBUTE.label]: isSound ? 'Recorder' : row.camera && labelOf(row.camera),
      [ATTRIBUTE.fadeIn]: row.fadeIn !== undefined && text(row.fadeIn),
      [ATTRIBUTE.fadeOut]: row.fadeOut !== undefined && text(row.fadeOut),
      [ATTRIBUTE.colorGroup]: row.camera && laneIdOf(row.camera),
      [WORD_ATTRIBUTES.filmedWith]: !isSound && sound?.family,
      [WORD_ATTRIBUTES.splitRoot]: isCut && family,
      [WORD_ATTRIBUTES.joint]: joint,
      ...(fix && {
        [ATTRIBUTE.volume]: '0',
        [WORD_ATTRIBUTES.fix]: fix,
        [WORD_ATTRIBUTES.was]: JSON.stringify({ [ATTRIBUTE.volume]: null }),
      }),
      style: row.style !== undefined && row.style !== fullFrame && row.style,
    };
    // Pictures are muted, because the sound comes from the recorder's clips.
    return `    <${row.kind}${markup(attributes)}${isSound ? '' : ' muted playsinline'}></${row.kind}>`;
  });
  const cameras = [...new Set(shown.flatMap(({ camera }) => camera ?? []))];
  // Taken from the kept spans, not from the rows, so it agrees with the moments that `cutsOf`
  // counts up.
  const duration = keep.reduce((sum, { start, end }) => sum + end - start, 0);
  const root = {
    id: 'film',
    [ATTRIBUTE.editId]: freshEditId(),
    [ATTRIBUTE.compositionId]: 'film',
    [ATTRIBUTE.width]: text(size.width),
    [ATTRIBUTE.height]: text(size.height),
    [ATTRIBUTE.start]: '0',
    [ATTRIBUTE.duration]: text(duration),
    [WORD_ATTRIBUTES.hidden]: hiddenTimeText(hiddenTimes(cuts, pieces)),
  };
  return `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8">
    <title>${title.replaceAll('&', '&amp;').replaceAll('<', '&lt;')}</title>
    <style>
      body { margin: 0; background: #000; }
      #film { position: relative; width: ${size.width}px; height: ${size.height}px; overflow: hidden; background: #000; }
      #film > video { ${fullFrame.replaceAll(':', ': ').replaceAll(';', '; ')}; }
    </style>
    ${lanesHead}
  </head>
  <body>
    <div${markup(root)} ${ATTRIBUTE.noTimeline}>
${[...elements, ...laneElements(cameras, grades).map((lane) => `    ${lane}`)].join('\n')}
    </div>
  </body>
</html>
`;
}

const text = (seconds: number) => String(roundTime(seconds));

/**
 * A value that is no string leaves its attribute out, which lets callers put a condition before a
 * value. The text "0" is a string and stays.
 */
const markup = (attributes: Record<string, string | false | null | undefined>): string =>
  Object.entries(attributes)
    .map(([name, value]) => (typeof value === 'string' ? ` ${name}="${escapeAttribute(value, '"')}"` : ''))
    .join('');

/**
 * `at` is a moment of the episode, `seconds` the length of recording that is missing there.
 */
interface PlannedGap {
  at: Seconds;
  seconds: Seconds;
}

/** What is left out of the recording, by the moment of the episode where it is missing. */
function cutsOf(keep: readonly RecordingSpan[], recording: Seconds): PlannedGap[] {
  // Keeping 0 to 10 and 12 to 20 of 25 seconds gives 2 seconds missing at 10 and 5 missing at 18.
  const cuts: PlannedGap[] = [];
  let [at, from] = [0, 0];
  // The empty span at the recording's end lets the loop see what is cut after the last kept one.
  for (const { start, end } of [...keep, { start: recording, end: recording }]) {
    if (start - from > SAME_MOMENT) cuts.push({ at: roundTime(at), seconds: roundTime(start - from) });
    at += end - start;
    from = end;
  }
  return cuts;
}

/** Clips that play on behind a cut are pieces of one: what was cut between them can come back. */
function piecesOf(rows: readonly EpisodeRow[], cuts: readonly PlannedGap[]): Piece[] {
  const cutAt = cutFinder(cuts);
  const last = new Map<string, Piece>();
  const numbers = { sound: 0, picture: 0 };
  return rows.map((row) => {
    const isSound = row.kind === 'audio';
    // Kind and source together, so sound and picture from one file do not continue each other.
    const before = last.get(`${row.kind} ${row.src}`);
    const missing = cutAt(row.start)?.seconds ?? 0;
    const end = before && before.row.start + before.row.duration;
    // A piece that ends at 10 in the episode and in its file, with 2 seconds cut there, is
    // continued by a row that starts at 10 with media start 12. A named join, another style or a
    // slip above `mostSlip` begins a new family.
    const playsOn =
      before !== undefined &&
      row.join === undefined &&
      Math.abs(end! - row.start) <= SAME_MOMENT &&
      Math.abs(before.row.mediaStart + before.row.duration + missing - row.mediaStart) <= mostSlip &&
      before.row.style === row.style;
    // A sound that plays on takes the next number of its family, such as "recorder-1-2" after
    // "recorder-1". Pictures are numbered straight through, and their family shows in `family`
    // alone.
    const id = isSound
      ? playsOn
        ? `${before.family}-${countOf(before) + 1}`
        : `${soundFamily}-${(numbers.sound += 1)}`
      : `clip-video-${(numbers.picture += 1)}`;
    const piece: Piece = {
      row,
      id,
      editId: freshEditId(),
      family: playsOn ? before.family : id,
      joint: playsOn ? before.editId : undefined,
      isCut: playsOn || missing > 0,
    };
    // The earlier piece learns here that it was cut, so both sides of the seam get the family's
    // name.
    if (playsOn) before.isCut = true;
    last.set(`${row.kind} ${row.src}`, piece);
    return piece;
  });
}
/** Clips of one camera are set right against its clock again and again. */
const mostSlip: Seconds = 0.02;

/** "recorder-1-7" is the seventh of its family; the first has the family's own name. */
const countOf = ({ id, family }: Piece): number => Number(id.slice(family.length + 1)) || 1;

function cutFinder(cuts: readonly PlannedGap[]): (at: Seconds) => PlannedGap | undefined {
  // Whole milliseconds serve as keys, and the neighbours are tried too, since sums of rounded
  // times can miss by one.
  const byMoment = new Map(cuts.map((cut) => [Math.round(cut.at * 1000), cut]));
  return (at) => {
    const moment = Math.round(at * 1000);
    return byMoment.get(moment) ?? byMoment.get(moment - 1) ?? byMoment.get(moment + 1);
  };
}

/** As edits by words keep it: the Script shows what is missing, and gives it back. */
function hiddenTimes(cuts: readonly PlannedGap[], pieces: readonly Piece[]): HiddenTime[] {
  const cutAt = cutFinder(cuts);
  const begun = new Map<PlannedGap, Piece[]>();
  const ended = new Map<PlannedGap, Piece[]>();
  const add = (found: typeof begun, time: Seconds, piece: Piece) => {
    const cut = cutAt(time);
    // Clips also meet where the camera merely changes; with no cut at that moment there is nothing
    // to record.
    if (cut) found.set(cut, [...(found.get(cut) ?? []), piece]);
  };
  for (const piece of pieces) {
    add(begun, piece.row.start, piece);
    add(ended, piece.row.start + piece.row.duration, piece);
  }
  return cuts.map((cut) => hiddenTime(cut, begun.get(cut) ?? [], ended.get(cut) ?? []));
}

function hiddenTime({ at, seconds }: PlannedGap, begun: readonly Piece[], ended: readonly Piece[]): HiddenTime {
  // Where no clip begins, the cut is taken as the one at the episode's end, and what ends there is
  // extended instead.
  const isLast = begun.length === 0;
  const soundOf = (pieces: readonly Piece[]) => pieces.find(({ row }) => row.kind === 'audio');
  const beside = soundOf(isLast ? ended : begun);
  // From the sound that ends at the cut comes the fade out, from the one that begins there the
  // fade in; they are recorded if one differs from the quiet fade.
  const fades = [soundOf(ended)?.row.fadeOut ?? SEAM_FADES.quiet, soundOf(begun)?.row.fadeIn ?? SEAM_FADES.quiet] as [
    Seconds,
    Seconds,
  ];
  // The first number is how much of the missing time a clip cannot show. With 2 seconds cut, a
  // media start of 0.5 gives 1.5, and one of 12 gives 0.
  const edges = isLast
    ? ended.map(({ editId }): [string, [null, number]] => [editId, [null, seconds]])
    : begun.map(({ editId, row }): [string, [number, null]] => [
        editId,
        // A camera that was not yet running then has nothing to show before its first picture.
        [roundTime(Math.max(0, seconds - row.mediaStart)), null],
      ]);
  return {
    at,
    seconds,
    ...(beside && { beside: { id: beside.editId, by: isLast ? 'end' : 0, isOwn: true } }),
    ...(fades.some((fade) => fade !== SEAM_FADES.quiet) && { fades }),
    agent: [[0, seconds]],
    edges: Object.fromEntries(edges),
  };
}
