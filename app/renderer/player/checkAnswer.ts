/*
 * Holds one zod schema for each request that can be put to the preview, and measures every answer
 * against the schema of its request. What comes back to the caller is the parsed copy, not the
 * answer itself: objects lose keys that their schema doesn't list, and long stage texts arrive
 * shortened. An answer that doesn't fit becomes null instead of an exception, so callers have a
 * single case to handle. The small schemas at the top are shared, and a changed limit there
 * reaches many requests at once.
 */
import { MOST_HANDLES, MOST_MATCHES_BEFORE, type PreviewRequests } from '@vantora/studio-contracts/preview/requests.ts';
import { z } from 'zod';

/**
 * The page names its elements to the app by these short strings; lists of them are capped too, so
 * that one answer can't grow without bound.
 */
const handle = z.string().max(40);
const handles = z.array(handle).max(MOST_HANDLES);
const count = z.number().int().nonnegative();
const box = z.object({ x: z.number(), y: z.number(), width: z.number(), height: z.number() });
const texts = z.record(z.string(), z.string());
const numbers = z.record(z.string(), z.number());
/**
 * Only the keys are sure to be strings here. The values are unknown, and whoever reads them must
 * check them.
 */
const record = z.record(z.string(), z.unknown());
const size = box.pick({ width: true, height: true });
const place = z.object({
  handle,
  rect: box,
  layout: size,
  visible: z.boolean(),
  clipPath: z.string().optional(),
  angle: z.number().optional(),
  size: size.optional(),
});
const places = z.array(place).max(MOST_HANDLES);
/**
 * For requests whose answer carries nothing but the fact that they were done; false is refused
 * like any wrong form.
 */
const yes = z.literal(true);
const token = z.object({ token: z.string() });

/**
 * Children keep their order as a mix of element handles and plain texts. A null `matchesBefore` is
 * a valid answer, different from an empty list.
 */
const description = z.object({
  handle,
  selector: z.string(),
  tag: z.string(),
  attributes: z.array(z.tuple([z.string(), z.string()])),
  rect: box,
  text: z.string(),
  children: z.array(z.union([z.object({ handle }), z.object({ text: z.string() })])),
  matchesBefore: z
    .array(z.object({ source: z.string(), count }))
    .max(MOST_MATCHES_BEFORE)
    .nullable(),
  truncated: z.boolean(),
});

/**
 * A longer string fails the whole answer, unlike the `text` of a stage element, which is cut to
 * 2,000 characters and goes through.
 */
const name = z.string().max(1_000);
const stageElement = z.object({
  key: name,
  vnaId: name.nullable(),
  id: name.nullable(),
  tag: name,
  parent: name.nullable(),
  text: z.string().transform((text) => text.slice(0, 2_000)),
  box,
  fontSize: name,
  color: name,
  background: name,
  placed: z.boolean(),
});
/** It goes back to the same film, and nowhere else. */
const remains = z.object({ html: z.string().max(100_000), styles: z.array(z.tuple([name, z.string()])) });

/**
 * A null value is allowed for every type of change, while a type outside this list refuses the
 * whole gesture-end answer.
 */
const change = z.object({
  type: z.enum(['inline-style', 'text-content', 'attribute', 'html-attribute', 'ensure-id']),
  property: z.string(),
  value: z.string().nullable(),
});

/**
 * Mapped over the keys of PreviewRequests, so a request added there without a schema here doesn't
 * compile. The compiler doesn't compare a schema with the answer's type, though: keep those two in
 * step by hand.
 */
const shapes: { [Name in keyof PreviewRequests]: z.ZodType } = {
  'assets-loading': z.boolean(),
  presented: yes,
  'soft-reload': z.object({ status: z.string() }),
  'retime-tweens': z.object({ applied: z.boolean() }),
  query: z.object({
    matches: z.array(z.object({ handle, source: z.string() })).max(MOST_HANDLES),
    truncated: z.boolean(),
  }),
  describe: z.array(description).max(MOST_HANDLES),
  ancestors: z.array(z.array(handle)).max(MOST_HANDLES),
  layers: handles,
  at: z.array(handles).max(MOST_HANDLES),
  probe: z.object({ elements: places, children: places }),
  'computed-styles': texts,
  'z-family': z.object({
    family: z.array(z.object({ handle, zIndex: z.number() })).max(MOST_HANDLES),
    locked: z.boolean(),
  }),
  scenes: z.array(z.object({ id: z.string(), label: z.string(), start: z.number(), duration: z.number() })),
  'live-values': numbers,
  'layer-motion': z.object({
    time: z.number(),
    tweens: z.array(
      z.object({
        start: z.number(),
        duration: z.number(),
        end: z.number(),
        ease: z.string().nullable(),
        at: z.number().nullable(),
        properties: z.array(z.string()),
        from: numbers,
        to: numbers,
      }),
    ),
    values: numbers,
    size,
    ownsTransform: z.boolean(),
  }),
  'path-frame': z.object({ a: z.number(), b: z.number(), c: z.number(), d: z.number(), e: z.number(), f: z.number() }),
  'act-note': yes,
  'act-noted': z.object({
    elements: z.array(stageElement).max(2_000),
    remains: z.record(z.string(), remains),
  }),
  'act-begin': z
    .array(
      z.object({
        kind: z.enum(['moved', 'recoloured', 'resized', 'retexted', 'added', 'removed']),
        keys: z.array(name),
        id: name.nullable(),
        from: box,
        to: box,
        chars: count,
      }),
    )
    .max(MOST_HANDLES),
  'act-draw': yes,
  'act-end': yes,
  'edit-page': z.object({ applied: z.boolean() }),
  'edit-element': z.object({ applied: z.boolean(), before: record }),
  'gesture-begin': z.object({
    token: z.string(),
    elements: z.array(z.object({ layout: record, move: record, gsap: z.boolean(), gsapRotation: z.boolean() })),
    snap: z.array(box),
    refusal: z.string().max(200).optional(),
  }),
  'gesture-move': yes,
  'gesture-end': z.array(
    z.object({
      handle,
      changes: z.array(change),
      by: box.extend({ angle: z.number() }),
    }),
  ),
  'text-begin': yes,
  'text-ahead': yes,
  'text-format': yes,
  'text-end': z.object({ html: z.string() }),
  reveal: token,
  release: yes,
  flash: yes,
  'assign-audio-group': z.object({ previous: z.array(z.string().nullable()), changed: z.boolean() }),
  'caption-words': z.object({ boxes: z.array(box) }),
  levels: z.object({ groups: numbers, master: z.number() }),
  capture: z.custom((value) => value instanceof ImageBitmap),
  grade: yes,
};

/** Null for an answer of another form than its request asks for. */
export function checkAnswer(name: keyof PreviewRequests, answer: unknown): unknown {
  // safeParse doesn't throw on a misfit but leaves `data` undefined, which `??` turns into null.
  // With `||` a valid false, as 'assets-loading' may answer, would be lost as null too.
  return answer === null ? null : (shapes[name].safeParse(answer).data ?? null);
}
