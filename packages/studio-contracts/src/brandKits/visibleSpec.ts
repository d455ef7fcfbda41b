import type { BrandKit, BrandSpec } from './brandKit.ts';

/** The lists of a kit, by what their items' ids begin with; `key` is the field that names an item. */
export const kitSections = {
  colors: { list: 'colors', key: 'name' },
  type: { list: 'typography', key: 'role' },
  marks: { list: 'marks', key: 'name' },
  surfaces: { list: 'product_surfaces', key: 'name' },
  audio: { list: 'audio', key: 'name' },
} as const;

export type KitSection = keyof typeof kitSections;

/** "colors/Fjord", "type/headline"; the service names logos itself. */
export function itemIdOf(section: KitSection, item: object): string {
  const { item_id: own, [kitSections[section].key]: key } = item as Record<string, unknown>;
  return typeof own === 'string' ? own : `${section}/${key}`;
}

/** What the service calls the files that tell an agent of the brand, and are never shown in a film. */
export const CONTEXT_TAG = 'CONTEXT';

export function hiddenItems({ review = [] }: Pick<BrandKit, 'review'>): Set<string> {
  return new Set(review.filter(({ status }) => status === 'hidden').map((entry) => entry.item_id));
}

/** The kit as everybody works with it: without what the person took out, and what was made of it. */
export function visibleSpec(kit: BrandKit): BrandSpec {
  const spec = kit.doc?.spec ?? {};
  const hidden = hiddenItems(kit);
  if (hidden.size === 0) return spec;
  const visible: Record<string, unknown> = { ...spec };
  for (const section of Object.keys(kitSections) as KitSection[]) {
    const { list } = kitSections[section];
    if (Array.isArray(spec[list])) visible[list] = spec[list].filter((item) => !hidden.has(itemIdOf(section, item)));
  }
  const gone = (spec.colors ?? []).filter((color) => hidden.has(itemIdOf('colors', color)));
  return { ...visible, ...keptSurfaces(spec, gone) };
}

/** Grounds and gradients that stand once some colours are gone; a list that the kit lacks is not added. */
export function keptSurfaces(
  { colors = [], gradients, grounds }: BrandSpec,
  gone: readonly { name: string; hex: string }[],
): Pick<BrandSpec, 'grounds' | 'gradients'> {
  const names = gone.map(({ name }) => name);
  // What another colour looks like as well is not lost.
  const left = colors.filter(({ name }) => !names.includes(name)).map(({ hex }) => hex.toLowerCase());
  const hexes = gone.map(({ hex }) => hex.toLowerCase()).filter((hex) => !left.includes(hex));
  const isGone = (value: unknown) => {
    const css = String(value).toLowerCase();
    return names.some((name) => refersTo(css, name.toLowerCase())) || hexes.some((hex) => holds(css, hex));
  };
  const kept = Object.fromEntries(Object.entries(gradients ?? {}).filter(([, value]) => !isGone(value)));
  const stands = ({ colors: used = [], value = '' }: NonNullable<typeof grounds>[number]) =>
    gradients && Object.hasOwn(gradients, value)
      ? Object.hasOwn(kept, value)
      : !isGone(value) && !used.some((name) => names.includes(name));
  return {
    ...(gradients && { gradients: kept }),
    ...(Array.isArray(grounds) && { grounds: grounds.filter(stands) }),
  };
}

/** As the whole value, "{colors.fjord}" or "var(--fjord)": "ink" is no part of "pink". */
const refersTo = (css: string, name: string) =>
  css === name || [`{colors.${name}}`, `{${name}}`, `var(--${name})`].some((form) => css.includes(form));

/** "#123" does not begin "#123456". */
function holds(css: string, hex: string): boolean {
  const at = css.indexOf(hex);
  return at >= 0 && !/[\da-f]/.test(css.charAt(at + hex.length));
}
