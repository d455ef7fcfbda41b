/** The records of an episode. A project can come from anybody, and so can they. */
import { z } from 'zod';
import { hardCut } from '../joins/hardCuts.ts';

/**
 * One name for times and lengths alike. The schema asks for a number and sets no range.
 */
const seconds = z.number();
/**
 * Plain fields, not a schema, so that they can be spread into larger objects or wrapped alone.
 */
const span = { start: seconds, end: seconds };
/**
 * Whole numbers from 0 to 7, which allows eight seats. Where nobody may be meant, the place of use
 * adds `nullable`.
 */
const seat = z.number().int().min(0).max(7);

/**
 * Cuts and mutes share this shape; which of the two is meant follows from the list that holds it.
 */
const planned = z.object({
  ...span,
  why: z.enum(['um', 'filler', 'restart', 'pause', 'production', 'uncovered']),
  src: z.string().optional(),
  ids: z.array(z.string()).optional(),
  texts: z.array(z.string()).optional(),
  words: z.number().optional(),
});

/**
 * Two of the shapes have the same `by`, and `linked` tells them apart. Voices and an answer are
 * required just where it is true.
 */
const seating = z.union([
  z.object({ by: z.literal('cameras') }),
  z.object({ by: z.literal('one-mix'), linked: z.literal(false), note: z.string().optional() }),
  z.object({
    by: z.literal('one-mix'),
    linked: z.literal(true),
    voices: z.number(),
    answered: z.boolean(),
    seats: z.array(seat.nullable()).optional(),
    unsure: z.array(z.object(span)).optional(),
    kept: z.literal(false).optional(),
  }),
]);

/**
 * A record with another `schema` number fails as a whole. Parts marked optional may be absent, but
 * a wrong value in them still fails.
 */
export const episodePlan = z.object({
  schema: z.literal(1),
  style: z.string(),
  silence: z.string(),
  fillers: z.enum(['cut', 'mute', 'off']),
  noise: z.enum(['clean', 'keep']),
  production: z.enum(['cut', 'keep']),
  recording: seconds,
  keep: z.array(z.object(span)),
  cuts: z.array(planned),
  mutes: z.array(planned),
  shots: z
    .array(z.object({ ...span, camera: z.string(), seat: seat.nullable(), zoom: z.number(), cause: z.string() }))
    .optional(),
  seating: seating.optional(),
  note: z.string().optional(),
});

/**
 * Flags such as `silent` are either true or absent, and `false` is refused. For `seat` and `crop`,
 * `null` is accepted as well as absence.
 */
export const episodeRows = z.object({
  schema: z.literal(1),
  rows: z.array(
    z.object({
      kind: z.enum(['video', 'audio']),
      src: z.string(),
      start: seconds,
      duration: seconds,
      mediaStart: seconds,
      track: z.number(),
      camera: z.string().optional(),
      seat: seat.nullable().optional(),
      zoom: z.number().optional(),
      style: z.string().optional(),
      crop: z.object({ x: z.number(), y: z.number(), width: z.number(), height: z.number() }).nullable().optional(),
      fadeIn: seconds.optional(),
      fadeOut: seconds.optional(),
      silent: z.literal(true).optional(),
      split: z.literal(true).optional(),
      portrait: z.literal(true).optional(),
      join: z.string().optional(),
      fps: z.number().optional(),
      cut: hardCut.optional(),
    }),
  ),
  words: z.array(
    z.object({
      ...span,
      text: z.string(),
      seat: seat.nullable().optional(),
      src: z.string().optional(),
      index: z.number().optional(),
      id: z.string().optional(),
    }),
  ),
  duration: seconds,
  keep: z.array(z.object(span)),
  shift: seconds,
  film: z.string().optional(),
});
