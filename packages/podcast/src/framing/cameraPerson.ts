import { normalized, samePerson, similarity } from '@vantora/footage/faces/face.ts';
import type { FaceSample, SeenFace } from './seenFaces.ts';

export interface CameraPerson {
  /** What the person looks like. */
  person: number[];
  /** Nobody else is seen nearly as often. */
  clear: boolean;
  /** Somebody holds the camera on one person at a time. */
  aimed: boolean;
}

/** Others may be seen in less than this share of the looks that show the person. */
const clearShare = 0.5;
/** In so many of the looks one face is larger than all others, by this factor. */
const aimedShare = 0.6;
const aimedFactor = 1.6;
/** A turned head is a little less like itself. */
const leastLikeness = 0.945;

const areaOf = ({ h, w }: SeenFace) => w * h;

/** Whom a camera shows, from all looks at it. Null where no face could be read. */
export function cameraPerson(samples: readonly FaceSample[]): CameraPerson | null {
  const groups: { sum: number[]; seen: number; area: number }[] = [];
  for (const { faces } of samples) {
    const here = new Set<(typeof groups)[number]>();
    for (const face of faces) {
      if (!face.embedding.length) continue;
      let group = groups.find(({ sum }) => similarity(normalized(sum), face.embedding) >= samePerson);
      if (!group) groups.push((group = { sum: face.embedding.map(() => 0), seen: 0, area: 0 }));
      group.sum = group.sum.map((value, at) => value + face.embedding[at]!);
      group.area += areaOf(face);
      here.add(group);
    }
    for (const group of here) group.seen++;
  }
  const [first, ...others] = groups.toSorted((a, b) => b.seen - a.seen || b.area - a.area);
  if (!first) return null;
  const seen = samples.filter(({ faces }) => faces.length > 0);
  return {
    person: normalized(first.sum),
    clear: others.every((other) => other.seen < clearShare * first.seen),
    aimed: seen.filter(({ faces }) => isOnOne(faces)).length >= aimedShare * seen.length,
  };
}

function isOnOne(faces: readonly SeenFace[]): boolean {
  const [largest = 0, next = 0] = faces.map(areaOf).toSorted((a, b) => b - a);
  return largest >= aimedFactor * next;
}

/** The face that a close-up follows: the person's, or without one the nearest. */
export function followedFace(faces: readonly SeenFace[], person?: readonly number[]): SeenFace | undefined {
  const likeness = (face: SeenFace) => (person ? similarity(face.embedding, person) : areaOf(face));
  return faces
    .filter((face) => !person || !face.embedding.length || likeness(face) >= leastLikeness)
    .toSorted((a, b) => likeness(b) - likeness(a))[0];
}
