import type { SeatLabels } from '@vantora/footage/faces/cameraSeats.ts';
import type { CameraLabels, Seat } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { CameraSound } from '../sound/cameraSound.ts';
import type { SpeakerTurn } from '../people/seatsOfTurns.ts';

/** Decibels by which a camera must hear one person better than the talk as a whole. */
const leastRise = 0.7;

/** Each camera's own person, as its microphone tells: whoever it hears better than the others. */
export function seatsByEar(sounds: readonly CameraSound[], turns: readonly SpeakerTurn[]): Map<string, Seat> {
  const rises: { camera: string; seat: Seat; rise: number }[] = [];
  const seats = [...new Set(turns.map((turn) => turn.seat))];
  for (const camera of new Set(sounds.map((sound) => sound.camera))) {
    const own = sounds.filter((sound) => sound.camera === camera);
    const levels = seats.map((seat) =>
      levelDuring(
        own,
        turns.filter((turn) => turn.seat === seat),
      ),
    );
    // Whoever talks most must not count more.
    const known = levels.filter(Number.isFinite);
    const all = known.reduce((sum, level) => sum + level, 0) / known.length;
    rises.push(...seats.map((seat, at) => ({ camera, seat, rise: levels[at]! - all })));
  }
  const found = new Map<string, Seat>();
  for (const { camera, rise, seat } of rises.toSorted((a, b) => b.rise - a.rise))
    if (rise >= leastRise && !found.has(camera) && ![...found.values()].includes(seat)) found.set(camera, seat);
  return found;
}

function levelDuring(sounds: readonly CameraSound[], turns: readonly SpeakerTurn[]): number {
  const levels = sounds.flatMap(({ hop, levels: of, start }) =>
    turns.flatMap((turn) =>
      of.slice(Math.max(0, Math.ceil((turn.start - start) / hop)), Math.max(0, Math.floor((turn.end - start) / hop))),
    ),
  );
  return levels.toSorted((a, b) => a - b)[levels.length >> 1] ?? NaN;
}

/**
 * Whom each camera shows. Faces tell who sits where; a person's seat is that of their microphone, so that whoever speaks is
 * shown. `mics`: how many microphones there are.
 */
export function labelCameras(
  cameras: readonly string[],
  faces: SeatLabels | undefined,
  byEar: ReadonlyMap<string, Seat>,
  mics: number,
): CameraLabels {
  const shownBy = (place: number) => faces?.labels.find(({ seat, wide }) => seat === place && !wide)?.camera;
  const seenWide = faces?.labels.flatMap(({ camera, wide }) => (wide ? [camera] : [])) ?? [];
  // A close camera may have a neighbour in its picture, but it hears its own person best.
  const far = seenWide.filter((camera) => !byEar.has(camera));
  const wides = far.length > 0 ? far : seenWide;
  const widest = wides.find((camera) => camera === faces?.wide) ?? wides[0] ?? null;
  const places = faces?.seats.map(({ index }) => index) ?? [];
  const taken = new Set<Seat>();
  const seatOf = new Map<number, Seat>();
  for (const place of places) {
    const heard = byEar.get(shownBy(place) ?? '');
    if (heard !== undefined) seatOf.set(place, heard);
    if (heard !== undefined) taken.add(heard);
  }
  for (const place of places) {
    if (seatOf.has(place)) continue;
    const free = [0, 1, 2, 3, 4, 5, 6, 7].find((seat) => !taken.has(seat));
    if (free === undefined) break;
    seatOf.set(place, free);
    taken.add(free);
  }
  const labels = cameras.map((camera): CameraLabels['labels'][number] => {
    if (wides.includes(camera)) return { camera, seat: null, wide: true };
    const place = faces?.labels.find((label) => label.camera === camera)?.seat ?? null;
    return { camera, seat: (place === null ? undefined : seatOf.get(place)) ?? byEar.get(camera) ?? null };
  });
  const seats = places.flatMap((place) => seatOf.get(place) ?? []);
  const more = Array.from({ length: mics }, (_, seat) => seat).filter((seat) => !seats.includes(seat));
  return { wide: widest, seats: [...seats, ...more], labels };
}
