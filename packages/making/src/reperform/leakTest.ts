import { largestOf, type LookAt, samePerson, similarity } from '@vantora/footage/faces/face.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';

export interface Faces {
  /** The new person, in several pictures. */
  cast: number[][];
  /** Who was filmed. */
  performer: number[];
}

export interface Leak {
  /** Goes on after the take's name; null for a take that can be used. */
  why: string | null;
  /** A wider blur may help. */
  wider: boolean;
}

/** For whom the take is no worse because it could not be looked at. */
export const notChecked = (take: string, why: string): string =>
  `${take} ${why.replace(/, so it wasn't kept\.$/, '')}. It is kept: call again to check it once more.`;

const readAt = [0.1, 0.3, 0.5, 0.7, 0.9];
export const takeSeconds: Seconds = 5;

const median = (values: readonly number[]) => values.toSorted((one, other) => one - other)[values.length >> 1]!;

/** Whether a take still shows whom it was to replace. */
export async function leakTest(
  lookAt: LookAt,
  file: string,
  { cast, performer }: Faces,
  signal: AbortSignal,
  seconds: Seconds = takeSeconds,
): Promise<Leak> {
  try {
    const faces: number[][] = [];
    for (const share of readAt) {
      const face = largestOf((await lookAt(file, seconds * share, signal))?.faces ?? []);
      if (face?.embedding.length) faces.push(face.embedding);
    }
    if (!faces.length) return { why: 'has no face to check against the original performer', wider: true };
    const likeCast = (face: readonly number[]) => Math.max(...cast.map((one) => similarity(one, face)));
    const scores = faces.map((face) => ({ old: similarity(performer, face), own: likeCast(face) }));
    const areAlike = likeCast(performer) >= samePerson;
    // Once is enough: a take may begin with the one and end with the other.
    const shown = areAlike ? undefined : scores.find(({ old, own }) => old >= samePerson && old > own);
    const usual = { old: median(scores.map(({ old }) => old)), own: median(scores.map(({ own }) => own)) };
    const { old, own } = shown ?? usual;
    // Two who look alike by nature are told apart by whom the take resembles more.
    const leaks = old >= own || (old >= samePerson && !areAlike);
    if (!leaks) return { why: null, wider: false };
    const measured = `performer ${old.toFixed(2)}, cast ${own.toFixed(2)}`;
    return { why: `still shows the original performer (${measured})`, wider: true };
  } catch (failure) {
    signal.throwIfAborted();
    const error = failure instanceof Error ? failure.message : String(failure);
    return { why: `couldn't be checked for the original performer (${error}), so it wasn't kept.`, wider: false };
  }
}
