/*
 * Turns the measured properties of a component into a style that can be drawn, with the names in
 * them replaced by the kit's own values. specimenTheme first builds the lookup tables from the
 * spec; componentSpecimen then resolves each property against them and passes it to specimenStyle,
 * which accepts it only if it matches the pattern for its key. What is refused is listed by key in
 * undrawn and does not stop the rest. Only a missing fill makes the whole specimen null. Last,
 * groundFor picks the background on which the fill stands out.
 */
import type { BrandSpec } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { brightness } from '../colour.ts';

/** What the names in a component's style stand for. */
export interface SpecimenTheme {
  colors: Record<string, string>;
  radii: Record<string, string>;
  gradients: Record<string, string>;
  shadows: Record<string, string>;
  /**
   * From the role of a text style to its weight; only numbers above 0 and up to 1000 get in.
   */
  typeWeights: Record<string, number>;
  /**
   * Colours with their names already resolved, in the kit's order. One that does not parse as a
   * colour is left out.
   */
  grounds: string[];
}

interface SpecimenStyle {
  textColor?: string;
  radius?: string;
  height?: string;
  padding?: string;
  border?: string;
  shadow?: string;
  backdropFilter?: string;
  fontWeight?: number;
}

export interface Specimen extends SpecimenStyle {
  fill: string;
  /**
   * True for a gradient. It is set together with the fill, so one is never there without the
   * other.
   */
  fillIsImage: boolean;
  /** What it is shown on. */
  ground?: string;
  /** What of its style cannot be drawn. */
  undrawn: string[];
}

/**
 * Alpha runs from 0 to 1 in the hex form; the numbers of an rgb() text are taken as written,
 * without limits.
 */
type Rgba = [red: number, green: number, blue: number, alpha: number];

const isText = (value: unknown): value is string => typeof value === 'string';
const textsOf = (values: object | undefined): Record<string, string> =>
  Object.fromEntries(Object.entries(values ?? {}).filter((entry): entry is [string, string] => isText(entry[1])));

/** The text as it is: a blank before it makes it no colour. */
export function parseSpecimenColor(text: string): Rgba | null {
  const digits = /^#([\da-f]+)$/i.exec(text)?.[1];
  if (digits) {
    if (![3, 4, 6, 8].includes(digits.length)) return null;
    // Short forms have each digit doubled before they are cut into pairs: “#f80” becomes “ff8800”
    // and gives 255, 136, 0 with alpha 1.
    const parts = (digits.length > 4 ? digits : digits.replaceAll(/./g, '$&$&')).match(/../g)!;
    const [red, green, blue, alpha = 255] = parts.map((part) => Number.parseInt(part, 16));
    // A hex alpha is a share of 255, so “80” comes to 128 / 255, about 0.5.
    return [red!, green!, blue!, alpha / 255];
  }
  // Commas, blanks and a slash all separate, so “rgb(10 20 30 / 0.5)” and “rgba(10, 20, 30, 0.5)”
  // give the same four parts.
  const parts = /^rgba?\(([^)]*)\)$/i
    .exec(text)?.[1]!
    .split(/[\s,/]+/)
    .filter(Boolean);
  // Each part has to be a plain number. A percentage such as “50%” makes the whole colour null.
  const isWhole =
    parts && [3, 4].includes(parts.length) && parts.every((part) => /^-?(?:\d+(?:\.\d+)?|\.\d+)$/.test(part));
  if (!isWhole) return null;
  const [red, green, blue, alpha = 1] = parts.map(Number);
  return [red!, green!, blue!, alpha];
}

