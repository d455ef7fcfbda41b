/*
 * Cleans and limits the rules somebody gives, then works out the operations that turn a kit's
 * present rules into them. Refusals carry a short reason for the reports beside the sentence for
 * the person.
 */
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { markFailure } from '@vantora/system/reports/markFailure.ts';
import { BrandApiError } from '../client/brandApiError.ts';

const most = { rules: 60, letters: 500 };

export type RuleOp =
  | { op: 'set_rule_statement'; rule_id: string; statement: string }
  | { op: 'retire_rule'; rule_id: string }
  | { op: 'append_rule'; statement: string };

const refuse = (reason: string, sentence: string) => markFailure(new Refusal(sentence), { reason });

export function checkRules(given: unknown): string[] {
  const all: unknown[] = Array.isArray(given) ? given : [given];
  const rules = all
    .map((rule) => {
      if (typeof rule !== 'string') throw refuse('rule-not-text', 'Each rule must be text.');
      // Line breaks become single spaces, so a rule is one line; rules left blank are dropped
      // below and do not count towards the limit.
      return rule.replaceAll(/\s+/g, ' ').trim();
    })
    .filter(Boolean);
  const sentence = `Use at most ${most.rules} rules, each at most ${most.letters} characters.`;
  if (rules.length > most.rules) throw refuse('too-many-rules', sentence);
  if (rules.some((rule) => rule.length > most.letters)) throw refuse('rule-too-long', sentence);
  return rules;
}

/** From the kit's rules to these with the fewest changes: a rule that stays keeps its id, and so what is known of it. */
export function rulesOps({ doc }: Pick<BrandKit, 'doc'>, wanted: readonly string[]): RuleOp[] {
  const current = doc?.rules ?? [];
  // Wanted rules not yet matched. Each match takes out one copy, so wanting the same text twice
  // when the kit has it once appends the second.
  const left = [...wanted];
  const take = (statement: string) => left.splice(left.indexOf(statement), 1);
  const ops = current.flatMap(({ id, statement }, at): RuleOp[] => {
    if (!id) throw new BrandApiError(200, null, 'The kit returned a rule without an ID.');
    if (left.includes(statement)) {
      take(statement);
      return [];
    }
    const instead = wanted[at];
    // Only a text the kit has nowhere may overwrite a rule. From A, B to B alone, A is retired and
    // B keeps its id; from A, B to A, X, B is rewritten as X.
    const isNew = instead !== undefined && !current.some((rule) => rule.statement === instead);
    if (!isNew || !left.includes(instead)) return [{ op: 'retire_rule', rule_id: id }];
    take(instead);
    return [{ op: 'set_rule_statement', rule_id: id, statement: instead }];
  });
  return [...ops, ...left.map((statement): RuleOp => ({ op: 'append_rule', statement }))];
}
