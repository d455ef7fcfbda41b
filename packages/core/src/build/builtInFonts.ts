/** The font families that ship with the program, for films as well: they need no network. For Node programs alone. */
import { readFile } from 'node:fs/promises';
import type { BuiltInFamily } from '../fonts/supplement.ts';
import { holdsAny } from '../fonts/usedCharacters.ts';

/** By family key: the package, the weights that its variable files span, and where the letters come from that it lacks. */
const FAMILIES = new Map([
  ['inter', { name: 'inter', weight: '100 900', supplement: 'Noto Sans' }],
  ['archivo', { name: 'archivo', weight: '100 900', supplement: 'Noto Sans' }],
  ['red hat mono', { name: 'red-hat-mono', weight: '300 700', supplement: 'Noto Sans Mono' }],
]);

/** One face for each script that the page is written in, upright and italic. */
export async function builtInFaces(familyKey: string, characters: readonly number[]): Promise<BuiltInFamily | null> {
  const family = FAMILIES.get(familyKey);
  if (!family) return null;
  const { name, weight, supplement } = family;
  const sheet = import.meta.resolve(`@fontsource-variable/${name}/index.css`);
  const ranges = JSON.parse(await readFile(new URL('unicode.json', sheet), 'utf8')) as Record<string, string>;
  const needed = Object.entries(ranges).filter(([, range]) => holdsAny(range, characters));
  const faces = needed.flatMap(([script, unicodeRange]) =>
    ['normal', 'italic'].map(async (style) => {
      const file = await readFile(new URL(`files/${name}-${script}-wght-${style}.woff2`, sheet), 'base64');
      return { weight, style, unicodeRange, dataUri: `data:font/woff2;base64,${file}` };
    }),
  );
  return { faces: await Promise.all(faces), supplement };
}