/** A page's own address in a fill would be fetched by whoever opens the kit. */
const isFillImage = (text: string) =>
  /^(?:repeating-)?(?:linear|radial|conic)-gradient\([^;{}]*\)$/i.test(text) && !/url\(/i.test(text);
/**
 * A piece of pattern without anchors, so that isPadding can repeat it; each user adds its own
 * start and end. The unit may be missing.
 */
const length = String.raw`-?(?:\d+(?:\.\d+)?|\.\d+)(?:px|r?em|%|cqw|vw)?`;
const isLength = (text: string) => new RegExp(`^${length}$`).test(text);
/**
 * One to four lengths with a single blank between them: “8px 16px” passes, “8px, 16px” does not.
 */
const isPadding = (text: string) => new RegExp(`^${length}(?: ${length}){0,3}$`).test(text);
/**
 * The allowed characters leave out quotes, colons and semicolons, so the text cannot run on into
 * another declaration.
 */
const isPlain = (text: string) => /^[\w\s#%.,()/-]+$/.test(text) && !/url\(/i.test(text);
const isFilter = (text: string) => /^(?:(?:blur|saturate|brightness|contrast)\([\d.]+(?:px|%)?\)\s*)+$/.test(text);
/**
 * A line style has to be named: “1px solid #ddd” passes, “1px #ddd” does not.
 */
const isBorder = (text: string) => isPlain(text) && /\b(?:solid|dashed|dotted|double)\b/.test(text);
const isShadow = (text: string) => text === 'none' || (isPlain(text) && /\d/.test(text));

/** Reads one property; answers whether it can be drawn. */
function specimenStyle(
  key: string,
  value: string,
  style: SpecimenStyle,
  fill: Partial<Pick<Specimen, 'fill' | 'fillIsImage'>>,
): boolean {
  const isFill = key === 'backgroundColor' || key === 'backgroundImage';
  if (isFill) {
    const isImage = isFillImage(value);
    // A background image has to be a gradient, while a background colour may be a gradient or a
    // colour. If a component has both properties, the later one that is accepted overwrites the
    // fill.
    if (!isImage && (key === 'backgroundImage' || !parseSpecimenColor(value))) return false;
    Object.assign(fill, { fill: value, fillIsImage: isImage });
    return true;
  }
  const rule = rules[key];
  if (!rule?.accepts(value)) return false;
  Object.assign(style, { [rule.sets]: value });
  return true;
}

const rules: Record<string, { accepts: (value: string) => boolean; sets: keyof SpecimenStyle }> = {
  textColor: { accepts: (value) => parseSpecimenColor(value) !== null, sets: 'textColor' },
  rounded: { accepts: isLength, sets: 'radius' },
  height: { accepts: isLength, sets: 'height' },
  padding: { accepts: isPadding, sets: 'padding' },
  border: { accepts: isBorder, sets: 'border' },
  shadow: { accepts: isShadow, sets: 'shadow' },
  backdropFilter: { accepts: isFilter, sets: 'backdropFilter' },
};

export function specimenTheme({
  colors = [],
  gradients,
  grounds = [],
  radii,
  shadows,
  typography = [],
}: BrandSpec): SpecimenTheme {
  // Of two colours with the same name the later one wins.
  const byName = Object.fromEntries(
    colors.flatMap(({ hex, name }) => (isText(name) && isText(hex) ? [[name, hex]] : [])),
  ) as Record<string, string>;
  return {
    colors: byName,
    radii: textsOf(radii),
    gradients: textsOf(gradients),
    shadows: textsOf(shadows),
    typeWeights: Object.fromEntries(
      typography.flatMap(({ role, weight }) =>
        isText(role) && typeof weight === 'number' && weight > 0 && weight <= 1000 ? [[role, weight]] : [],
      ),
    ),
    grounds: grounds.flatMap(({ value }) => {
      const css = isText(value) ? (byName[value] ?? value) : '';
      return parseSpecimenColor(css) ? [css] : [];
    }),
  };
}

/** A name of the kit's own, also as "colors.ink" or "{colors.ink}", becomes its value; null for one that it does not have. */
function resolve(value: unknown, theme: SpecimenTheme): string | null {
  // A bare number is taken as pixels: 8 becomes “8px”.
  if (typeof value === 'number') return `${value}px`;
  if (!isText(value)) return null;
  // The short name without braces and group: “{colors.ink}” and “colors.ink” both give “ink”.
  const named = /^\{?(?:[a-z]+\.)?([\w-]+)\}?$/i.exec(value)?.[1];
  // The first table with a match decides, and within a table the whole text is tried before the
  // short name.
  for (const table of [theme.colors, theme.gradients, theme.radii, theme.shadows]) {
    const found = table[value] ?? (named === undefined ? undefined : table[named]);
    if (found !== undefined) return found;
  }
  // Text that names nothing in the kit goes on as plain CSS for specimenStyle to judge. An
  // unmatched reference in braces can never be CSS, hence null.
  return value.startsWith('{') ? null : value;
}

/** How a component looks on the site it was measured on; null for one without a ground of its own. */
export function componentSpecimen(props: unknown, theme: SpecimenTheme): Specimen | null {
  // An array is an object too and needs a test of its own.
  if (typeof props !== 'object' || props === null || Array.isArray(props)) return null;
  const style: SpecimenStyle = {};
  const fill: Partial<Pick<Specimen, 'fill' | 'fillIsImage'>> = {};
  const undrawn: string[] = [];
  for (const [key, value] of Object.entries(props)) {
    // The description is shown as text beside the specimen, so it does not count as undrawn.
    if (key === 'description') continue;
    if (key === 'typography') {
      // “{typography.heading}” is cut down to “heading”, and of that text style only the weight is
      // used.
      const weight = isText(value) ? theme.typeWeights[value.replaceAll(/^\{?(?:typography\.)?|\}$/g, '')] : undefined;
      if (weight === undefined) undrawn.push(key);
      else style.fontWeight = weight;
      continue;
    }
    const css = resolve(value, theme);
    if (css === null || !specimenStyle(key, css, style, fill)) undrawn.push(key);
  }
  if (fill.fill === undefined) return null;
  const ground = groundFor(fill.fill, theme);
  return { ...style, fill: fill.fill, fillIsImage: fill.fillIsImage!, ...(ground && { ground }), undrawn };
}

/** The ground of the kit on which the fill can be told apart best. */
function groundFor(fill: string, { grounds }: SpecimenTheme): string | undefined {
  const light = brightness(fill);
  if (light === null) return grounds[0];
  // The distance in brightness. For a fill of 240, grounds of 250 and 30 are 10 and 210 away, so
  // the second is chosen. A ground whose brightness cannot be read counts as 0 away.
  const away = (ground: string) => Math.abs((brightness(ground) ?? light) - light);
  // toSorted leaves the theme's list as it is, which matters because every component shares it.
  // Equal distances keep the kit's order, and without grounds the answer is undefined.
  return grounds.toSorted((one, other) => away(other) - away(one))[0];
}
