/*
 * Checks what a page sends about names, camera picks and captions, and works it into the labels.
 * The checks take unknown input and throw a `Refusal` for anything that does not fit; seats are
 * whole numbers from 0 to 7. What `checkBySeat` returns is the list of changes that `setBySeat`
 * takes. `pickCamera` changes the labels it is given, whereas `setBySeat` returns a new record.
 */
import type { CameraLabels, CameraPick, Seat } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';

export const mostPeople = 8;
/** Letters: a name has to fit under a face. */
const longestName = 40;

const isSeat = (value: unknown): value is Seat =>
  typeof value === 'number' && Number.isInteger(value) && value >= 0 && value < mostPeople;

/**
 * Cut by code points, so that a character made of two units is not split. The second trim is for a
 * cut that leaves a space at the end.
 */
export const plainName = (name: string): string => Array.from(name.trim()).slice(0, longestName).join('').trim();

/** By seat, as a page gives them. */
export function checkNames(names: unknown): string[] {
  if (!Array.isArray(names) || !names.every((name) => typeof name === 'string'))
    throw new Refusal('Names are a list of words.');
  if (names.length > mostPeople) throw new Refusal(`At most ${mostPeople} people can be named.`);
  // An empty name stays in the list: its place is its seat, and without it everybody behind would
  // move up.
  return names.map(plainName);
}

function checkPick(pick: unknown): CameraPick {
  if (pick === 'wide' || pick === null || isSeat(pick)) return pick;
  throw new Refusal('A camera shows one of the people, everybody, or nobody.');
}

export function checkPicks(picks: unknown): [camera: string, pick: CameraPick][] {
  if (typeof picks !== 'object' || picks === null || Array.isArray(picks))
    throw new Refusal('Each camera needs a pick.');
  return Object.entries(picks).map(([camera, pick]) => [camera, checkPick(pick)]);
}

export const noLabels = (): CameraLabels => ({ wide: null, seats: [], labels: [] });

/** Whom a camera shows, as a person has said it. Only one camera shows everybody. */
export function pickCamera(labels: CameraLabels, camera: string, pick: CameraPick): void {
  const isWide = pick === 'wide';
  // When this camera becomes the wide one, any other loses its mark but keeps its label. This
  // camera's own old label goes, so that the one pushed below does not stand beside it.
  labels.labels = [
    ...labels.labels.map((label) => {
      if (!isWide || !label.wide) return label;
      const { wide: _, ...other } = label;
      return other;
    }),
  ].filter((label) => label.camera !== camera);
  labels.labels.push({ camera, seat: isWide ? null : pick, ...(isWide && { wide: true }), by: 'person' });
  // `labels.wide` follows the marks: set by a wide pick, cleared when the wide camera is picked
  // for anything else.
  if (isWide) labels.wide = camera;
  else if (labels.wide === camera) labels.wide = null;
  // Seats are only ever added here; one stays when its camera is later picked for somebody else.
  if (isSeat(pick) && !labels.seats.includes(pick)) labels.seats.push(pick);
}

/** A value for each of some seats; null takes a seat's own away. `kind`: what a value is. */
export function checkBySeat(
  given: unknown,
  { isKnown, kind }: { isKnown: (value: unknown) => value is string; kind: string },
): [seat: Seat, value: string | null][] {
  if (typeof given !== 'object' || given === null || Array.isArray(given))
    throw new Refusal('Captions are set by seat.');
  return Object.entries(given).map(([key, value]: [string, unknown]) => {
    const seat = Number(key);
    // `Number` turns a blank key into 0, which would pass as the first seat, hence the look at the
    // key itself. “8” and “1.5” are refused as seats.
    if (!isSeat(seat) || key.trim() === '') throw new Refusal(`There is no speaker ${key}.`);
    if (value !== null && !isKnown(value)) throw new Refusal(`${String(value)} is not ${kind}.`);
    return [seat, value];
  });
}

export function setBySeat(
  before: Record<Seat, string> | undefined,
  changes: readonly [seat: Seat, value: string | null][],
): Record<Seat, string> {
  // A copy, so the record passed in stays as it was; without one it starts empty.
  const now = { ...before };
  for (const [seat, value] of changes)
    if (value === null) delete now[seat];
    else now[seat] = value;
  return now;
}
