/*
 * Writes a check's report as text for agents. The findings come from `readCheckReport`, which
 * throws where the report has no list of them, and are then sorted by `rank` and cut to the first
 * 30. How many were cut, and why the film could not be played, is told at the end.
 */
import type { LintFinding } from '@vantora/core/lint/finding.ts';
import { readCheckReport } from './checkReading.ts';
import type { CheckReport, Finding } from './findings.ts';
import { turnLine, type TurnMark } from './markTurn.ts';

const most = 30;

/**
 * The half keeps old findings behind new ones of the same severity but ahead of the next: a new
 * warning is 1, an old one 1.5, an info 2.
 */
const rank = ({ severity, turn }: Finding) =>
  ['error', 'warning', 'info'].indexOf(severity ?? 'error') + Number(turn === 'before') / 2;

/** A marked report as agents read it: what is new and worst comes first. */
export function reportText(report: CheckReport, { warnings = true } = {}): string {
  const { findings: all, why } = readCheckReport(report);
  const unplayed = why === undefined ? [] : [`The film could not be played for the check: ${why}`];
  // The sort is stable, so findings of equal rank keep the report's order.
  const findings = all.filter(({ severity }) => severity === 'error' || warnings).toSorted((a, b) => rank(a) - rank(b));
  if (!findings.length)
    return ['No mistakes found. Look at the moments that you changed, too.', ...unplayed].join('\n');
  const more = findings.length > most ? [`… and ${findings.length - most} more.`] : [];
  const turn = report.turn ? [turnLine(report.turn as TurnMark)] : []; // of another film than the run's own
  return [...turn, ...findings.slice(0, most).map(findingText), ...more, ...unplayed].join('\n');
}

function findingText({
  severity,
  turn,
  file,
  line,
  message,
  fixHint,
}: Finding & Partial<Pick<LintFinding, 'line' | 'fixHint'>>): string {
  const place = [file, line].filter((part) => part !== undefined).join(':');
  const when = turn === 'new' ? ', new' : turn === 'before' ? ', there before' : '';
  // Dropping empty parts avoids a blank indented line where there is no hint.
  return [`${severity}${when} ${place}`, message, fixHint].filter(Boolean).join('\n  ');
}
