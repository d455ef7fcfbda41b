/*
 * Offers the fonts of a signed-in account and installs them into projects. The service's answer
 * becomes a map from family name to variants with their download addresses, which is kept for ten
 * minutes and serves both the list and the installs. An install picks the nearest variant and
 * leaves download, licence and writing to the project's fonts. If the server refuses the address,
 * the map is read anew and the install tried once more.
 */
import { familyKey } from '@vantora/core/fonts/families.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { z } from 'zod';
import type { FontChoice, GoogleCatalogue } from './googleCatalogue.ts';
import { DownloadRefused, fileNameOf, type InstalledFont, type ProjectFonts } from './projectFonts.ts';

export interface MakerAccess {
  /** Ends without a slash. */
  address: string;
  token: string;
}

export interface MakerFontParts {
  /** Nothing while nobody is signed in, or these fonts are switched off. */
  access: () => Promise<MakerAccess | undefined>;
  google: Pick<GoogleCatalogue, 'list'>;
  fonts: Pick<ProjectFonts, 'write' | 'download'>;
  fetch: typeof fetch;
  log: (line: string) => void;
}

type Variant = FontChoice & { url: string };
/**
 * Keyed by the name as the service spells it; an install has to ask with that same spelling.
 */
type Families = Map<string, Variant[]>;

const keptMs = 10 * 60_000;
const listMs = 10_000;
const offline = "Couldn't download this font from Zentrik. Check your connection and try again.";
const licence = {
  name: 'LICENSE.txt',
  text: 'This font comes from a Zentrik account. It may be used under the terms on which it was added there.\n',
};

/**
 * The families stay unknown here, so that one malformed entry does not cost the whole list.
 */
const listShape = z.object({ data: z.object({ fonts: z.record(z.string(), z.unknown()) }) });
const itemShape = z.object({ font_file_url: z.string(), font_sub_family: z.string().catch('') });

/** Longer words first: "ExtraBold" is not "Bold". */
const weightWords: [RegExp, number][] = [
  [/thin|hairline/, 100],
  [/(?:extra|ultra)light/, 200],
  [/light/, 300],
  [/medium/, 500],
  [/(?:semi|demi)bold/, 600],
  [/(?:extra|ultra)bold/, 800],
  [/bold/, 700],
  [/black|heavy/, 900],
];

/**
 * Looks at the path alone, so "/a/Foo.TTF?x=1" gives ".ttf". It throws on an address that does not
 * parse, which is why `isDownloadable` tests that first.
 */
const endingOf = (url: string) => /\.(?:ttf|otf|woff2?)$/i.exec(new URL(url).pathname)?.[0].toLowerCase();

/** Over https, or from the service itself, which on a developer's computer has none. */
const isDownloadable = (url: string, { address }: MakerAccess) =>
  URL.canParse(url) && (url.startsWith('https:') || new URL(url).origin === new URL(address).origin) && endingOf(url);

/**
 * One variant or none, for `flatMap`: an unusable item drops out and the rest of its family stays.
 */
function variantOf(item: unknown, access: MakerAccess): Variant[] {
  const { font_file_url: url = '', font_sub_family: name = '' } = itemShape.safeParse(item).data ?? {};
  if (!isDownloadable(url, access)) return [];
  // Spaces and hyphens go before the words are matched: "Extra-Bold Italic" becomes
  // "ExtraBoldItalic", weight 800 and italic. A label without a weight word counts as 400.
  const label = fileNameOf(name) || 'Regular';
  const weight = weightWords.find(([words]) => words.test(label.toLowerCase()))?.[1] ?? 400;
  return [{ url, label, weight: String(weight), style: /italic|oblique/i.test(label) ? 'italic' : 'normal' }];
}

