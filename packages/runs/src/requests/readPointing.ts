/*
 * Checks untyped values with zod schemas and returns targets, marks, stills, times, gestures and
 * review completions. The readers use `safeParse`, so input that does not fit gives null,
 * undefined or a shorter list instead of an exception. Small schemas for numbers, words and points
 * are built into the larger ones, and their fallbacks decide whether a bad part costs one field or
 * the whole value.
 */
import type { RequestDetails } from '@vantora/studio-contracts/runs/requestDetails.ts';
import type { RequestTarget } from '@vantora/studio-contracts/stage/requestTarget.ts';
import { z } from 'zod';

import { listOf } from '@vantora/agents/parsers/parser.ts';

// What a page says the person has pointed at. What does not fit is left out: the words still make a request.

const seconds = z.number().min(0);
const words = z.string().max(4000);
const point = z.tuple([z.number(), z.number()]);
const points = z.array(point).max(20_000);
/**
 * Gives undefined for a bad value as well as for an absent one, so its parent survives. A gesture
 * with `moment: -1` keeps its label and target and loses just the moment.
 */
const orNothing = <Schema extends z.ZodType>(schema: Schema) => schema.optional().catch(undefined);

/**
 * Bad `points` become an empty list, so a mark can stand on its strokes alone; the refinement then
 * drops one that has neither. `strokes: [[[1, 2]]]` without points is read, while `points: 'x'`
 * without strokes is not.
 */
const mark = z
  .object({
    kind: z.string().regex(/^[\w-]{1,40}$/),
    points: points.catch([]),
    strokes: orNothing(z.array(points).max(500)),
    colors: orNothing(z.array(words)),
    sizes: orNothing(z.array(words)),
  })
  .refine((read) => read.points.length > 0 || read.strokes?.length);

/**
 * Refuses a leading slash or backslash, a scheme or drive such as `C:`, and `..` as a whole
 * segment. `frames/a..b.png` passes, because its dots are only part of a name.
 */
const isInProject = (path: string) => !/^(?:[/\\]|[a-z]+:)/i.test(path) && !path.split(/[/\\]/).includes('..');
const still = z.object({
  path: words.min(1).refine(isInProject),
  width: z.number().positive(),
  height: z.number().positive(),
  label: orNothing(words),
});

const span = { start: seconds, end: seconds };
const clipInRange = z.object({ ...span, id: words, tag: z.string().regex(/^[\w-]{1,40}$/), track: z.number() });
const element = { selector: words.min(1), label: words.catch('') };
/**
 * `kind` picks the one shape that is checked. The loose objects keep keys that are not listed
 * here, unchecked, whereas the clips of a range are stripped to their listed keys.
 */
const target = z.discriminatedUnion('kind', [
  z.looseObject({ kind: z.literal('element'), ...element, start: orNothing(seconds), imagePoint: orNothing(point) }),
  z.looseObject({ kind: z.literal('elements'), items: z.array(z.looseObject(element)), time: orNothing(seconds) }),
  z.looseObject({ kind: z.literal('slot'), track: z.number(), start: seconds }),
  z.looseObject({ kind: z.literal('range'), ...span, clips: orNothing(z.array(clipInRange).max(500)) }),
  z.looseObject({ kind: z.literal('words'), ...span, src: words, text: z.string(), from: seconds, to: seconds }),
  z.looseObject({ kind: z.literal('cuts'), cuts: z.array(z.looseObject({})) }),
  z.looseObject({ kind: z.literal('region'), elements: z.array(words) }),
]);

export const readTarget = (value: unknown): RequestTarget | null => target.safeParse(value).data ?? null;
export const readMark = (value: unknown) => mark.safeParse(value).data;
export const readStill = (value: unknown) => still.safeParse(value).data;
export const readSeconds = (value: unknown) => seconds.safeParse(value).data;

/**
 * The label is the one part a gesture cannot do without. A longer one is cut to 200 characters,
 * and a target that does not fit becomes null.
 */
const gesture = z.object({
  label: z.string().transform((label) => label.slice(0, 200)),
  target: target.nullable().catch(null),
  mark: orNothing(mark),
  moment: orNothing(seconds),
  still: orNothing(still),
  number: orNothing(z.int().min(1)),
});

/** A single gesture lies in the request itself. */
export function readGestures(value: unknown): RequestDetails['gestures'] {
  // A gesture that fails becomes an empty list and vanishes. Of two gestures with one broken, one
  // is left, so the result is undefined.
  const gestures = listOf(value).flatMap((one) => gesture.safeParse(one).data ?? []);
  return gestures.length > 1 ? gestures : undefined;
}

/** The moment that a request is about: the given one, else its target's. */
export function momentOf({ moment, target: picked }: { moment?: number; target: RequestTarget | null }) {
  // Compares with undefined because 0 is a real moment, the start of the film.
  if (moment !== undefined || !picked) return moment;
  return picked.kind === 'elements' ? picked.time : 'start' in picked ? picked.start : undefined;
}

const reviewId = z.string().regex(/^[\w-]{1,128}$/);
const revisions = z.object({ statusRevision: z.int().min(1), revision: z.int().min(1) });

/** The reviewers' comments that a run settles when it is done. */
export function readReviewCompletion(value: unknown): RequestDetails['reviewCompletion'] {
  // The entries are read as unknown first, so that one bad comment is skipped below without losing
  // the others. A bad `projectId` does lose them all.
  const read = z.object({ projectId: reviewId, comments: z.record(z.string(), z.unknown()) }).safeParse(value).data;
  const comments = Object.entries(read?.comments ?? {}).flatMap(([id, given]) => {
    const known = reviewId.safeParse(id).success && revisions.safeParse(given).data;
    return known ? [[id, known] as const] : [];
  });
  return read && { projectId: read.projectId, comments: Object.fromEntries(comments) };
}
