/** Checks one page: a film, or a scene that another page mounts. */
import { readPage, type LintContext } from './context.ts';
import { resultOf, type LintOptions, type LintResult } from './finding.ts';
import { runRules, type RuleGroups, type RuleRun } from './rule.ts';
import { animationRules } from './rules/animationRules.ts';
import { audioGroupRules } from './rules/audioGroupRules.ts';
import { conflictRules } from './rules/conflictRules.ts';
import { gradingRules } from './rules/gradingRules.ts';
import { layoutRules } from './rules/layoutRules.ts';
import { mediaRules } from './rules/mediaRules.ts';
import { scriptRules } from './rules/scriptRules.ts';
import { soundRules } from './rules/soundRules.ts';
import { structureRules } from './rules/structureRules.ts';
import { styleRules } from './rules/styleRules.ts';
import { timingRules } from './rules/timingRules.ts';

/**
 * The rules that need nothing but one page. What needs the other files of the folder is in
 * PROJECT_RULES, which lintProject runs after these.
 */
const PAGE_RULES: RuleGroups<LintContext> = {
  structure: structureRules,
  scripts: scriptRules,
  timing: timingRules,
  media: mediaRules,
  sound: soundRules,
  audioGroups: audioGroupRules,
  grading: gradingRules,
  styles: styleRules,
  layout: layoutRules,
  animation: animationRules,
  conflicts: conflictRules,
};

/**
 * Reads the text, runs the page rules and wraps up the result. The clock starts before readPage,
 * so totalMs holds the parsing too, which the times of the rules do not show.
 */
export async function lintComposition(html: string, options: LintOptions = {}): Promise<LintResult> {
  const began = performance.now();
  const { findings, timings } = await lintPage(readPage(html, options));
  return resultOf(findings, { totalMs: performance.now() - began, ...timings });
}

/**
 * Takes a page that is already read, so lintProject need not parse it again and can gather the raw
 * runs of many pages before it calls resultOf once.
 */
export function lintPage(context: LintContext): Promise<RuleRun> {
  return runRules(PAGE_RULES, context, context.place);
}
