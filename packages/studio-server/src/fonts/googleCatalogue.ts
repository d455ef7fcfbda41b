import { familyKey } from '@vantora/core/fonts/families.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { gunzip } from 'node:zlib';

export interface GoogleFamily {
  name: string;
  /** Weights, with an "i" behind those of italic files. */
  files: string[];
  license: 'OFL' | 'Apache' | 'UFL';
  /** The family's own notice, which stands before the licence. */
  header: string;
}

const unpack = promisify(gunzip);

/** The Google Fonts that the app knows, with their licences. `folder` ships beside the program. */
export function createGoogleCatalogue(folder: string) {
  let read: Promise<Map<string, GoogleFamily>> | undefined;

  async function load() {
    const text = (await unpack(await readFile(join(folder, 'families.json.gz')))).toString('utf8');
    const families = Object.entries(JSON.parse(text) as Record<string, Omit<GoogleFamily, 'name'>>);
    return new Map(families.map(([name, family]) => [familyKey(name), { name, ...family }]));
  }
  const families = () =>
    (read ??= load().catch((failure: unknown) => {
      read = undefined;
      throw failure;
    }));

  return {
    list: async () => [...(await families()).values()].map(({ name }) => ({ family: name })),
    has: async (family: string) => (await families()).has(familyKey(family)),
    async family(name: string): Promise<GoogleFamily> {
      const family = (await families()).get(familyKey(name));
      if (!family) throw new Refusal(`${name} is not a Google font this app knows.`);
      return family;
    },
    async licenseText({ license, header }: GoogleFamily): Promise<string> {
      const text = await readFile(join(folder, `${license}.txt`), 'utf8');
      return header ? `${header}\n\n${text}` : text;
    },
  };
}

export type GoogleCatalogue = ReturnType<typeof createGoogleCatalogue>;

const weightNames = ['Thin', 'ExtraLight', 'Light', 'Regular', 'Medium', 'SemiBold', 'Bold', 'ExtraBold', 'Black'];

export interface FontChoice {
  weight: string;
  style: 'normal' | 'italic';
  /** As in "Bold" or "BoldItalic", for the file's name. */
  label: string;
}

/** The file nearest to what was asked: a family may have no italic, or no such weight. */
export function pickGoogleFile({ files }: Pick<GoogleFamily, 'files'>, weight: number, italic: boolean): FontChoice {
  const isItalic = (file: string) => file.endsWith('i');
  const wanted = files.filter((file) => isItalic(file) === italic);
  const weightOf = (file: string) => Number.parseInt(file, 10);
  const distance = (file: string) => Math.abs(weightOf(file) - weight);
  const [best] = (wanted.length ? wanted : files).toSorted(
    (a, b) => distance(a) - distance(b) || weightOf(a) - weightOf(b),
  );
  if (best === undefined) throw new Refusal('This font has no file to download.');
  const name = weightNames[weightOf(best) / 100 - 1] ?? String(weightOf(best));
  const label = !isItalic(best) ? name : name === 'Regular' ? 'Italic' : `${name}Italic`;
  return { weight: String(weightOf(best)), style: isItalic(best) ? 'italic' : 'normal', label };
}
