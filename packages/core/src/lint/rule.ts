/** How a rule is written, and how rules are run. */
import type { HtmlElement } from '@vantora/parsers/html/document.ts';
import type { LintFinding, LintSeverity, LintTimings } from './finding.ts';

/** What a rule says of one thing; code and severity are the rule's. */
export interface Found extends Omit<LintFinding, 'code' | 'severity'> {
  /** Gives id, place and snippet, where the rule gives none itself. */
  element?: HtmlElement;
}

export interface Rule<Subject> {
  code: string;
  severity: LintSeverity;
  check: (subject: Subject) => Iterable<Found> | Promise<Iterable<Found>>;
}

export type RuleGroups<Subject> = Record<string, readonly Rule<Subject>[]>;

export interface RuleRun {
  findings: LintFinding[];
  timings: Omit<LintTimings, 'totalMs'>;
}

/** `place` adds what is known of a finding's element. */
export async function runRules<Subject>(
  groups: RuleGroups<Subject>,
  subject: Subject,
  place: (found: Found) => Omit<LintFinding, 'code' | 'severity'>,
): Promise<RuleRun> {
  const run: RuleRun = { findings: [], timings: { groupMs: {}, slowestRule: '', slowestRuleMs: 0 } };
  const { timings } = run;
  for (const [group, rules] of Object.entries(groups)) {
    const groupBegan = performance.now();
    for (const { code, severity, check } of rules) {
      const began = performance.now();
      const found = await (async () => [...(await check(subject))])().catch((failure: unknown) => {
        // A script nested by the thousand: nothing is known of it by this rule.
        if (failure instanceof RangeError) return [];
        throw failure;
      });
      run.findings.push(...found.map((one) => ({ code, severity, ...place(one) })));
      const spent = performance.now() - began;
      if (spent > timings.slowestRuleMs) Object.assign(timings, { slowestRule: code, slowestRuleMs: spent });
    }
    timings.groupMs[group] = performance.now() - groupBegan;
  }
  return run;
}
