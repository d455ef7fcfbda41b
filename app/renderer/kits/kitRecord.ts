/*
 * Turns a kit's record into the lists and single values that a screen can show. For colours, marks
 * and text styles the reading has two steps: the `all` function takes the whole spec, and its
 * `kit` counterpart drops what hiddenItems names. Picks such as the main colour start from the
 * second step, so a removed item is not chosen. Item ids tie these lists to the removed and
 * owner-added sets, which is why the same id must be built the same way wherever an item appears.
 * Nothing here changes the kit.
 */
import { decodePath } from '@vantora/core/references/projectPaths.ts';
import type { BrandKit, BrandMark, BrandSpec, BrandTextStyle } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { CONTEXT_TAG, hiddenItems, itemIdOf } from '@vantora/studio-contracts/brandKits/visibleSpec.ts';

type Named = Pick<BrandKit, 'name'> | undefined;

export interface KitColor {
  itemId: string;
  name: string;
  hex: string;
  role: string | null;
  origin: string | undefined;
}

/** A text style with what it names in its kit. */
export interface KitTextStyle extends Pick<BrandTextStyle, 'cqw' | 'tracking'> {
  itemId: string;
  role: string;
  family: string;
  weight: number | undefined;
  line: number | undefined;
  hex: string | undefined;
}

/** A role that a colour may have, by the word for it on the screen. */
export const colorJobs: Record<string, string> = {
  primary: 'Main',
  secondary: 'Second',
  accent: 'Accent',
  background: 'Background',
  text: 'Text',
  neutral: 'Neutral',
};

/**
 * The `g` flag is needed: replaceAll throws a TypeError for a pattern without it.
 */
const blanks = /\s+/g;

/**
 * With `||` a name of nothing but blanks also falls back to "Brand kit", and "Holm   Studio "
 * becomes "Holm Studio".
 */
export const kitName = (kit: Named): string => kit?.name?.replaceAll(blanks, ' ').trim() || 'Brand kit';

export const initialOf = (name: string): string => name.trim().charAt(0).toUpperCase();

/** "card_radius" is "Card radius". */
export function readable(name: string): string {
  // A run of separators counts as one space, and only the first letter is raised:
  // "hero__mainTitle" gives "Hero mainTitle". An empty name stays empty.
  const words = name.replaceAll(/[-_\s]+/g, ' ').trim();
  return words.charAt(0).toUpperCase() + words.slice(1);
}

/** "https://www.holm.example/times" is "holm.example". */
export function siteOf(kit: BrandKit | undefined): string | undefined {
  const url = kit?.summary?.scan?.url;
  return url ? hostOf(url) : undefined;
}

export function hostOf(address: string): string | undefined {
  const whole = /^https?:\/\//i.test(address) ? address : `https://${address}`;
  return URL.canParse(whole) ? new URL(whole).hostname.replace(/^www\./, '') : undefined;
}

