/*
 * Narrows a kit's spec to the items that a message picked, grouped by section. Each pick has to be
 * found, or the whole call throws a Refusal; a pick of the whole kit gives the spec back
 * unchanged.
 */
import type { BrandSelection, BrandSpec } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';

type Row = Record<string, unknown>;

export const isWholeKit = ({ section }: Pick<BrandSelection, 'section'>): boolean => section === 'kit';

/** What a message has picked of a kit: single items, and with a text style the fonts that it is set in. */
export function selectedBrandSpec(spec: BrandSpec, selections: readonly BrandSelection[]): BrandSpec {
  if (selections.some(isWholeKit)) return spec;
  const picked: Record<string, Row[]> = {};
  for (const { key, section } of selections) {
    const field = section === 'typography' ? 'role' : 'name';
    // The section comes from the message, so an inherited property such as toString must not count
    // as one.
    const all: unknown = Object.hasOwn(spec, section) ? spec[section as keyof BrandSpec] : undefined;
    const item = Array.isArray(all) ? (all as Row[]).find((one) => one[field] === key) : undefined;
    if (!item) throw new Refusal('A selected brand item is no longer in its kit. Remove it and pick it again.');
    const chosen = (picked[section] ??= []);
    // The same item picked twice is kept once; comparing by identity works because find gives the
    // spec's own rows.
    if (!chosen.includes(item)) chosen.push(item);
  }
  const families = (picked.typography ?? []).map((style) => style.font_family);
  if (picked.typography && spec.fonts)
    picked.fonts = spec.fonts.filter(({ family }) => families.includes(family)) as unknown as Row[];
  return picked as BrandSpec;
}
