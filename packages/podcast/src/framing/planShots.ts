/** Which camera the episode shows when: whoever speaks, all of them when they speak together, and nothing for too long. */
import type { EpisodeSeconds, EpisodeSpan, RecordingSpan } from '@vantora/studio-contracts/podcast/clocks.ts';
import type { Seat } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import {
  type Framing,
  hair,
  keptBefore,
  lengthOf,
  mergeShots,
  type PlannedShot,
  type ShotCameras,
  type ShotStyle,
  type SpeakerTurn,
} from './shots.ts';

export interface ShotOrder {
  turns: readonly SpeakerTurn[];
  /** What the episode plays of the recording. */
  keep: readonly RecordingSpan[];
  cameras: ShotCameras;
  style: ShotStyle;
  laughs?: readonly RecordingSpan[];
  /** Two people talk at once. */
  overlaps?: readonly RecordingSpan[];
  /** Where a sentence or a thought ends; also pauses that are cut out. A long shot is left only there, or after a laugh. */
  pauses?: readonly RecordingSpan[];
}

/** How much closer the only camera comes when there is no other one to cut to. */
const closer = 1.2;

/** Shots from 0 to the episode's end, without a gap. */
export function planShots(order: ShotOrder): PlannedShot[] {
  const { cameras, laughs = [], overlaps = [], pauses = [], style, turns } = order;
  const keep = order.keep.toSorted((a, b) => a.start - b.start);
  const total = keep.reduce((sum, span) => sum + lengthOf(span), 0);
  const whole = framingOf(cameras, null);
  if (total <= hair || !whole) return [];
  if (!style.speakerCuts) return [{ start: 0, end: total, ...whole, why: 'one shot' }];

  const spansOf = (spans: readonly RecordingSpan[]) =>
    spans
      .map(({ end, start }) => ({ start: keptBefore(keep, start), end: keptBefore(keep, end) }))
      .filter((span) => lengthOf(span) > hair)
      .toSorted((a, b) => a.start - b.start);
  const showAll = (shots: readonly PlannedShot[], spans: readonly EpisodeSpan[], why: string) => {
    const { wide } = cameras;
    if (wide === null) return mergeShots(shots);
    const lay = (laid: readonly PlannedShot[], span: EpisodeSpan) =>
      layWide(laid, { ...span, camera: wide, seat: null, zoom: 1, why }, style.minShot);
    return mergeShots(spans.reduce(lay, shots));
  };
  const cutPoints = [...pauses, ...laughs].map(({ end }) => keptBefore(keep, end)).toSorted((a, b) => a - b);

  const said = style.favorLead ? favourLead(turns, style) : turns;
  const spoken = showAll(shotsOfTurns(said, { keep, total, cameras, whole }), spansOf(overlaps), 'two people talking');
  const settled = withoutShort(spoken, style.minShot, cameras.wide).flatMap((shot) =>
    breakLong(shot, awayFrom(shot, cameras), cutPoints, style),
  );
  const laughed = spansOf(laughs).map(({ end, start }) => {
    const until = Math.min(total, Math.max(end, start + style.minShot));
    return { start: Math.max(0, Math.min(start, until - style.minShot)), end: until };
  });
  return showAll(settled, laughed, 'people laughing');
}

/** Null stands for everybody. Who has no camera is seen on the one that shows all, or else on any. */
function framingOf({ labels, wide }: ShotCameras, seat: Seat | null): Framing | undefined {
  const own = seat === null ? undefined : labels.find((label) => label.seat === seat && !label.wide);
  if (own) return { camera: own.camera, seat, zoom: 1 };
  if (wide !== null) return { camera: wide, seat: null, zoom: 1 };
  const first = labels.find((label) => label.seat !== null) ?? labels[0];
  return first && { camera: first.camera, seat: first.seat, zoom: 1 };
}

function shotsOfTurns(
  turns: readonly SpeakerTurn[],
  {
    cameras,
    keep,
    total,
    whole,
  }: { keep: readonly RecordingSpan[]; total: EpisodeSeconds; cameras: ShotCameras; whole: Framing },
): PlannedShot[] {
  const said = turns
    .map((turn) => ({ ...turn, start: keptBefore(keep, turn.start), end: keptBefore(keep, turn.end) }))
    .filter((turn) => lengthOf(turn) > hair)
    .toSorted((a, b) => a.start - b.start);
  if (!said.length) return [{ start: 0, end: total, ...whole, why: 'nobody speaks' }];
  // Whoever spoke last is shown until somebody else begins.
  return said.map(({ seat, start }, at) => ({
    start: at === 0 ? 0 : start,
    end: said[at + 1]?.start ?? total,
    ...(framingOf(cameras, seat) ?? whole),
    why: 'speaks',
  }));
}

