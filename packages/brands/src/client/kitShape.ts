/*
 * Says what of the service's answers is relied on, and turns the rest into something harmless.
 * Optional members that do not fit become undefined and damaged list items drop out, so a kit
 * still opens when part of it is broken. The few strict members are those without which an answer
 * is of no use, and their lack makes the call fail. The helpers at the top carry this rule, and
 * the shapes below are built from them.
 */
import type { BrandKit, ListedKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { z } from 'zod';

// A kit is made of what a scan found on somebody's site. Members that nobody here names pass as they are.

const text = z.string();
/**
 * The order matters: `catch` is outermost, so a wrong type gives undefined instead of failing the
 * whole object around it. A null does the same unless the schema allows it.
 */
const maybe = <Schema extends z.ZodType>(schema: Schema) => schema.optional().catch(undefined);
/** A damaged item costs itself alone. */
const rows = <Item extends z.ZodType>(item: Item) =>
  maybe(
    z.array(z.unknown()).transform((all) =>
      all.flatMap((one): z.output<Item>[] => {
        // Of the colours { name: "Fjord", hex: "#123" } and { name: "Sand" } only the first is
        // kept, as the second has no hex. A value that is no list at all gives undefined, not an
        // empty list.
        const read = item.safeParse(one);
        return read.success ? [read.data] : [];
      }),
    ),
  );
const number = maybe(z.number());
const words = maybe(text);
const owned = { owner_added: maybe(z.boolean()) };

const spec = z.looseObject({
  description: words,
  colors: rows(z.looseObject({ name: text, hex: text, role: words, origin: words, ...owned })),
  typography: rows(
    z.looseObject({
      ...{ role: text, font_family: words, weight: number },
      ...{ cqw: number, line_height: number, tracking: words, color: words },
    }),
  ),
  fonts: rows(z.looseObject({ family: text, weight: number, hosted_url: words })),
  marks: rows(
    z.looseObject({ name: text, item_id: words, path: words, origin: words, role: words, kind: words, note: words }),
  ),
  product_surfaces: rows(z.looseObject({ name: text, label: words, path: words, ...owned })),
  audio: rows(z.looseObject({ name: text, label: words, asset_path: words, ...owned })),
  grounds: rows(z.looseObject({ name: text, usage: words, value: words, colors: rows(text) })),
  gradients: maybe(z.record(text, text)),
  edge_padding: number,
  components: rows(z.looseObject({ name: text, description: words })),
});

/**
 * Each member may be missing, as a scan can be read while it is still under way. Finds in `early`
 * follow the same rule as the finished spec.
 */
const scan = z.looseObject({
  ...{ job_id: words, status: words, percent: number, url: words, reason: words },
  early: maybe(
    z.looseObject({
      colours: rows(z.looseObject({ hex: text })),
      fonts: rows(z.looseObject({ name: text })),
      marks: rows(z.looseObject({ type: words, url: text })),
    }),
  ),
});

/**
 * Only a missing `brand_kit_id` fails a kit. The cast at the end goes through unknown, so the
 * compiler does not compare this shape with `BrandKit`; whoever changes one has to change the
 * other.
 */
export const kitShape = z.looseObject({
  brand_kit_id: text,
  name: words,
  revision: maybe(z.int()),
  setup_status: maybe(z.enum(['in_progress', 'success'])),
  identity_mark_id: words,
  summary: maybe(z.looseObject({ scan: maybe(scan) })),
  review: rows(z.looseObject({ item_id: text, status: text })),
  doc: maybe(
    z.looseObject({
      spec: maybe(spec),
      assets: rows(z.looseObject({ path: words, label: words, note: words, purpose_tag: words, ...owned })),
      voice: maybe(
        z.looseObject({
          ...{ tone: words, say: rows(text), never_say: rows(text) },
          ...{ tagline: maybe(text.nullable()), positioning: maybe(text.nullable()) },
        }),
      ),
      rules: rows(z.looseObject({ id: text.catch(''), statement: text })),
    }),
  ),
}) as unknown as z.ZodType<BrandKit>;

/**
 * Name and ownership get plain defaults, so a list row can be shown without further tests. Without
 * a clear word from the service, a kit counts as not owned.
 */
const listed = z.looseObject({
  brand_kit_id: text,
  name: text.catch(''),
  owned: z.boolean().catch(false),
  updated_at: maybe(z.union([text, z.number()])),
  setup_status: maybe(z.enum(['in_progress', 'success'])),
  delete_refusal: words,
}) as unknown as z.ZodType<ListedKit>;

/**
 * The list is a plain array and not `rows`: one kit without an id fails the whole answer instead
 * of vanishing unnoticed. A pin that is missing and one that is null both read as null.
 */
export const kitListShape = z.object({
  kits: z.array(listed),
  pinned_brand_kit_id: text.nullish().transform((id) => id ?? null),
});
export type KitList = z.output<typeof kitListShape>;

/**
 * An empty id is refused here, because later calls put it into their paths.
 */
export const madeKit = z.object({ brand_kit_id: text.min(1) });
export const startedScan = z.object({ job_id: text.min(1) });
/**
 * A state without a status is an error; the other members may be missing.
 */
export const scanState = z.object({
  job_id: text.catch(''),
  status: text,
  progress: number,
  detail: words,
  reason: words,
});
export type ScanState = z.output<typeof scanState>;
