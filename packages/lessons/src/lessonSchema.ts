/*
 * Describes the shape of a lesson and of the learning path, as schemas that throw on what doesn't
 * fit. Small schemas for texts, numbers and clips are put together into the larger ones. The
 * objects are strict at each level, so a new field has to be added here before a lesson can use
 * it, besides the type that the schema is declared to match.
 */
import type { Lesson } from '@vantora/studio-contracts/lessons/lesson.ts';
import type { LearningPath } from '@vantora/studio-contracts/bridge/areas/lessons.ts';
import { z } from 'zod';

/**
 * At least one character, so an optional text is either left out or says something. A single space
 * passes.
 */
const words = z.string().min(1);
/**
 * More than 0, and fractions are allowed. The width and height of a film use it too.
 */
const seconds = z.number().positive();
/**
 * A whole number from 0, as positions in an array are counted.
 */
const place = z.number().int().nonnegative();

export const visual = z.strictObject({ clip: words, poster: words, alt: words });
/**
 * Plain fields and not a schema, so that they can be spread into several strict objects. Joining
 * two strict objects instead would fail, as each refuses the fields of the other. The keys of
 * `misses` are digits as text, since JSON has no number keys.
 */
const question = {
  ask: words,
  options: z.array(words).min(2),
  answer: place,
  explain: words.optional(),
  misses: z.record(z.string().regex(/^\d+$/), words).optional(),
};
/**
 * The clip may be left out, because the library fills in the shared one for the tag after parsing.
 */
const term = z.strictObject({ tag: words, plain: words, visual: visual.optional() });
/**
 * All four fields are needed, but the list of notes may be empty.
 */
const layer = z.strictObject({
  title: words,
  prompt: words,
  notes: z.array(z.strictObject({ text: words, means: words })),
  lookAt: words,
});
/**
 * Any part of a brief may be missing, but not empty: `{}` is a valid brief, `{ what: '' }` is not.
 */
const fact = words.optional();
const brief = z.strictObject({ what: fact, length: fact, shape: fact, words: fact, look: fact, sound: fact });
/**
 * The hash has to be 64 hex digits in lower case. Its first 16 go into the name of the cached
 * file, and `bytes` is compared with the size of that file to tell whether it is already there, so
 * both must describe the exact file.
 */
const download = z.strictObject({
  file: words,
  url: z.url({ protocol: /^https?$/ }),
  sha256: z.string().regex(/^[\da-f]{64}$/),
  bytes: z.number().int().positive(),
});

/** Strict, so that a field with a slip in its name is told and not left out. */
export const lessonSchema: z.ZodType<Lesson> = z.strictObject({
  id: words,
  kind: z.enum(['path', 'moment']),
  stage: z.number().optional(),
  order: z.number().optional(),
  title: words,
  minutes: z.number().positive().optional(),
  momentId: words.optional(),
  starter: z
    .string()
    .regex(/^[\w-]+$/)
    .optional(),
  downloads: z.array(download).optional(),
  intro: z.strictObject({ why: words, make: words, doneMeans: z.array(words), tip: words.optional() }).optional(),
  explainer: visual.extend({ recap: z.array(words) }).optional(),
  nameIt: z.strictObject({ terms: z.array(term), quiz: z.array(z.strictObject(question)) }).optional(),
  look: visual.optional(),
  seeIt: z.strictObject({ ...question, clips: z.array(visual.extend({ label: words })) }).optional(),
  fixIt: z
    .strictObject({
      practice: z.array(
        z.strictObject({
          ...question,
          visual,
          prompt: words.optional(),
          marks: z.array(words).optional(),
          hints: z.array(words).optional(),
        }),
      ),
    })
    .optional(),
  practiceOnly: z.boolean().optional(),
  askIt: z.strictObject({ vibe: words, vocabulary: words, storyboard: z.array(words) }).optional(),
  fillIt: z
    .strictObject({
      text: words,
      slots: z.array(z.strictObject({ name: words, label: words, options: z.array(words) })),
    })
    .optional(),
  makeIt: z.strictObject({
    prompt: z.string(),
    first: words.optional(),
    targetDurationS: seconds,
    size: z.strictObject({ width: seconds, height: seconds }),
    brief,
    layers: z.array(layer).optional(),
  }),
  ownIt: z.literal('logo').optional(),
  traps: z.array(words).optional(),
  hints: z.array(words).optional(),
  unaided: z.boolean().optional(),
  checks: z.array(
    z.strictObject({
      id: words,
      type: words,
      params: z.record(z.string(), z.unknown()),
      why: words,
      fix: words.optional(),
    }),
  ),
});

/**
 * `{ stages: [] }` fits, which is what the library hands in as the fallback for `path.json`.
 */
export const pathSchema: z.ZodType<LearningPath> = z.strictObject({
  stages: z.array(
    z.strictObject({
      n: z.number(),
      name: words,
      lessons: z.array(z.strictObject({ id: words, title: words, parts: z.array(words), live: z.boolean() })),
    }),
  ),
  certification: z.strictObject({ id: words }).optional(),
});
