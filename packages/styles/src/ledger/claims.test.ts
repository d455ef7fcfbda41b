/*
 * Checks how claims are validated, changed and judged, without files or a model. One valid claim,
 * alone in a ledger, is the base: each case spreads it and spoils or changes what it is about. The
 * expected problems stand in the order in which the checks report them, since toEqual compares
 * arrays by position.
 */
import { expect, test } from 'vitest';
import { applyLedgerOp, applyLedgerOps, checkClaim, readClaimBody, type StyleClaim } from './claims.ts';
import { settleJudgedClaims } from './verdicts.ts';

const claim: StyleClaim = {
  ...{ id: 'ink', rule: 'Write in ink', params: '#16130f', why: '', beats: [], evidence: ['index.html:3'] },
  ...{ tier: 'detail', core_reason: '', area: 'colour', status: 'active' },
};
/**
 * Without the evidence key, an add reports both that the field is missing and that there is no
 * evidence.
 */
const { evidence: _, ...bare } = claim;
const ledger = new Map([['ink', claim]]);

test.each([
  { why: 'no beats', told: { ...claim, beats: undefined }, problems: [] },
  { why: 'a time in words', told: { ...claim, beats: [{ t: '0.5', do: 'rise' }] }, problems: [/^beats must be/] },
  { why: 'a core without a reason', told: { ...claim, tier: 'core' }, problems: [/^core_reason ""$/] },
  { why: 'a word of its own', told: { ...claim, area: 'mood' }, problems: [/^area "mood"$/] },
  {
    why: 'nothing at all',
    told: {},
    problems: [...Array<RegExp>(8).fill(/^missing/), /^tier/, /^area/, /^status/, /^no ev/],
  },
])('a claim with $why', ({ problems, told }) => {
  // For an empty object the eight needed names come first, then the three wrong words, then the
  // evidence. No core_reason is reported, as that is checked for the core tier only.
  expect(checkClaim(told)).toEqual(problems.map((words) => expect.stringMatching(words) as string));
});

test.each([
  {
    why: 'added twice, for no reason',
    op: { op: 'add', claim: bare },
    found: ['missing evidence', 'no evidence', 'id exists'],
  },
  { why: 'one that nobody knows', op: { op: 'remove', id: 'x' }, found: ['unknown id'] },
  { why: 'a word that is no operation', op: { op: 'merge' }, found: ['unknown op'] },
])('a change is refused: $why', ({ found, op }) => {
  // A refused change answers with nothing but its problems. The added claim is told no status, and
  // none is complained of, because add fills in "active".
  expect(applyLedgerOp(ledger, op)).toEqual({ problems: found });
});

test('an update changes what a claim has, and never its id; what is refused leaves the others', () => {
  // The update loses `id` and the unknown `mood`, and its rule is trimmed. The claim "late" names
  // its status as undefined, which overrides the default "active", so it is refused while "new"
  // after it still gets in.
  const { ledger: after, rejected } = applyLedgerOps(ledger, [
    { op: 'update', id: 'ink', fields: { id: 'other', mood: 'dark', rule: ' Write in blue ' } },
    { op: 'add', claim: { ...claim, id: 'late', status: undefined } },
    { op: 'add', claim: { ...claim, id: 'new' } },
  ]);
  expect([...after.values()]).toEqual([
    { ...claim, rule: 'Write in blue' },
    { ...claim, id: 'new' },
  ]);
  expect(rejected).toMatchObject([{ op: { op: 'add' }, problems: ['status undefined'] }]);
});

test('only the claims that a judge has held against their evidence are left', () => {
  const named = (id: string, more: Partial<StyleClaim> = {}): [string, StyleClaim] => [id, { ...claim, id, ...more }];
  const body = { rule: 'Write large', params: '', why: '', beats: [{ t: 1, do: 'stay' }] };
  const first = {
    kept: { verdict: 'keep' },
    better: { verdict: 'rewrite', body, tier: 'principle' },
    blank: { verdict: 'rewrite', body: { ...body, rule: ' ' } },
    wrong: { verdict: 'drop' },
    saved: { verdict: 'drop' },
    old: { verdict: 'keep' },
  };
  // "old" is superseded, so it turns up neither among the kept nor in the outcome, although its
  // verdict is to keep it. "unjudged" has no verdict at all.
  const claims = new Map(
    [...Object.keys(first), 'unjudged'].map((id) => named(id, id === 'old' ? { status: 'superseded' } : {})),
  );
  const second = new Map([
    ['saved', { verdict: 'keep' }],
    ['wrong', { verdict: 'drop' }],
  ]);
  const { kept, outcome } = settleJudgedClaims(claims, new Map(Object.entries(first)), second);
  // Kept claims follow the order of the ledger. "blank" keeps its old rule because a rewrite with
  // an empty rule is not read, and "saved" stays because the second look overrules the first drop.
  expect(kept).toMatchObject([
    { id: 'kept' },
    { ...body, id: 'better', tier: 'principle' },
    { rule: claim.rule },
    { id: 'saved' },
  ]);
  expect(outcome.map(({ action, id }) => [id, action])).toEqual([
    ...[
      ['kept', 'kept'],
      ['better', 'rewritten, now principle'],
      ['blank', 'kept'],
    ],
    ...[
      ['wrong', 'dropped'],
      ['saved', 'kept'],
      ['unjudged', undefined],
    ],
  ]);
  // A beat's `t` must lie from 0 to 1, and one bad beat makes the whole body undefined.
  expect(readClaimBody({ ...body, beats: [{ t: 1.5, do: 'late' }] })).toBeUndefined();
});
