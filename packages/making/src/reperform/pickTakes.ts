import { failsAlways, takesOf } from './answers.ts';
import { driftOf, type HeadTrack } from './headTrack.ts';
import type { ReperformPiece, ReperformTake } from './job.ts';

/** Of 255: a take beyond it shows another place. */
const mostScene = 45;
/** In heights of a head: beyond the first another take is worth its price, beyond the second it would be no better. */
const mostDrift = 0.25;
const hopelessDrift = 0.8;

export type Picked =
  | { pick: NonNullable<ReperformPiece['pick']> }
  /** One more take may be better. */
  | 'more'
  /** None can be used. */
  | 'none';

/** The take of a piece that follows the source closest. `most`: how many the agent has allowed. */
export function pickTake(piece: ReperformPiece, source: HeadTrack, most: number): Picked {
  const read = piece.takes.filter(({ read: measures }) => measures);
  const made = takesOf(piece);
  const canGrow = !failsAlways(piece) && made < (piece.retried ? 2 * most : most);
  const inPlace = read.filter((take) => take.read!.scene <= mostScene);
  const closest = closestOf(inPlace, source);
  if (!closest && inPlace.length < read.length && canGrow) return 'more';
  const pick = closest ?? closestOf(read, source);
  if (!pick) return 'none';
  const isHopeless = made >= 2 && pick.drift > hopelessDrift;
  return pick.drift > mostDrift && canGrow && !isHopeless ? 'more' : { pick };
}

function closestOf(takes: readonly ReperformTake[], source: HeadTrack) {
  const usable = takes.filter(({ read }) => read!.leakWhy === null);
  const compared = usable.map(({ number, read }) => ({ number, ...driftOf(source, read!.track) }));
  return compared.toSorted((one, other) => one.drift - other.drift)[0];
}
