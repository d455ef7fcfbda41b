/*
 * Turns a brand kit into the short plain object that agents read. Colors, type, fonts, logos and
 * product images come from visibleSpec, voice and rules straight from doc, and the two file lists
 * from kitFiles and contextFiles. Entries other than fonts, kit files and rules carry an itemId.
 */
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { itemIdOf, visibleSpec } from '@vantora/studio-contracts/brandKits/visibleSpec.ts';
import { contextFiles, kitFiles } from './context/kitFiles.ts';

/** A kit as agents read it: short, and without what the person has taken out. */
export function kitView(kit: BrandKit) {
  // These defaults step in for undefined only; a null would pass through as it is.
  const { brand_kit_id: kitId, doc, name = '', revision = 0, summary } = kit;
  const {
    colors = [],
    description,
    fonts = [],
    marks = [],
    product_surfaces: surfaces = [],
    typography = [],
  } = visibleSpec(kit);
  // Without a scan the key is left out altogether, whereas a missing description or voice is given
  // as null.
  const scan = summary?.scan;
  return {
    kitId,
    name,
    revision,
    ...(scan && { scan: { status: scan.status, percent: scan.percent } }),
    description: description ?? null,
    voice: doc?.voice ?? null,
    colors: colors.map((color) => ({ itemId: itemIdOf('colors', color), hex: color.hex, role: color.role ?? null })),
    type: typography.map((style) => ({
      itemId: itemIdOf('type', style),
      role: style.role,
      font_family: style.font_family,
      weight: style.weight,
    })),
    fonts: fonts.map(({ family, hosted_url: file, weight }) => ({ family, weight, hasFile: Boolean(file) })),
    logos: marks.map((mark) => ({
      itemId: itemIdOf('marks', mark),
      role: mark.role,
      kind: mark.kind,
      label: mark.note ?? null,
    })),
    productImages: surfaces.map((one) => ({ itemId: itemIdOf('surfaces', one), label: one.label ?? null })),
    files: kitFiles(kit).map((file) => ({ name: file.name, audio: file.audio })),
    contextFiles: contextFiles(kit).map((file) => ({ itemId: file.itemId, name: file.name })),
    rules: (doc?.rules ?? []).map(({ statement }) => statement),
  };
}

/**
 * Follows what kitView returns, so a field added there changes this type too.
 */
export type KitView = ReturnType<typeof kitView>;
