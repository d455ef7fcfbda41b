import type { JobCheck } from '@vantora/studio-contracts/runs/agentJob.ts';

import { fieldsOf, listOf, textOf } from '@vantora/agents/parsers/parser.ts';
import { type CheckReport, errorKey, type Finding, isError } from './findings.ts';

/** What a check has found, and whether it came as far as playing the film. */
export interface CheckReading {
  findings: (Finding & { section: string })[];
  browser: 'ran' | 'skipped' | 'failed';
  why?: string;
  /** The browser ran out of time. */
  deadline?: true;
}

/** The errors from before the turn, or why nobody knows them. `played`: also those that only show when it plays. */
export type Baseline = { errors: ReadonlySet<string>; played: boolean } | { unknown: string };

type Problem = NonNullable<JobCheck['problems']>[number];

const isBrowserFailure = ({ code = '' }: Finding) => /^check_(?:deadline|browser)/.test(code);

/** A report's findings stand in sections; the linter's alone may stand in the report itself. */
export function readCheckReport(report: CheckReport): CheckReading {
  const { lint = report, ...others } = report;
  if (!Array.isArray(fieldsOf(lint)?.findings))
    throw new Error(textOf(fieldsOf(report.error)?.message) || textOf(report.error) || 'check printed no report');
  const all = Object.entries({ lint, ...others }).flatMap(([section, value]) =>
    listOf(fieldsOf(value)?.findings).map((finding: Finding) => ({ ...finding, section })),
  );
  const broken = all.find(({ code }) => code === 'check_lint_failure');
  if (broken) throw new Error(broken.message);
  const [failures, findings] = [all.filter(isBrowserFailure), all.filter((finding) => !isBrowserFailure(finding))];
  if (failures.length) {
    const deadline = failures.some(({ code }) => code === 'check_deadline');
    return {
      findings,
      browser: 'failed',
      why: failures.map(({ message }) => message).join(' '),
      ...(deadline && { deadline }),
    };
  }
  const isSkipped = lint === report || findings.some((finding) => finding.section === 'lint' && isError(finding));
  return { findings, browser: isSkipped ? 'skipped' : 'ran' };
}

/** No error, yet the film's viewers miss it. */
export const isUnread = ({ code = '' }: Finding) => code.startsWith('words_');

export function baselineOf(
  { browser, findings }: CheckReading,
  roots?: readonly string[],
  counts: (finding: Finding) => boolean = isError,
): Baseline {
  return {
    errors: new Set(findings.filter(counts).map((finding) => errorKey(finding, roots))),
    played: browser === 'ran',
  };
}

/** It has errors that no reading of the code can tell anything about. */
export const hasPlayErrors = ({ findings }: CheckReading) =>
  findings.some((one) => one.section !== 'lint' && isError(one));

export function isComparable(before: Baseline, after: CheckReading): before is Exclude<Baseline, { unknown: string }> {
  return 'errors' in before && after.browser !== 'failed' && (before.played || !hasPlayErrors(after));
}

/**
 * Each error that is there now and was not before, once; nothing where the two cannot be compared, nor where an old error
 * has kept the film from being played: what else is wrong with it nobody knows.
 */
export function newProblems(
  before: Baseline,
  after: CheckReading,
  roots?: readonly string[],
  counts: (finding: Finding) => boolean = isError,
): Problem[] | undefined {
  if (!isComparable(before, after)) return undefined;
  const added = new Map(after.findings.filter(counts).map((finding) => [errorKey(finding, roots), finding]));
  const problems = [...added].filter(([key]) => !before.errors.has(key)).map(([, finding]) => problemOf(finding));
  return problems.length || after.browser === 'ran' ? problems : undefined;
}

function problemOf({ message = '', selector, elementId, sourceFile, file, time }: Finding): Problem {
  const where = selector ?? (elementId && `#${elementId}`) ?? sourceFile ?? file;
  return { message, ...(where && { where }), ...(typeof time === 'number' && { at: time }) };
}
