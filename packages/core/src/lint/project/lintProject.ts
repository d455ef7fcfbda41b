/*
 * Reads the project once, lints each page in it and then runs the rules that need the folder. Both
 * kinds of run go through add, which joins findings and sums times per group. A single resultOf at
 * the end makes the result, so it sees all findings together.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
/** Checks a whole project: its film, the scenes in it, and what only the folder can tell. */
import { resultOf, type LintFinding, type LintResult, type LintTimings } from '../finding.ts';
import { lintPage } from '../lintComposition.ts';
import { runRules, type RuleGroups } from '../rule.ts';
import { mediaFileRules } from './mediaFileRules.ts';
import { projectFileRules } from './projectFileRules.ts';
import { readProject, type ProjectToLint, type ReadProject } from './readProject.ts';

const PROJECT_RULES: RuleGroups<ReadProject> = { projectFiles: projectFileRules, mediaFiles: mediaFileRules };

export async function lintProject(project: ProjectToLint, path = FILM_PAGE): Promise<LintResult> {
  const began = performance.now();
  const read = await readProject(project, path);
  const findings: LintFinding[] = [];
  const timings: LintTimings = { totalMs: 0, groupMs: {}, slowestRule: '', slowestRuleMs: 0 };
  const add = (run: { findings: LintFinding[]; timings: Omit<LintTimings, 'totalMs'> }) => {
    // One by one, as spreading a very long list into push can exceed the engine's limit on
    // arguments.
    for (const finding of run.findings) findings.push(finding);
    for (const [group, ms] of Object.entries(run.timings.groupMs)) {
      timings.groupMs[group] = (timings.groupMs[group] ?? 0) + ms;
    }
    const { slowestRule, slowestRuleMs } = run.timings;
    // On a tie the earlier rule stays.
    if (slowestRuleMs > timings.slowestRuleMs) Object.assign(timings, { slowestRule, slowestRuleMs });
  };
  for (const { context } of read.compositions) add(await lintPage(context));
  // These findings have no single page to be placed in, so the element is just dropped.
  add(await runRules(PROJECT_RULES, read, ({ element: _, ...found }) => found));
  // Stands after the spread to replace the 0 from above.
  return resultOf(findings, { ...timings, totalMs: performance.now() - began });
}
