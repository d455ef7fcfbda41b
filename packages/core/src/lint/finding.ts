/** What the linter answers, and what it is asked with. Plain records: they travel between threads and as JSON. */

export type LintSeverity = 'error' | 'warning' | 'info';

export interface LintFinding {
  code: string;
  severity: LintSeverity;
  /** What is wrong, and what it costs in preview or film. */
  message: string;
  fixHint: string;
  elementId?: string;
  selector?: string;
  /** A piece of the source, blanks drawn together. */
  snippet?: string;
  file?: string;
  /** Line and column count from 1. */
  line?: number;
  column?: number;
  /** The page to open instead, as a project path. */
  suggestedComposition?: string;
}

export interface LintTimings {
  totalMs: number;
  groupMs: Record<string, number>;
  /** "" when none ran. */
  slowestRule: string;
  slowestRuleMs: number;
}

export interface LintResult {
  /** No finding is an error. */
  ok: boolean;
  errorCount: number;
  warningCount: number;
  infoCount: number;
  findings: LintFinding[];
  timings: LintTimings;
}

export interface LinkedStyles {
  href: string;
  content: string;
  file?: string;
}

export interface LinkedScript {
  /** The element's attributes as text. */
  attrs: string;
  content: string;
  file?: string;
}

export interface LintOptions {
  filePath?: string;
  /** A page that another one mounts. */
  isSubComposition?: boolean;
  externalStyles?: readonly LinkedStyles[];
  externalScripts?: readonly LinkedScript[];
}

export function resultOf(findings: LintFinding[], timings: LintTimings): LintResult {
  const count = (severity: LintSeverity) => findings.filter((finding) => finding.severity === severity).length;
  const errorCount = count('error');
  return {
    ok: errorCount === 0,
    errorCount,
    warningCount: count('warning'),
    infoCount: count('info'),
    findings,
    timings,
  };
}
