/*
 * Puts the claims before the model in batches, each with the evidence it cites, then asks once
 * more about those that needsSecondLook picks out by their first verdict. settleJudgedClaims gets
 * both rounds, and its outcome and the kept claims are written to the folder before the kept ones
 * are answered.
 */
import { type Fields, textOf } from '@vantora/agents/parsers/parser.ts';
import type { Ledger, StyleClaim } from '../ledger/claims.ts';
import { needsSecondLook, settleJudgedClaims } from '../ledger/verdicts.ts';
import { type EvidenceSources, resolveEvidence } from './evidence.ts';
import type { Pace } from './pace.ts';
import { JUDGE_PROMPT, judgeSystem } from './prompts.data.ts';
import { fillPrompt, type PassParts, recordsIn, runStylePass, writeText } from './stylePass.ts';

const batchSize = 15;

/**
 * 32 claims give batches of 15, 15 and 2; an empty list gives no batch.
 */
const batchesOf = (claims: readonly StyleClaim[]): StyleClaim[][] =>
  Array.from({ length: Math.ceil(claims.length / batchSize) }, (_, index) =>
    claims.slice(index * batchSize, (index + 1) * batchSize),
  );

const twoDigits = (number: number) => String(number).padStart(2, '0');

/** Holds every claim against the evidence that it cites; answers those that stand. */
export async function judgeLedger(ledger: Ledger, sources: EvidenceSources, parts: PassParts, pace: Pace) {
  // Superseded claims are not put to the model, though settleJudgedClaims still gets the whole
  // ledger.
  const judged = [...ledger.values()].filter(({ status }) => status !== 'superseded');
  const ask = async (batches: StyleClaim[][], name: string) => {
    const verdicts = new Map<string, Fields>();
    for (const [index, batch] of batches.entries()) {
      const pass = `${name}${twoDigits(index + 1)}`;
      const answered = await pace.step('season', () => judgeBatch(batch, sources, parts, pass));
      // Stored by id, so a later verdict on the same claim replaces an earlier one.
      for (const verdict of answered) verdicts.set(textOf(verdict.id), verdict);
    }
    return verdicts;
  };
  const batches = batchesOf(judged);
  pace.plan({ season: batches.length });
  const first = await ask(batches, 'judge');
  const again = batchesOf(judged.filter(({ id }) => needsSecondLook(first.get(id))));
  // plan replaces the count of a stage, so the first round is counted in again: 3 batches and 2
  // more make 5.
  pace.plan({ season: batches.length + again.length });
  const { kept, outcome } = settleJudgedClaims(ledger, first, await ask(again, 'judge-second'));
  await writeText(parts.folder, 'judge.outcome.json', JSON.stringify(outcome, null, 1));
  await writeText(parts.folder, 'ledger.checked.json', JSON.stringify(kept, null, 1));
  return kept;
}

async function judgeBatch(batch: readonly StyleClaim[], sources: EvidenceSources, parts: PassParts, name: string) {
  // A reference that several claims of the batch share is resolved and shown once.
  const found = [...new Set(batch.flatMap(({ evidence }) => evidence))].map((reference) =>
    resolveEvidence(reference, sources),
  );
  const written = [
    `<claims>\n${JSON.stringify(batch, null, 1)}\n</claims>`,
    `<evidence>\nEach entry starts with the reference it resolves, in brackets.\n\n${found.map(({ entry }) => entry).join('\n\n')}\n</evidence>`,
  ].join('\n\n');
  const images = [...new Set(found.flatMap(({ image }) => image ?? []))];
  const prompt = fillPrompt(JUDGE_PROMPT, { batch: written });
  return recordsIn(await runStylePass(parts, { name, system: judgeSystem, prompt, images }), 'verdicts');
}
