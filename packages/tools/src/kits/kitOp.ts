/*
 * Describes with zod each step an agent may take on brand kits, and derives the TypeScript types
 * from those schemas, so that parsing and type checking can't drift apart. The `type` literal
 * picks the schema, and strict objects refuse keys that the picked one doesn't list. The helpers
 * at the end sort parsed steps, so that other code can tell changes to a kit from creating,
 * deleting and using one.
 */
import { z } from 'zod';

/**
 * Trimming comes before the checks chained on later, so a value of spaces alone is empty by the
 * time `min(1)` sees it and is refused.
 */
const text = z.string().trim();
const kitId = text.min(1).optional().describe('Without it: the kit that the nearest create before this makes');
const file = text.min(1).describe('A path in this project');
const label = text.max(200).optional();
const itemId = text.min(1).describe('From read_brand_kit');
const words = z.array(text.min(1)).max(100);

/** One step of what an agent does with the person's brand kits. */
export const kitOp = z.discriminatedUnion('type', [
  z.strictObject({
    type: z.literal('create'),
    name: text.max(256).optional(),
    site: text.optional().describe('Reads the kit from this website. Such a create stands alone.'),
  }),
  z.strictObject({ type: z.literal('delete'), kitIds: z.array(text.min(1)).min(1).max(50) }),
  z.strictObject({ type: z.literal('use'), kitId }),
  z.strictObject({
    ...{ type: z.literal('add_color'), kitId, name: text.min(1).max(100), role: text.max(40).optional() },
    hex: z.string().regex(/^#[\da-f]{6}$/i),
  }),
  z.strictObject({ type: z.literal('set_color_role'), kitId, name: text.min(1), role: text.max(40).nullable() }),
  z.strictObject({ type: z.literal('add_logo'), kitId, file, kind: text.min(1).max(40).default('logo'), label }),
  z.strictObject({ type: z.literal('add_product_image'), kitId, file, label }),
  z.strictObject({
    ...{ type: z.literal('add_font'), kitId, family: text.min(1).max(100) },
    weight: z.int().min(1).max(1000).default(400),
    file: file.optional().describe('Without it the font comes from Google Fonts'),
  }),
  z.strictObject({ type: z.literal('set_description'), kitId, description: text.max(5000) }),
  z.strictObject({
    ...{ type: z.literal('set_voice'), kitId, tone: text.max(2000).optional() },
    ...{ say: words.optional(), never_say: words.optional() },
    ...{ tagline: text.max(500).nullish(), positioning: text.max(2000).nullish() },
  }),
  z.strictObject({ type: z.literal('add_context_file'), kitId, file }),
  z.strictObject({ type: z.literal('replace_context_file'), kitId, itemId, file }),
  z.strictObject({ type: z.literal('remove_context_file'), kitId, itemId }),
  z.strictObject({ type: z.literal('set_rules'), kitId, rules: z.array(text) }),
  z.strictObject({ type: z.literal('rename'), kitId, name: text.min(1).max(256) }),
  z.strictObject({ type: z.literal('remove_item'), kitId, itemId }),
]);

export type KitOp = z.infer<typeof kitOp>;
type Of<Type extends KitOp['type']> = Extract<KitOp, { type: Type }>;
/** What changes a kit that is there, and is asked about. */
export type KitChange = Exclude<KitOp, Of<'create'> | Of<'delete'> | Of<'use'>>;

/**
 * The compiler doesn't check this list against `KitChange`: a new type that isn't a change must be
 * named in both places.
 */
export const isChange = (op: KitOp): op is KitChange => !['create', 'delete', 'use'].includes(op.type);
/**
 * A font counts only when it brings its own file, and `replace_context_file` doesn't count, as its
 * type lacks the `add_` start.
 */
export const addsFile = (op: KitChange): boolean => op.type.startsWith('add_') && 'file' in op && op.file !== undefined;