/** What others throw in while the one speaks who speaks most is heard, and not seen. */
function favourLead(turns: readonly SpeakerTurn[], { minShot }: ShotStyle): SpeakerTurn[] {
  const spoken = new Map<Seat, Seconds>();
  for (const turn of turns) spoken.set(turn.seat, (spoken.get(turn.seat) ?? 0) + lengthOf(turn));
  const lead = [...spoken].toSorted(([, a], [, b]) => b - a)[0]?.[0];
  return turns.map((turn) =>
    lead !== undefined && turn.seat !== lead && lengthOf(turn) < 2 * minShot ? { ...turn, seat: lead } : turn,
  );
}

/** Lays the shot of everybody over others; what it would leave too short of its neighbours, it takes. */
function layWide(shots: readonly PlannedShot[], over: PlannedShot, minShot: Seconds): PlannedShot[] {
  const before = shots
    .filter(({ start }) => start < over.start - hair)
    .map((shot) => ({ ...shot, end: Math.min(shot.end, over.start) }));
  const after = shots
    .filter(({ end }) => end > over.end + hair)
    .map((shot) => ({ ...shot, start: Math.max(shot.start, over.end) }));
  const wide = { ...over };
  const [last, next] = [before.at(-1), after[0]];
  if (last && lengthOf(last) < minShot - hair) wide.start = before.pop()!.start;
  if (next && lengthOf(next) < minShot - hair) wide.end = after.shift()!.end;
  return [...before, wide, ...after];
}

/**
 * A word thrown in changes no picture. When several people speak briefly in turn, all are shown, or else the one who
 * has most of it.
 */
function withoutShort(shots: readonly PlannedShot[], minShot: Seconds, wide: string | null): PlannedShot[] {
  const isShort = (shot: PlannedShot) => lengthOf(shot) < minShot - hair;
  const runs: PlannedShot[][] = [];
  for (const shot of shots) {
    const run = runs.at(-1);
    if (run && isShort(shot) && isShort(run[0]!)) run.push(shot);
    else runs.push([shot]);
  }
  const settled: PlannedShot[] = [];
  for (const run of runs) {
    const [start, end] = [run[0]!.start, run.at(-1)!.end];
    const longest = run.reduce((best, shot) => (lengthOf(shot) > lengthOf(best) ? shot : best));
    const framing =
      run.length > 1 && wide !== null ? { camera: wide, seat: null, zoom: 1, why: 'a quick exchange' } : {};
    const shot = { ...longest, ...framing, start, end };
    const last = settled.at(-1);
    if (last && isShort(shot)) last.end = end;
    else if (last && isShort(last)) settled[settled.length - 1] = { ...shot, start: last.start };
    else settled.push(shot);
  }
  return mergeShots(settled);
}

/** What a long shot is left for: everybody, else somebody who listens, else the same person from closer by. */
function awayFrom(shot: PlannedShot, cameras: ShotCameras): Framing | undefined {
  if (cameras.wide !== null && cameras.wide !== shot.camera) return { camera: cameras.wide, seat: null, zoom: 1 };
  const other = cameras.labels.find(({ camera, seat, wide }) => camera !== shot.camera && seat !== null && !wide);
  if (other) return { camera: other.camera, seat: other.seat, zoom: 1 };
  return shot.camera === cameras.wide ? undefined : { camera: shot.camera, seat: shot.seat, zoom: shot.zoom * closer };
}

function breakLong(
  shot: PlannedShot,
  away: Framing | undefined,
  cutPoints: readonly EpisodeSeconds[],
  { awayShot, maxShot, minShot }: ShotStyle,
): PlannedShot[] {
  if (!away) return [shot];
  const awaySeconds = Math.max(awayShot, minShot);
  const parts: PlannedShot[] = [];
  let [start, why] = [shot.start, shot.why];
  const leaveAt = () =>
    cutPoints.find((at) => at >= start + maxShot - hair && at <= shot.end - awaySeconds - minShot + hair);
  for (let at = leaveAt(); at !== undefined; at = leaveAt()) {
    parts.push({ ...shot, start, end: at, why });
    parts.push({ ...away, start: at, end: at + awaySeconds, why: 'away from a long shot' });
    [start, why] = [at + awaySeconds, 'back from a long shot'];
  }
  return [...parts, { ...shot, start, why }];
}
