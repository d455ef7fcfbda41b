import { isAbsolute, relative, sep } from 'node:path';

/** One fault that a check has found. Reports of several tools are read, so hardly anything is certain. */
export interface Finding {
  severity?: string;
  code?: string;
  message?: string;
  selector?: string;
  elementId?: string;
  file?: string;
  sourceFile?: string;
  snippet?: string;
  time?: number;
  turn?: 'before' | 'new';
}

/** Findings of their own, or sections that have some. */
export type CheckReport = Record<string, unknown>;

/**
 * What makes a fault the same one after an edit: never its line or the numbers in its words, which change with every line
 * that comes before it.
 */
export function errorKey(
  { code, elementId, file, message, selector, snippet, sourceFile }: Finding,
  roots: readonly string[] = [],
) {
  const place = selector ?? (elementId && `#${elementId}`) ?? snippet ?? '';
  const words = place ? '' : (message ?? '').replaceAll(/\d+(?:\.\d+)?/g, '0');
  return JSON.stringify([code ?? '', projectPath(sourceFile ?? file ?? '', roots), place, words]);
}

function projectPath(file: string, roots: readonly string[]): string {
  if (!isAbsolute(file)) return file;
  const inside = roots.map((root) => relative(root, file)).filter((path) => !path.startsWith('..'));
  return (inside.toSorted((a, b) => a.length - b.length)[0] ?? file).split(sep).join('/');
}

export const isError = ({ severity }: Finding) => severity === undefined || severity === 'error';
