import type { MediaKind } from '@vantora/studio-contracts/media/mediaRecord.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';

/**
 * Something of the app that a prompt names. It stands among the words as one token, which the editor draws as a pill.
 */
export type PromptReference =
  /** `copy`: the file is still being copied into the project; known to this page alone. */
  | { t: 'file'; path: ProjectPath; name: string; kind: MediaKind; copy?: string }
  | { t: 'project'; path: Folder; name: string }
  | { t: 'film'; id: string; name?: string; from?: Seconds; to?: Seconds }
  | { t: 'quote'; file: ProjectPath; text: string };

/** Private characters: no keyboard types them, and what is pasted is freed of them. */
const open = '\u{E000}';
const close = '\u{E001}';
const marks = /[\u{E000}\u{E001}]/gu;

/** Finds every token; splits a text into words and whole tokens. */
export const tokenPattern = /(\u{E000}[^\u{E000}\u{E001}]*\u{E001})/u;
const everyToken = new RegExp(tokenPattern, 'gu');

export function writeToken(reference: PromptReference): string {
  return open + JSON.stringify(reference).replace(marks, '') + close;
}

/** Nothing for a token that this version does not know; it then stays as it was written. */
export function readToken(token: string): PromptReference | undefined {
  if (!token.startsWith(open)) return undefined;
  try {
    const read = JSON.parse(token.slice(open.length, -close.length)) as Record<string, unknown>;
    return isReference(read) ? read : undefined;
  } catch {
    return undefined;
  }
}

function isReference(read: Record<string, unknown>): read is PromptReference & Record<string, unknown> {
  const isText = (...names: string[]) => names.every((name) => typeof read[name] === 'string');
  const isTime = (name: string) => read[name] === undefined || Number.isFinite(read[name]);
  switch (read.t) {
    case 'file':
      return isText('path', 'name', 'kind');
    case 'project':
      return isText('path', 'name');
    case 'film':
      return isText('id') && isTime('from') && isTime('to');
    case 'quote':
      return isText('file', 'text');
    default:
      return false;
  }
}

/** Two tokens with the same key are the same thing, and carry the same number. */
export function pillKeyOf(reference: PromptReference): string {
  switch (reference.t) {
    case 'file':
      return reference.copy ?? reference.path;
    case 'project':
      return `project:${reference.path}`;
    case 'film':
      return `film:${reference.id}@${reference.from ?? ''}-${reference.to ?? ''}`;
    case 'quote':
      return `quote:${reference.file}:${reference.text}`;
  }
}

/** The words that stand for it where nothing can be drawn. */
function referenceWords(reference: PromptReference): string {
  switch (reference.t) {
    case 'film': {
      const { from, id, name = id, to } = reference;
      const range = [from !== undefined && `from ${from}s`, to !== undefined && `to ${to}s`].filter(Boolean).join(' ');
      return range ? `“${name}” ${range}` : `“${name}”`;
    }
    case 'quote':
      return `“${reference.text}” (${reference.file})`;
    case 'file':
    case 'project':
      return `@${reference.name}`;
  }
}

/** In the order of the text, each thing once. */
export function referencesIn(text: string): PromptReference[] {
  const found = (text.match(everyToken) ?? []).map(readToken).filter((reference) => reference !== undefined);
  return [...new Map(found.map((reference) => [pillKeyOf(reference), reference])).values()];
}

/** The text with every token in words. */
export function plainWords(text: string): string {
  return replaceTokens(text, (reference) => referenceWords(reference)).replace(marks, '');
}

/** `to` answers the new text of a reference, or nothing to leave it. */
export function replaceTokens(text: string, to: (reference: PromptReference) => string | undefined): string {
  return text.replace(everyToken, (token) => {
    const reference = readToken(token);
    return (reference && to(reference)) ?? token;
  });
}

/** What comes from outside must not name files of this computer behind a friendly word. */
export function withoutMarks(text: string): string {
  return text.replace(marks, '');
}
