/*
 * Marks the errors of a check report as old or new by looking up their keys in a baseline, and
 * sums this up in a `turn` field that `turnLine` puts into words. Without a usable baseline the
 * findings stay unmarked and the summary carries the reason.
 */
import { type Baseline, isComparable, readCheckReport } from './checkReading.ts';
import { type CheckReport, errorKey, type Finding, isError } from './findings.ts';

export type TurnMark = { baseline: 'ready'; added: number; before: number } | { baseline: 'unknown'; why: string };

/** Says of every error whether it stood there before the turn, so that an agent mends what it broke. */
export function markTurn(baseline: Baseline, report: CheckReport, roots: readonly string[]): CheckReport {
  const unknown = (why: string) => ({ ...report, turn: { baseline: 'unknown', why } satisfies TurnMark });
  if ('unknown' in baseline) return unknown(baseline.unknown);
  if (!isComparable(baseline, readCheckReport(report))) return unknown('not comparable');
  // Sets of keys, not counters: an error that stands in two sections of the report is marked in
  // both but counted once.
  const seen = { before: new Set<string>(), new: new Set<string>() };
  const mark = (finding: Finding): Finding => {
    // Warnings and the like pass without a `turn` and are not counted. A finding without a
    // severity is an error.
    if (!isError(finding)) return finding;
    const key = errorKey(finding, roots);
    const turn = baseline.errors.has(key) ? 'before' : 'new';
    seen[turn].add(key);
    return { ...finding, turn };
  };
  const marked = Object.fromEntries(
    Object.entries(report).map(([name, value]) => {
      if (name === 'findings' && Array.isArray(value)) return [name, (value as Finding[]).map(mark)];
      // Sections are searched one level deep. A value that is null, a plain number or an object
      // without a findings array goes through as it is.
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
  // "No errors." needs both counts at 0; with 0 new and 3 old the line says that none is new.
  if (!added) return before ? `None of these errors is new: ${before} stood there before your turn.` : 'No errors.';
  const old = before ? `; ${before} stood there before` : '';
  // With 2 new and 1 old: "2 errors are new in your turn; 1 stood there before. Mend the new
  // ones."
  return `${added} ${added === 1 ? 'error is' : 'errors are'} new in your turn${old}. Mend the new ones.`;
}
