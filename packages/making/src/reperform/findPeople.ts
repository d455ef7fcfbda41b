import {
  type Face,
  type FaceLook,
  largestOf,
  type LookAt,
  normalized,
  samePerson,
  similarity,
} from '@vantora/footage/faces/face.ts';
import type { Seconds, Size } from '@vantora/studio-contracts/units.ts';
import { secondsOf, type Stretch } from './planFrames.ts';

export interface Person {
  /** "A" is seen longest. */
  name: string;
  /** Numbers of the shots that are about them. */
  shots: number[];
  seconds: Seconds;
  /** Where they are seen best. */
  at: Seconds;
  box: Face;
  /** The frame that `box` is measured in. */
  size: Size;
  embedding: number[];
}

interface ShotFace {
  shot: number;
  embedding: number[];
  at: Seconds;
  box: Face;
  size: Size;
}

const samples = 3;
/** A face of so much of the main one's height is somebody who takes part. */
export const sharedHeight = 0.45;

/** Who is seen in a video, told from the main face of each shot; `shared` are shots with somebody else beside it. */
export async function findPeople(
  lookAt: LookAt,
  file: string,
  { shots, start }: { shots: readonly Stretch[]; start: Seconds },
  signal: AbortSignal,
): Promise<{ people: Person[]; shared: Set<number> }> {
  const shared = new Set<number>();
  const faces: ShotFace[] = [];
  for (const [shot, span] of shots.entries()) {
    const seen: { at: Seconds; box: Face; size: Size }[] = [];
    for (let sample = 0; sample < samples; sample++) {
      const at = start + secondsOf(span.start + ((sample + 0.5) / samples) * (span.end - span.start));
      const look: FaceLook | undefined = await lookAt(file, at, signal);
      const box = look && largestOf(look.faces);
      if (!box) continue;
      if (box.embedding.length) seen.push({ at, box, size: look.size });
      if (look.faces.some((face) => face !== box && face.h >= box.h * sharedHeight)) shared.add(shot);
    }
    if (!seen.length) continue;
    const best = seen.reduce((one, other) => (other.box.h > one.box.h ? other : one));
    faces.push({ ...best, shot, embedding: combined(seen.map(({ box }) => box.embedding)) });
  }
  const framesOf = (group: readonly ShotFace[]) =>
    group.reduce((sum, { shot }) => sum + shots[shot]!.end - shots[shot]!.start, 0);
  const people = groupFaces(faces)
    .toSorted((one, other) => framesOf(other) - framesOf(one))
    .map((group, at) => {
      const best = group.reduce((one, other) => (other.box.h > one.box.h ? other : one));
      return {
        name: String.fromCodePoint(65 + at),
        shots: group.map(({ shot }) => shot).toSorted((one, other) => one - other),
        seconds: secondsOf(framesOf(group)),
        ...{ at: best.at, box: best.box, size: best.size },
        embedding: combined(group.map(({ embedding }) => embedding)),
      };
    });
  return { people, shared };
}

const combined = (embeddings: readonly (readonly number[])[]): number[] =>
  normalized(embeddings[0]!.map((_, at) => embeddings.reduce((sum, one) => sum + one[at]!, 0)));

/** Joins the two groups that are most alike, until none are one person's. */
function groupFaces<Seen extends { embedding: readonly number[] }>(faces: readonly Seen[]): Seen[][] {
  const groups = faces.map((face) => [face]);
  for (;;) {
    let best = { one: 0, other: 0, alike: samePerson };
    for (const [one, group] of groups.entries())
      for (let other = one + 1; other < groups.length; other++) {
        const pairs = group.flatMap((a) => groups[other]!.map((b) => similarity(a.embedding, b.embedding)));
        const alike = pairs.reduce((sum, value) => sum + value, 0) / pairs.length;
        if (alike > best.alike) best = { one, other, alike };
      }
    if (best.other === 0) return groups;
    const [joined] = [[...groups[best.one]!, ...groups[best.other]!]];
    groups.splice(best.other, 1);
    groups.splice(best.one, 1);
    groups.push(joined);
  }
}
