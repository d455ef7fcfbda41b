/**
 * What pages may answer. A film and a website run their own scripts, which can replace whatever the page is asked with; and
 * what is answered decides over files, filters and memory. So nothing is believed but numbers within reason and words that
 * are only ever shown. Never part of a page's own scripts.
 */
import { LONGEST_TIMELINE_SECONDS, PICTURE_PIXELS } from '@vantora/core/limits.ts';
import { z } from 'zod';
import type { ToldWays } from './hearOwnWays.ts';
import type { Clip, FilmFacts, SiteFacts } from './messages.ts';
import type { WordBlock, WordPlaces } from './readWords.ts';

const MOST_ITEMS = 20_000;
const MOST_POINTS = 200_000;
const LONGEST_SIDE = 32_768;

/**
 * Moments may lie before zero, unlike lengths. The bounds also turn away NaN and the infinities,
 * so a time that passes is finite.
 */
const seconds = z.number().min(-LONGEST_TIMELINE_SECONDS).max(LONGEST_TIMELINE_SECONDS);
const length = z.number().min(0).max(LONGEST_TIMELINE_SECONDS);
const side = z.number().int().min(1).max(LONGEST_SIDE);
/** A part of a whole; dividing may add a trace. */
const part = z.number().min(-1e-6).max(1.000_001);
const amount = z.number().min(-1e6).max(1e6);
/**
 * Zero is shut out, so dividing by an accepted speed stays finite.
 */
const speed = z.number().min(1e-6).max(1e4);

const point = z.object({
  t: z.number().min(-1e9).max(1e9),
  v: amount,
  curve: z.number().min(-1).max(1).optional(),
  viaX: z.number().gt(0).lt(1).optional(),
});
const points = z.array(point).max(MOST_POINTS);
const lane = z.object({ target: z.string(), points });

/**
 * A plain record of schemas, so that footage and sound can both spread it. satisfies ties its keys
 * to Clip: a field added there and not here fails to compile.
 */
const clip = {
  source: z.string(),
  start: seconds,
  end: seconds,
  mediaStart: z.number().min(0).max(1e9),
  rate: z.union([speed, z.object({ points })]),
  loops: z.boolean(),
  looped: z.number().min(0).max(1e9).optional(),
} satisfies Record<keyof Clip, z.ZodType>;

/**
 * refine sees the whole object, which is why the product of width and height is checked here and
 * not in side. One failing clip fails the whole answer.
 */
const footage = z
  .object({
    ...clip,
    index: z.number().int().min(0).max(MOST_ITEMS),
    width: side,
    height: side,
    crop: z.object({ left: part, top: part, width: part, height: part }).optional(),
  })
  .refine(({ width, height }) => width * height <= PICTURE_PIXELS);

const level = { gain: amount, lanes: z.array(lane), effects: z.string().nullable() };
const sound = z.object({
  ...clip,
  ...level,
  fadeIn: amount,
  fadeOut: amount,
  fader: points.nullable(),
  group: z.object({ ...level, id: z.string() }).nullable(),
});

/**
 * Typed as FilmFacts, so the schema has to agree with the type that readFilm answers. Keys not
 * named here are dropped from the parsed result.
 */
export const filmFacts: z.ZodType<FilmFacts> = z.object({
  seconds: length,
  footage: z.array(footage).max(MOST_ITEMS),
  sounds: z.array(sound).max(MOST_ITEMS),
  lostPictures: z.array(z.object({ address: z.string(), start: seconds })),
  lostFonts: z.array(z.string()),
  addsSound: z.boolean(),
  isOpen: z.boolean(),
  canDraw: z.boolean(),
  isFree: z.boolean(),
});

const pixels = z.number().min(-1e6).max(1e6);
const stretch = z.object({ from: length, to: length });
const word = z.object({ text: z.string(), left: pixels, top: pixels, width: pixels, height: pixels });
/**
 * The tuple with a rest demands at least one still stretch; a block with an empty list fails.
 */
export const wordBlocks: z.ZodType<WordBlock[]> = z
  .array(
    z.object({
      text: z.string(),
      place: z.string(),
      still: z.tuple([stretch], stretch),
      shownSeconds: length,
      letterHeight: pixels,
      isCaption: z.boolean(),
    }),
  )
  .max(MOST_ITEMS);

export const wordPlaces: z.ZodType<WordPlaces[]> = z
  .array(z.object({ words: z.array(word).max(MOST_ITEMS), meetsOthers: z.boolean() }))
  .max(MOST_ITEMS);

/**
 * max counts UTF-16 units, so a letter beyond the first plane takes two of its four.
 */
export const ownWays: z.ZodType<ToldWays> = z.object({
  makesSound: z.boolean(),
  lostLetters: z.array(z.string().max(4)).max(100),
});

/**
 * hearFailures keeps to 3 failures of 160 units each, so its answers stay within these limits.
 */
export const scriptFailures = z.array(z.string().max(200)).max(10);

const texts = z.array(z.string());
/**
 * Colours pass only as # and six lower-case hex digits: #1a2b3c does, #FFF fails the whole answer.
 */
export const siteFacts: z.ZodType<SiteFacts> = z.object({
  title: z.string(),
  description: z.string(),
  fonts: z.array(z.object({ family: z.string(), weights: z.array(z.number()) })),
  colors: z.array(z.string().regex(/^#[\da-f]{6}$/)),
  headings: texts,
  buttons: texts,
  text: z.string(),
  pictures: texts,
  drawings: texts,
  height: z.number(),
});
