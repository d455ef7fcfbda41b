import { type Fields, textOf } from '@vantora/agents/parsers/parser.ts';
import { claimWords, type Ledger, readClaimBody, type StyleClaim } from './claims.ts';

/** By claim: `{ id, verdict: "keep" | "rewrite" | "drop", reason, body?, tier? }`. */
export type Verdicts = ReadonlyMap<string, Fields>;

interface Outcome {
  id: string;
  action?: string;
  verdict?: Fields;
  second?: Fields;
}

/** A judge who has seen only some of the evidence may be too strict: what it drops is looked at once more. */
export const needsSecondLook = (verdict: Fields | undefined): boolean => verdict?.verdict === 'drop';

/** What drops a claim; nothing where it may stay. */
function dropped(first: Fields | undefined, second: Fields | undefined): string | undefined {
  return needsSecondLook(first) && (!second || second.verdict === 'drop') ? 'dropped' : undefined;
}

function changesOf(claim: StyleClaim, verdict: Fields): { label: string; patch: Partial<StyleClaim> }[] {
  const body = verdict.verdict === 'rewrite' ? readClaimBody(verdict.body) : undefined;
  const tier = claimWords.tier.find((word) => word === textOf(verdict.tier));
  // Nobody becomes the core without a reason.
  const isMoved = tier !== undefined && tier !== claim.tier && (tier !== 'core' || claim.core_reason !== '');
  return [
    ...(body ? [{ label: 'rewritten', patch: body }] : []),
    ...(isMoved ? [{ label: `now ${tier}`, patch: { tier } }] : []),
  ];
}

/** The claims that stand up to the evidence that they cite, and what became of each. */
export function settleJudgedClaims(ledger: Ledger, first: Verdicts, second: Verdicts) {
  const kept: StyleClaim[] = [];
  const outcome: Outcome[] = [];
  for (const claim of ledger.values()) {
    if (claim.status === 'superseded') continue;
    const { id } = claim;
    const [verdict, again] = [first.get(id), second.get(id)];
    const action = dropped(verdict, again);
    if (action || !verdict) {
      outcome.push({ id, ...(action && { action }), ...(verdict && { verdict }), ...(again && { second: again }) });
      continue;
    }
    const changes = changesOf(claim, verdict);
    kept.push(Object.assign({}, claim, ...changes.map(({ patch }) => patch)) as StyleClaim);
    outcome.push({ id, action: changes.map(({ label }) => label).join(', ') || 'kept', verdict });
  }
  return { kept, outcome };
}
