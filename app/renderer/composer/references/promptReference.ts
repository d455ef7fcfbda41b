import { neighbour } from '../neighbours.ts';
import { isBrand } from './brandSite.ts';
import type { PromptReference, ReferenceOf } from '@vantora/studio-contracts/chat/promptReferences.ts';
import { referenceWords } from './referenceWords.ts';

/** Private characters: no keyboard types them, and what is pasted is freed of them. */
const open = '\u{E000}';
const close = '\u{E001}';
const marks = /[\u{E000}\u{E001}]/gu;

/** Finds every token; splits a text into words and whole tokens. */
export const tokenPattern = /(\u{E000}[^\u{E000}\u{E001}]*\u{E001})/u;
export const everyToken = new RegExp(tokenPattern, 'gu');

export function writePillToken(reference: PromptReference): string {
  return open + JSON.stringify(reference).replace(marks, '') + close;
}

type Fields = Record<string, unknown>;

const has = (read: unknown, ...names: string[]) =>
  names.every((name) => typeof (read as Fields | null | undefined)?.[name] === 'string');
const isTime = (value: unknown) => value === undefined || Number.isFinite(value);
const isList = (value: unknown, isItem: (item: unknown) => boolean) => Array.isArray(value) && value.every(isItem);

const checks: Record<PromptReference['t'], (read: Fields) => boolean> = {
  // Under another kind, its path would be read as a folder beside the project.
  file: (read) => has(read, 'path', 'name') && /^(?:video|audio|image|font|other)$/.test(String(read.kind)),
  library: (read) => has(read, 'sha', 'name', 'kind'),
  project: (read) => has(read, 'path', 'name'),
  repo: (read) => has(read, 'path', 'name'),
  folder: (read) => has(read, 'path', 'name') && isTime(read.entries),
  catalog: (read) => has(read, 'name', 'title', 'type'),
  brand: (read) => has(read, 'name') && (read.brand === undefined || isBrand(read.brand)),
  film: (read) => has(read, 'id') && isTime(read.from) && isTime(read.to),
  quote: (read) => has(read, 'file', 'text'),
  voice: (read) => has(read, 'id', 'name'),
  avatar: (read) => has(read, 'id', 'name') && (read.look === undefined || has(read.look, 'id')),
  video: (read) => has(read, 'slug', 'name'),
  moment: (read) => has(read, 'id', 'name'),
  sequence: ({ blocks }) => isList(blocks, (block) => has((block as Fields | null)?.moment, 'id', 'name')),
  style: (read) => has(read, 'id', 'name'),
  template: (read) => has(read, 'name', 'title'),
  inspiration: (read) => has(read, 'id', 'name'),
  'viral-template': ({ id }) => referenceExample(id) !== undefined,
  ability: (read) => has(read, 'id', 'name') && isTime(read.seconds),
  skill: (read) => has(read, 'id', 'name'),
  slot: (read) => has(read, 'key', 'label', 'kind') && isList(read.paths ?? [], (path) => typeof path === 'string'),
};

export const referenceExample = (id: unknown) =>
  neighbour('referenceExamples')
    ?.list()
    .find((example) => example.id === id);

/** Every letter that is typed has all tokens of the prompt read again. */
const known = new Map<string, PromptReference>();
const MOST_KNOWN = 500;

/** Nothing for a token that this version does not know; it then stays as it was written. */
export function readPillToken(token: string): PromptReference | undefined {
  if (!token.startsWith(open)) return undefined;
  if (known.has(token)) return known.get(token);
  try {
    const read = JSON.parse(token.slice(open.length, -close.length)) as PromptReference & Fields;
    if (!Object.hasOwn(checks, read.t) || !checks[read.t](read)) return undefined;
    if (known.size >= MOST_KNOWN) known.clear();
    known.set(token, read);
    return read;
  } catch {
    return undefined;
  }
}

/** Two tokens with the same key are the same thing, and carry the same number. */
export function pillKeyOf(reference: PromptReference): string {
  switch (reference.t) {
    case 'file':
      return reference.copy ?? reference.path;
    case 'library':
      return `library:${reference.sha}`;
    case 'project':
    case 'repo':
    case 'folder':
      return `${reference.t}:${reference.path}`;
    case 'catalog':
    case 'template':
      return `${reference.t}:${reference.name}`;
    case 'brand':
      return ['brand', reference.brand?.id ?? reference.name, reference.brand?.section, reference.brand?.key]
        .filter((part) => part !== undefined)
        .join(':');
    case 'film':
      return `film:${reference.id}@${reference.from ?? ''}-${reference.to ?? ''}`;
    case 'quote':
      return `quote:${reference.file}:${reference.text}`;
    case 'avatar':
      return `avatar:${reference.id}${reference.look ? `:${reference.look.id}` : ''}`;
    case 'video':
      return `video:${reference.slug}`;
    case 'slot':
      return `slot:${reference.key}`;
    case 'sequence':
      return 'sequence';
    case 'voice':
    case 'moment':
    case 'inspiration':
    case 'style':
    case 'viral-template':
    case 'ability':
    case 'skill':
      return `${reference.t}:${reference.id}`;
  }
}

/** In the order of the text, each thing once. */
export function referencesIn(text: string): PromptReference[] {
  const found = (text.match(everyToken) ?? []).map(readPillToken).filter((reference) => reference !== undefined);
  return [...new Map(found.map((reference) => [pillKeyOf(reference), reference])).values()];
}

export function referencesOf<Kind extends PromptReference['t']>(text: string, kind: Kind): ReferenceOf<Kind>[] {
  return referencesIn(text).filter((reference): reference is ReferenceOf<Kind> => reference.t === kind);
}

/** The text with every token in words. */
export function plainWords(text: string): string {
  return replaceTokens(text, referenceWords).replace(marks, '');
}

/** What the person has typed between the pills, on one line. */
export const typedWords = (text: string): string => text.replace(everyToken, ' ').replaceAll(/\s+/g, ' ').trim();

/** `to` answers the new text of a reference, or nothing to leave it. */
export function replaceTokens(text: string, to: (reference: PromptReference) => string | undefined): string {
  return text.replace(everyToken, (token) => {
    const reference = readPillToken(token);
    return (reference && to(reference)) ?? token;
  });
}

/** Takes every pill of one thing out, with the blank that set it apart. */
export function withoutPill(text: string, key: string): string {
  return text.replace(new RegExp(`${tokenPattern.source} ?`, 'gu'), (whole, token: string) => {
    const reference = readPillToken(token);
    return reference && pillKeyOf(reference) === key ? '' : whole;
  });
}

/** Behind the words, apart from them. */
export const withTokens = (text: string, tokens: readonly string[]): string =>
  tokens.length === 0 ? text : `${text}${/\S$/.test(text) ? ' ' : ''}${tokens.join(' ')} `;

/** What comes from outside must not name files of this computer behind a friendly word. */
export function withoutMarks(text: string): string {
  return text.replace(marks, '');
}

/** A look of captions, which is none of the pieces that lie on a timeline. */
export const isCaptionLook = ({ type }: ReferenceOf<'catalog'>): boolean => /^caption/i.test(type);
