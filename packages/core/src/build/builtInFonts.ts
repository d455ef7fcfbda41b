/** The font families that ship with the program, for films as well: they need no network. For Node programs alone. */
import { readFile } from 'node:fs/promises';
import type { BuiltInFamily } from '../fonts/supplement.ts';
import { holdsAny } from '../fonts/usedCharacters.ts';

interface Shipped {
  /** The package's name. */
  name: string;
  /** The weights that its variable files span. */
  weight: string;
  /** Its widths, where it has any. */
  stretch?: string;
  /** Which of the package's files hold all that a film can ask for. */
  axis?: string;
  styles?: string[];
  /** Where the letters come from that it lacks. */
  supplement: string;
}

/** By family key. */
const FAMILIES = new Map<string, Shipped>([
  ['inter', { name: 'inter', weight: '100 900', supplement: 'Noto Sans' }],
  ['archivo', { name: 'archivo', weight: '100 900', stretch: '62% 125%', axis: 'wdth', supplement: 'Noto Sans' }],
  ['red hat mono', { name: 'red-hat-mono', weight: '300 700', supplement: 'Noto Sans Mono' }],
  ['fraunces', { name: 'fraunces', weight: '100 900', axis: 'opsz', supplement: 'Noto Serif' }],
  ['unbounded', { name: 'unbounded', weight: '200 900', styles: ['normal'], supplement: 'Noto Sans' }],
]);

async function rangesOf({ name }: Shipped): Promise<Record<string, string>> {
  const sheet = import.meta.resolve(`@fontsource-variable/${name}/index.css`);
  return JSON.parse(await readFile(new URL('unicode.json', sheet), 'utf8'));
}

/** The characters that a family has itself, as `unicode-range` writes them; nothing for one that does not ship. */
export async function builtInCharacters(familyKey: string): Promise<string | undefined> {
  const family = FAMILIES.get(familyKey);
  return family && Object.values(await rangesOf(family)).join();
}

/** One face for each script that the page is written in, upright and italic. */
export async function builtInFaces(familyKey: string, characters: readonly number[]): Promise<BuiltInFamily | null> {
  const family = FAMILIES.get(familyKey);
  if (!family) return null;
  const { axis = 'wght', name, stretch, styles = ['normal', 'italic'], supplement, weight } = family;
  const sheet = import.meta.resolve(`@fontsource-variable/${name}/index.css`);
  const needed = Object.entries(await rangesOf(family)).filter(([, range]) => holdsAny(range, characters));
  const faces = needed.flatMap(([script, unicodeRange]) =>
    styles.map(async (style) => {
      const file = await readFile(new URL(`files/${name}-${script}-${axis}-${style}.woff2`, sheet), 'base64');
      return { weight, stretch, style, unicodeRange, dataUri: `data:font/woff2;base64,${file}` };
    }),
  );
  return { faces: await Promise.all(faces), supplement };
}