/** A site that can be read: a whole host name, with or without the rest of its address. */
export const isSite = (text: string): boolean =>
  /^(?:https?:\/\/)?[\p{L}\d-]+(?:\.[\p{L}\d-]+)*\.[\p{L}][\p{L}\d-]+(?::\d+)?(?:[/?#]\S*)?$/iu.test(text.trim());

/**
 * Asks hiddenItems anew for each item; notRemoved asks once for a whole list.
 */
export const isRemoved = (kit: BrandKit, itemId: string): boolean => hiddenItems(kit).has(itemId);

/** With what the person has removed: that can be taken back. */
const specOf = (kit: BrandKit): BrandSpec => kit.doc?.spec ?? {};

/**
 * Removed colours are included. The origin is the recorded one if there is one, then "Added by
 * hand" for the owner's own, then "From the site" if the scan has a readable address, and
 * otherwise undefined.
 */
export const allColors = (kit: BrandKit): KitColor[] =>
  (specOf(kit).colors ?? []).map((color) => ({
    itemId: itemIdOf('colors', color),
    name: color.name,
    hex: color.hex,
    role: color.role ?? null,
    origin: color.origin ?? (color.owner_added ? 'Added by hand' : siteOf(kit) && 'From the site'),
  }));

/**
 * Works for whatever has an `itemId`. The order stays, and the result is a new array.
 */
export const notRemoved = <Item extends { itemId: string }>(kit: BrandKit, items: readonly Item[]): Item[] => {
  const hidden = hiddenItems(kit);
  return items.filter(({ itemId }) => !hidden.has(itemId));
};

export const kitColors = (kit: BrandKit): KitColor[] => notRemoved(kit, allColors(kit));

/**
 * The first colour with the role "primary", or else the first that is left. If the primary one is
 * removed, the next in the kit's order steps in; a kit without colours gives undefined.
 */
export function mainColor(kit: BrandKit): string | undefined {
  const colors = kitColors(kit);
  return (colors.find(({ role }) => role === 'primary') ?? colors[0])?.hex;
}

/**
 * Only letter case is evened out: "#FFAA00" equals "#ffaa00", but "#fff" does not equal "#ffffff".
 * An undefined `other` matches nothing.
 */
export const sameHex = (one: string, other: string | undefined): boolean => one.toLowerCase() === other?.toLowerCase();

/** In the kit's order, without the main one. */
export function otherColors(kit: BrandKit): string[] {
  // The main colour is left out by value and not by id, so a second entry with the same hex goes
  // too. Repeats among the others stay.
  const main = mainColor(kit);
  return kitColors(kit)
    .map(({ hex }) => hex)
    .filter((hex) => !sameHex(hex, main));
}

export const markId = (mark: BrandMark): string => itemIdOf('marks', mark);

/** Those that belong to the kit; what a scan has only seen does not. */
export const allMarks = (kit: BrandKit): BrandMark[] =>
  (specOf(kit).marks ?? []).filter(({ origin, path }) => path && origin !== 'found');

export const kitMarks = (kit: BrandKit): BrandMark[] => allMarks(kit).filter((mark) => !isRemoved(kit, markId(mark)));

/** Square, as a rule. */
export const isIcon = ({ kind, role }: BrandMark) => role === 'icon' || role === 'favicon' || kind === 'symbol';

/** The logo that stands for the brand. */
export function mainMark(kit: BrandKit): BrandMark | undefined {
  // Three passes, from the strongest sign to the weakest: the mark the kit names by id or name,
  // then a primary or logo role, then the first that is no icon. A named mark that was removed is
  // not in this list, so the next pass decides. A kit with icons only can end with undefined.
  const marks = kitMarks(kit);
  return (
    marks.find((mark) => markId(mark) === kit.identity_mark_id || mark.name === kit.identity_mark_id) ??
    marks.find(({ role }) => role === 'primary' || role === 'logo') ??
    marks.find((mark) => !isIcon(mark))
  );
}

export function allTextStyles(kit: BrandKit): KitTextStyle[] {
  // A style names its colour, and the name is looked up among all colours, removed ones too:
  // removing a colour from the kit does not take the hex from its styles.
  const { colors = [], typography = [] } = specOf(kit);
  return typography.map(({ color, cqw, font_family: family = '', line_height: line, role, tracking, weight }) => ({
    itemId: `type/${role}`,
    role,
    family,
    weight,
    cqw,
    line,
    tracking,
    hex: colors.find(({ name }) => name === color)?.hex,
  }));
}

export const kitTextStyles = (kit: BrandKit): KitTextStyle[] => notRemoved(kit, allTextStyles(kit));

/**
 * The order of the styles decides, not the order of the words in the pattern. Parts of words
 * count, so "Subtitle" matches by "title". Without a match the first style serves.
 */
export const headlineOf = <Style extends { role: string }>(styles: readonly Style[]): Style | undefined =>
  styles.find(({ role }) => /headline|display|title|heading|h1/i.test(role)) ?? styles[0];

/**
 * Falls back to the second style because headlineOf falls back to the first: roles "Large" and
 * "Small" give "Large" as headline and "Small" as body. A single style that does not match gives
 * undefined.
 */
export const bodyOf = <Style extends { role: string }>(styles: readonly Style[]): Style | undefined =>
  styles.find(({ role }) => /body|text|paragraph/i.test(role)) ?? styles[1];

export const kitFonts = (kit: BrandKit) => specOf(kit).fonts ?? [];

export interface KitFile {
  itemId: string;
  name: string;
  path: string;
  note?: string | undefined;
}

/**
 * Without a slash lastIndexOf gives -1, so the slice starts at 0 and keeps the whole path.
 */
const fileName = (path: string) => decodePath(path.slice(path.lastIndexOf('/') + 1));

/**
 * An asset without a path is left out. An empty label or note is passed over like a missing one,
 * until the file's own name is used.
 */
const assetsOf = (kit: BrandKit, tag: (tag: string | undefined) => boolean): KitFile[] =>
  (kit.doc?.assets ?? []).flatMap(({ label, note, path, purpose_tag: own }) =>
    path && tag(own) ? [{ itemId: `assets/${path}`, name: label || note || fileName(path), path, note }] : [],
  );

/** Their names may have folders in them. */
export const contextFiles = (kit: BrandKit): KitFile[] =>
  assetsOf(kit, (tag) => tag === CONTEXT_TAG).map((file) => ({ ...file, name: file.note || file.name }));
export const kitFiles = (kit: BrandKit): KitFile[] =>
  assetsOf(kit, (tag) => tag !== CONTEXT_TAG && tag !== 'SURFACE').map(({ note, ...file }) => ({
    ...file,
    ...(note !== file.name && { note }),
  }));

/** Screenshots and other pictures of the product. */
export const screenshots = (kit: BrandKit): KitFile[] => [
  ...(specOf(kit).product_surfaces ?? []).flatMap(({ label, name, path }) =>
    path ? [{ itemId: `surfaces/${name}`, name: label || readable(name), path }] : [],
  ),
  ...assetsOf(kit, (tag) => tag === 'SURFACE'),
];

export const kitSounds = (kit: BrandKit): KitFile[] =>
  (specOf(kit).audio ?? []).flatMap(({ asset_path: path, label, name }) =>
    path ? [{ itemId: `audio/${name}`, name: label || readable(name), path }] : [],
  );

export const kitRules = (kit: BrandKit): string[] => (kit.doc?.rules ?? []).map(({ statement }) => statement);

/** What the kit's owner has put in, as against what was found. */
export function ownerAddedItems(kit: BrandKit): Set<string> {
  const { audio = [], product_surfaces: surfaces = [] } = specOf(kit);
  // The `id` functions below must build the same ids as screenshots, kitSounds and assetsOf, or
  // the set would match none of their items.
  const added = <Item extends { owner_added?: boolean }>(items: readonly Item[], id: (item: Item) => string) =>
    items.filter(({ owner_added: own }) => own === true).map(id);
  return new Set([
    ...added(surfaces, ({ name }) => `surfaces/${name}`),
    ...added(audio, ({ name }) => `audio/${name}`),
    ...added(kit.doc?.assets ?? [], ({ path }) => `assets/${path}`),
  ]);
}

const over = ['done', 'failed', 'cancelled'];
/**
 * No status counts as not over, which is why isBeingRead has to check for undefined itself: a kit
 * without a scan is not being read.
 */
export const isOver = (status: string | undefined): boolean => over.includes(status ?? '');

export const isBeingRead = (kit: BrandKit): boolean => {
  const status = kit.summary?.scan?.status;
  return status !== undefined && !isOver(status);
};
/**
 * A cancelled scan counts as failed here; one that is done or still running does not.
 */
export const hasReadingFailed = (kit: BrandKit): boolean =>
  ['failed', 'cancelled'].includes(kit.summary?.scan?.status ?? '');

/** Nothing in it that a film could show. */
export const isEmptyKit = (kit: BrandKit): boolean =>
  [allColors, allMarks, allTextStyles, kitFonts, screenshots, kitSounds, kitFiles, contextFiles, kitRules].every(
    (read) => read(kit).length === 0,
  );