/** The fonts of the person's account. */
export function createMakerFonts({ access: accessNow, google, fonts, fetch, log }: MakerFontParts) {
  // Holds the promise and not its result, so calls that come while the list loads share one
  // request.
  let kept: (MakerAccess & { at: number; families: Promise<Families> }) | undefined;

  async function read(access: MakerAccess): Promise<Families> {
    // A redirect counts as a failure, so the request with its token is not passed on to another
    // address.
    const answer = await fetch(`${access.address}/v1/fonts`, {
      headers: { authorization: `Bearer ${access.token}` },
      redirect: 'error',
      signal: timeLimit(listMs),
    });
    const families: Families = new Map();
    // A refusal is an answer: the empty map is kept like a full one, and the service is not asked
    // again with this token until it expires. The errors thrown below are not kept.
    if (answer.status === 401 || answer.status === 403) {
      log(`[zentrik-fonts] Zentrik refused the font list (${answer.status}); the menu shows no Zentrik fonts.`);
      return families;
    }
    if (!answer.ok) throw new Error(`Zentrik answered ${answer.status}.`);
    const listed = listShape.safeParse(await answer.json().catch(() => null)).data?.data.fonts;
    if (!listed) throw new Error("Zentrik's answer held no font list.");
    // None of them hides a Google font.
    const taken = new Set((await google.list()).map(({ family }) => familyKey(family)));
    // Sorted first, because of two names with the same key only the earlier one stays.
    for (const [family, items] of Object.entries(listed).toSorted(([a], [b]) => a.localeCompare(b, 'en'))) {
      const variants = Array.isArray(items) ? items.flatMap((item) => variantOf(item, access)) : [];
      // A name without a letter or digit that a file name can carry is left out, since writing it
      // would be refused.
      if (!variants.length || !fileNameOf(family) || taken.has(familyKey(family))) continue;
      taken.add(familyKey(family));
      families.set(family, variants);
    }
    return families;
  }

  /** Another token may be another person's. */
  async function families(): Promise<Families> {
    const access = await accessNow();
    if (!access) return new Map();
    if (kept?.address === access.address && kept.token === access.token && Date.now() - kept.at < keptMs)
      return kept.families;
    const reading: Promise<Families> = read(access).catch((failure: Error) => {
      // Clears only its own entry: by now a list for another token may have taken its place.
      // Whoever waited gets an empty map, and the next call reads again.
      if (kept?.families === reading) kept = undefined;
      log(`[zentrik-fonts] The font list did not load: ${failure.message}`);
      return new Map();
    });
    kept = { ...access, at: Date.now(), families: reading };
    return reading;
  }

  // The slant outweighs the weight: asked for 700 italic, a 400 italic (300 away) wins over a 700
  // upright (1000 away). With equal distances the one listed first wins.
  async function pick(family: string, weight: number, italic: boolean): Promise<Variant | undefined> {
    const distance = (variant: Variant) =>
      Math.abs(Number(variant.weight) - weight) + ((variant.style === 'italic') === italic ? 0 : 1000);
    return (await families()).get(family)?.toSorted((a, b) => distance(a) - distance(b))[0];
  }

  // The ending is there, because `variantOf` lets no address through without one. The download
  // starts only if the project lacks the file.
  const write = (project: Folder, family: string, { url, ...choice }: Variant) =>
    fonts.write(project, family, { ...choice, ending: endingOf(url)! }, async () => ({
      bytes: await fonts.download(url, { offline, redirect: 'error' }),
      licence,
    }));

  return {
    list: async () => [...(await families()).keys()],

    async install(project: Folder, family: string, weight: number, italic: boolean): Promise<InstalledFont> {
      const variant = await pick(family, weight, italic);
      if (!variant) throw new Refusal(`${family} is not a Zentrik font this account has.`);
      return write(project, family, variant).catch(async (failure: unknown) => {
        if (!(failure instanceof DownloadRefused)) throw failure;
        // Their addresses hold for a while only.
        kept = undefined;
        const fresh = await pick(family, weight, italic);
        // The same address would be refused again, and without a fresh variant there is nothing to
        // try, so the first failure stands. The second write has no such handler, which limits
        // this to one retry.
        if (!fresh || fresh.url === variant.url) throw failure;
        return write(project, family, fresh);
      });
    },
  };
}
