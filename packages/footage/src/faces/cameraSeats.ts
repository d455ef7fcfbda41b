/*
 * Finds out which camera shows the whole group, and which person each closer camera shows. Every
 * camera is sampled at fixed shares of its length, and the faces found are grouped into people.
 * Among cameras that show at least two people, the one with the smallest faces defines the seats.
 * The others are then matched against those seats by their largest faces. Embeddings must have
 * length 1 for the comparisons to hold.
 */
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { type Face, type FaceLook, largestOf, normalized, samePerson, similarity } from './face.ts';

export interface Camera {
  name: string;
  file: string;
  duration: Seconds;
}

interface CameraLabel {
  camera: string;
  /** Whom it shows: a number in the list of seats. */
  seat: number | null;
  /**
   * Mean similarity to the best seat, kept even when it is too low to name one; 0 for a wide
   * camera.
   */
  score: number;
  /**
   * The same for the runner-up, so that the distance between the two tells how clear the match is.
   */
  second: number;
  /** It shows all of them. */
  wide: boolean;
}

/**
 * Where no camera qualifies, `wide` and `seatsOn` are null, `seats` is empty and no label names a
 * seat.
 */
export interface SeatLabels {
  wide: string | null;
  /** From left to right. */
  seats: { index: number; x: number }[];
  seatsOn: string | null;
  labels: CameraLabel[];
}

const lookedAt = [0.08, 0.2, 0.32, 0.44, 0.56, 0.68, 0.8, 0.92];
const leastLooks = 3;
/** A camera that shows faces no larger than this, beside the widest one's, shows the room as well. */
const wideRatio = 1.3;

interface Seat {
  embedding: number[];
  x: number;
}

/** Who sits where, told from the widest camera, and whom each of the others shows. */
export async function findCameraSeats(
  cameras: readonly Camera[],
  look: (file: string, at: Seconds) => Promise<FaceLook | undefined>,
): Promise<SeatLabels> {
  const read = [];
  for (const { duration, file, name } of cameras) {
    const looks: Face[][] = [];
    for (const share of lookedAt) {
      const seen = await look(file, duration * share);
      if (seen) looks.push(seen.faces);
    }
    // The widest face of each look, with 0 for a look without faces.
    const widths = looks.map((faces) => Math.max(0, ...faces.map(({ w }) => w))).toSorted((a, b) => a - b);
    const big = widths[widths.length >> 1] ?? 0;
    const [seats, count] = [seatsOf(looks), looks.reduce((sum, faces) => sum + faces.length, 0)];
    read.push({ name, looks, seats, big, seen: count, carries: seats.length >= 2 && looks.length >= leastLooks });
  }
  // Smallest faces first; ties go to more seats, then to more faces seen.
  const [wide] = read
    .filter(({ carries }) => carries)
    .toSorted((a, b) => a.big - b.big || b.seats.length - a.seats.length || b.seen - a.seen);
  const unknown = { seat: null, score: 0, second: 0 };
  if (!wide) {
    const labels = read.map(({ name }) => ({ camera: name, ...unknown, wide: false }));
    return { wide: null, seats: [], seatsOn: null, labels };
  }
  return {
    wide: wide.name,
    seats: wide.seats.map(({ x }, index) => ({ index, x })),
    seatsOn: wide.name,
    labels: read.map((camera) => {
      // With faces 40 wide on the widest camera, another that carries seats counts as wide up to
      // 52.
      const isWide = camera === wide || (camera.carries && camera.big <= wide.big * wideRatio);
      const shown = isWide ? unknown : seatShown(camera.looks, wide.seats);
      return { camera: camera.name, ...shown, wide: isWide };
    }),
  };
}

/**
 * A face joins the first group whose summed direction is close enough, or else starts its own. A
 * group needs to hold at least half as many faces as there are looks, 4 of 8, so passers-by get no
 * seat.
 */
function seatsOf(looks: readonly Face[][]): Seat[] {
  const groups: { sum: number[]; x: number; count: number }[] = [];
  for (const face of looks.flat()) {
    const centre = face.x + face.w / 2;
    const group = groups.find(({ sum }) => similarity(normalized(sum), face.embedding) >= samePerson);
    if (group) {
      // Makes a new array, because the first sum is the face's own embedding and must not be
      // changed.
      group.sum = group.sum.map((value, at) => value + face.embedding[at]!);
      group.x += centre;
      group.count++;
    } else groups.push({ sum: face.embedding, x: centre, count: 1 });
  }
  return groups
    .filter(({ count }) => count >= Math.ceil(looks.length / 2))
    .map(({ count, sum, x }) => ({ embedding: normalized(sum), x: x / count }))
    .toSorted((a, b) => a.x - b.x);
}

function seatShown(looks: readonly Face[][], seats: readonly Seat[]) {
  const faces = looks.flatMap((look) => largestOf(look) ?? []);
  if (!faces.length) return { seat: null, score: 0, second: 0 };
  const scores = seats.map(({ embedding }, seat) => ({
    seat,
    score: faces.reduce((sum, face) => sum + similarity(face.embedding, embedding), 0) / faces.length,
  }));
  // `best` exists because the seats come from a camera with at least two.
  const [best, next] = scores.toSorted((a, b) => b.score - a.score);
  return { seat: best!.score >= samePerson ? best!.seat : null, score: best!.score, second: next?.score ?? 0 };
}
