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

/** The faults from before the turn, or why nobody knows them. */
export type Baseline = { errors: ReadonlySet<string> } | { unknown: string };

export type TurnMark = { baseline: 'ready'; added: number; before: number } | { baseline: 'unknown'; why: string };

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

const isError = ({ severity }: Finding) => severity === undefined || severity === 'error';

export function errorKeys(findings: readonly Finding[], roots?: readonly string[]): ReadonlySet<string> {
  return new Set(findings.filter(isError).map((finding) => errorKey(finding, roots)));
}

/** Says of every error whether it stood there before the turn, so that an agent mends what it broke. */
export function markTurn(baseline: Baseline, report: CheckReport, roots: readonly string[]): CheckReport {
  if ('unknown' in baseline)
    return { ...report, turn: { baseline: 'unknown', why: baseline.unknown } satisfies TurnMark };
  const seen = { before: new Set<string>(), new: new Set<string>() };
  const mark = (finding: Finding): Finding => {
    if (!isError(finding)) return finding;
    const key = errorKey(finding, roots);
    const turn = baseline.errors.has(key) ? 'before' : 'new';
    seen[turn].add(key);
    return { ...finding, turn };
  };
  const marked = Object.fromEntries(
    Object.entries(report).map(([name, value]) => {
      if (name === 'findings' && Array.isArray(value)) return [name, (value as Finding[]).map(mark)];
      const findings = (value as { findings?: unknown } | null | undefined)?.findings;
      if (!Array.isArray(findings)) return [name, value];
      return [name, { ...(value as object), findings: (findings as Finding[]).map(mark) }];
    }),
  );
  const turn: TurnMark = { baseline: 'ready', added: seen.new.size, before: seen.before.size };
  return { ...marked, turn };
}

/** The same in words, for a report that is read as text. */
export function turnLine(turn: TurnMark): string {
  if (turn.baseline === 'unknown') return `Whether these were there before your turn is not known (${turn.why}).`;
  const { added, before } = turn;
  if (!added) return before ? `None of these errors is new: ${before} stood there before your turn.` : 'No errors.';
  const old = before ? `; ${before} stood there before` : '';
  return `${added} ${added === 1 ? 'error is' : 'errors are'} new in your turn${old}. Mend the new ones.`;
}
