/** Every place of a page that names files: the one table that lists, renames and moves stand on. */
import { cssAddresses } from '@vantora/parsers/addresses/cssAddresses.ts';
import { sourceSetAddresses } from '@vantora/parsers/addresses/sourceSet.ts';
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { WORD_ATTRIBUTES } from '@vantora/studio-contracts/words/cutRecords.ts';
import { kindOfScript } from '../contract/kindOfScript.ts';
import { CAPTION_ATTRIBUTES, COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '../contract/names.ts';
import { importMapAddresses, jsonAddresses, scriptAddresses, type FoundAddress } from './codeAddresses.ts';
import { decodePath } from './projectPaths.ts';

export type ReferenceKind = 'scene' | 'video' | 'audio' | 'image' | 'script' | 'style' | 'font' | 'other';

export interface Format {
  read: (value: string) => readonly FoundAddress[];
  /** What an address here is, where its element does not say; else its ending tells. */
  kind?: ReferenceKind;
  /** A scene or a recording: the path of a file in the project, in which nothing is escaped. */
  isPath?: boolean;
  /** Says where something comes from: the page shows no such file, and needs none. */
  isMention?: boolean;
  /** Whoever reads the value works out for itself where it leads from, or asks for the project's path. */
  isResolvedLater?: boolean;
}

export interface Place extends Format {
  element: HtmlElement;
  /** Null for what stands between its tags. */
  attribute: HtmlElement['attrs'][number] | null;
  value: string;
}

const whole =
  (more: Partial<FoundAddress> = {}) =>
  (value: string) => {
    const address = value.trim();
    const start = value.length - value.trimStart().length;
    return address === ''
      ? []
      : [{ start, end: start + address.length, address, write: (now: string) => now, ...more }];
  };
const address: Format = { read: whole() };
const loose: Format = { read: whole({ isLoose: true }) };
const css: Format = { read: cssAddresses };
const json: Format = { read: jsonAddresses, isResolvedLater: true };
const sourceSet: Format = { read: sourceSetAddresses, kind: 'image' };
const scene: Format = { read: whole({ fromProject: true }), kind: 'scene', isPath: true, isResolvedLater: true };

/** The recording, as one word, before its seconds. */
const pin: Format = {
  isPath: true,
  isMention: true,
  isResolvedLater: true,
  read(value) {
    const [, blanks = '', word = ''] = /^(\s*)(\S*)/.exec(value)!;
    const write = (now: string) => encodeURIComponent(decodePath(now));
    const found = { start: blanks.length, end: blanks.length + word.length, address: decodePath(word), write };
    return [{ ...found, isLoose: true, fromProject: true }];
  },
};

/** The lookup table of a grade: `{"lut": "looks/a.cube"}` or `{"lut": {"src": "looks/a.cube"}}`. */
const grading: Format = {
  read(value) {
    const table = lutOf(value);
    const found = typeof table === 'string' ? jsonAddresses(value).filter((one) => one.address === table) : [];
    return found.map(({ isLoose: _, ...one }) => one);
  },
};

function lutOf(value: string): unknown {
  try {
    const { lut } = (JSON.parse(value) ?? {}) as { lut?: string | { src?: string } };
    return typeof lut === 'object' ? lut?.src : lut;
  } catch {
    return undefined; // the name of a look
  }
}

const ATTRIBUTES: Readonly<Record<string, Format>> = {
  src: address,
  href: address,
  data: address,
  poster: { ...address, kind: 'image' },
  background: { ...address, kind: 'image' },
  srcset: sourceSet,
  imagesrcset: sourceSet,
  style: css,
  [ATTRIBUTE.compositionSrc]: scene,
  [ATTRIBUTE.compositionFile]: { ...scene, read: whole({ fromProject: true, isLoose: true }), isMention: true },
  [ATTRIBUTE.lottieSource]: { ...address, kind: 'other' },
  [ATTRIBUTE.colorGrading]: grading,
  [ATTRIBUTE.variables]: json,
  [ATTRIBUTE.variableValues]: json,
  [WORD_ATTRIBUTES.pin]: pin,
  'data-derived-src': { ...loose, isMention: true },
  [CAPTION_ATTRIBUTES.recording]: { ...loose, isMention: true },
};

const TELLS_NO_FILE = new Set<string>(Object.values(ATTRIBUTE));

/** Elements whose `src`, `href` or `data` says more than its ending. */
const KINDS: Readonly<Record<string, ReferenceKind>> = {
  video: 'video',
  audio: 'audio',
  img: 'image',
  image: 'image',
  feimage: 'image',
  script: 'script',
  track: 'other',
};

export function placesOf(element: HtmlElement): Place[] {
  const places = element.attrs.flatMap((attribute): Place[] => {
    const format = formatOf(element, attribute);
    return format ? [{ ...format, element, attribute, value: attribute.value }] : [];
  });
  const text = formatOfText(element);
  return text ? [...places, { ...text, element, attribute: null, value: element.textContent }] : places;
}

function formatOf(element: HtmlElement, { name, value }: Place['attribute'] & object): Format | undefined {
  if (value === '') return undefined;
  const known = Object.hasOwn(ATTRIBUTES, name) ? ATTRIBUTES[name] : undefined;
  // A film's scripts keep the addresses that they will need in attributes of their own.
  if (!known) return name.startsWith('data-') && !TELLS_NO_FILE.has(name) ? loose : undefined;
  if (known !== address) return known;
  const tag = element.tagName.toLowerCase();
  if (tag === 'a' || tag === 'area' || tag === 'base') return loose; // leads to a page, and loads nothing
  if (tag === 'link') return linkFormat(element);
  if (name === 'data' && tag !== 'object') return undefined;
  const holder = tag === 'source' ? (element.parentElement?.tagName ?? '') : tag;
  const kind = holder === 'picture' ? 'image' : KINDS[holder];
  return kind ? { ...address, kind } : address;
}

function linkFormat(element: HtmlElement): Format {
  const relation = element.getAttribute('rel') ?? '';
  if (/\bstylesheet\b/i.test(relation)) return { ...address, kind: 'style' };
  return /\b(?:icon|preload|modulepreload|prefetch|manifest)\b/i.test(relation) ? address : loose;
}

function formatOfText(element: HtmlElement): Format | undefined {
  if (element.tagName === 'style') return css;
  if (element.tagName !== 'script' || element.hasAttribute('src')) return undefined;
  return {
    classic: { read: scriptAddresses },
    module: { read: scriptAddresses },
    importmap: { read: importMapAddresses },
    data: { read: jsonAddresses },
  }[kindOfScript(element)];
}

/** The format of a file that is no page. */
export function formatOfFile(path: string): Format | undefined {
  if (/\.css$/i.test(path)) return css;
  if (/\.m?js$/i.test(path)) return { read: linkedScriptAddresses };
  if (/\.json$/i.test(path)) return { read: jsonAddresses };
  return /\.vtt$/i.test(path) ? { read: lineAddresses } : undefined;
}

/** What a script loads, it loads from the page that it runs in, which is the film's as a rule; but not its modules. */
const linkedScriptAddresses = (script: string): FoundAddress[] =>
  scriptAddresses(script).map((found) => ({ ...found, ...(found.isLoose && { fromProject: true }) }));

/** Whether it is a text that may name files. */
export const holdsAddresses = (path: string) => /\.(?:html?|css|m?js|json|svg|vtt)$/i.test(path);

/** A track of pictures names one in each of its cues. */
const lineAddresses = (text: string): FoundAddress[] =>
  [...text.matchAll(/^[^\s<>][^\r\n<>]*/gm)].map(({ 0: address, index: start }) => {
    return { start, end: start + address.length, address, write: (now) => now, isLoose: true };
  });

/** By its ending alone: whether a missing file would have been played, nobody can tell. */
export function kindOfFile(path: string, isThere: boolean): ReferenceKind {
  const kind = kindOf(path);
  if (kind === 'font' || kind === 'image' || (isThere && kind !== 'other')) return kind;
  if (/\.css$/i.test(path)) return 'style';
  return /\.m?js$/i.test(path) ? 'script' : 'other';
}
