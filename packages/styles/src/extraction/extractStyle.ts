/*
 * Runs the extraction as a chain in which a ledger of claims is handed along: a first ledger from
 * the film's listing, then one pass for each chat segment that changes it, then the judging, then
 * a pass that turns the kept claims into style files. The steps share parts.folder, where
 * pictures, ledgers and the result are written. An error in a pass ends the run and leaves the
 * files written so far.
 */
import { type Fields, textOf } from '@vantora/agents/parsers/parser.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { writeInside } from '@vantora/system/files/insideProject.ts';
import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { applyLedgerOps, type Ledger, type StyleClaim } from '../ledger/claims.ts';
import { judgeLedger } from './judgeLedger.ts';
import { listProjectForStyle } from './listProject.ts';
import { imageIdOf } from './modelBlocks.ts';
import type { Pace } from './pace.ts';
import { FIRST_LEDGER_PROMPT, judgeSystem, ledgerSystem, TASTE_PROMPT, WRITE_PROMPT } from './prompts.data.ts';
import { fillPrompt, objectIn, type PassParts, recordsIn, runStylePass, writeText } from './stylePass.ts';
import { type Segment, segmentText, writeTranscript } from './transcript.ts';

const asJson = (value: unknown) => JSON.stringify(value, null, 1);
/**
 * Index 0 gives seg01, the name shared by the segment's text, its analysis and its ledger files.
 */
const nameOf = (index: number) => `seg${String(index + 1).padStart(2, '0')}`;

/** Takes the look of a film from its final files and from the chats that made it. Answers where its files lie. */
export async function extractStyle(
  project: Folder,
  chats: readonly (readonly Fields[])[],
  parts: PassParts,
  pace: Pace,
): Promise<{ packageDir: Folder; claims: number }> {
  const { folder } = parts;
  await mkdir(join(folder, 'raw'), { recursive: true });
  const segments = writeTranscript(chats);
  // The pictures must lie on disk before the first taste pass, because modelBlocks reads them from
  // there.
  const [listing] = await Promise.all([listProjectForStyle(project), writePrepFiles(folder, segments)]);
  const images = segments.flatMap((segment) => segment.images.map(({ path }) => join(folder, 'prep', path)));
  const sources = {
    files: listing.files,
    lines: new Map(segments.flatMap(({ lines }) => lines.map(({ at, text }) => [at, text] as const))),
    images: new Map(images.map((path) => [imageIdOf(path), path])),
  };
  // The number of judging batches depends on the final ledger, so judgeLedger plans the season
  // stage itself.
  pace.plan({ prep: 1, taste: segments.length, plate: 1 });

  let ledger = await pace.step('prep', () => firstLedger(listing.text, parts));
  // One segment after another, since the ledger that a pass answers is what the next one starts
  // from.
  for (const [index, segment] of segments.entries()) {
    pace.found(ledger.size);
    ledger = await pace.step('taste', () => tasteSegment(ledger, segment, { index, count: segments.length }, parts));
  }
  pace.found(ledger.size);
  const kept = await judgeLedger(ledger, sources, parts, pace);
  // Comes before the plate stage, so no style files are written from an empty list.
  if (!kept.length) throw new Refusal('Nothing that makes the look of this film could be made out.');
  pace.found(kept.length);
  await pace.step('plate', () => writeStylePackage(kept, listing.text, parts));
  return { packageDir: join(folder, 'style'), claims: kept.length };
}

async function writePrepFiles(folder: Folder, segments: readonly Segment[]) {
  for (const [index, segment] of segments.entries()) {
    await writeText(folder, `prep/${nameOf(index)}.txt`, segmentText(segment));
    for (const { bytes, path } of segment.images) await writeWhole(join(folder, 'prep', path), bytes);
  }
}

async function firstLedger(project: string, parts: PassParts): Promise<Ledger> {
  const prompt = fillPrompt(FIRST_LEDGER_PROMPT, { project });
  const claims = recordsIn(await runStylePass(parts, { name: 'prep', system: ledgerSystem, prompt }), 'claims');
  // The claims go into an empty ledger as add operations and so pass through applyLedgerOps like
  // the later changes.
  return changeLedger(
    new Map(),
    claims.map((claim) => ({ op: 'add', claim })),
    'prep',
    parts,
  );
}

async function tasteSegment(
  ledger: Ledger,
  segment: Segment,
  { count, index }: { index: number; count: number },
  parts: PassParts,
): Promise<Ledger> {
  const [name, start, end] = [nameOf(index), segment.lines[0]?.at ?? 0, segment.lines.at(-1)?.at ?? 0];
  const prompt = fillPrompt(TASTE_PROMPT, {
    ...{ prev_end: start - 1, start, end, k: index + 1, n: count },
    ...{ ledger: asJson([...ledger.values()]), segment: segmentText(segment) },
  });
  const images = segment.images.map(({ path }) => join(parts.folder, 'prep', path));
  const text = await runStylePass(parts, { name, system: ledgerSystem, prompt, images });
  await writeText(parts.folder, `analysis.${name}.md`, `${textOf(objectIn(text).analysis)}\n`);
  return changeLedger(ledger, recordsIn(text, 'ops'), name, parts);
}

/**
 * Writes the ledger as it stands after the pass, with the rejected operations beside it; a
 * rejected one does not stop the run.
 */
async function changeLedger(before: Ledger, ops: readonly Fields[], name: string, { folder }: PassParts) {
  const { ledger, rejected } = applyLedgerOps(before, ops);
  await writeText(folder, `ledger.${name}.json`, asJson([...ledger.values()]));
  await writeText(folder, `rejected.${name}.json`, asJson(rejected));
  return ledger;
}

async function writeStylePackage(claims: readonly StyleClaim[], project: string, parts: PassParts): Promise<void> {
  // The writing pass gets no id, status, core_reason or evidence.
  const written = claims.map(({ area, beats, params, rule, tier, why }) => ({ tier, area, rule, params, beats, why }));
  const prompt = fillPrompt(WRITE_PROMPT, { claims: asJson(written), project });
  const text = await runStylePass(parts, { name: 'write', system: judgeSystem, prompt });
  // The opening and the closing tag must each fill a line, and the shortest match ends a file at
  // the first such closing line. The line break before it is not captured, which is why one is
  // added on writing.
  const files = [...text.matchAll(/^<file path="([^"\n]+)">\r?\n([^]*?)\r?\n<\/file>$/gm)];
  // Checked before the folder is made, so a reply without this file writes nothing there.
  if (!files.some(([, path]) => path === 'template.md'))
    throw new Error('Style extraction write: the reply holds no template.md.');
  const home = join(parts.folder, 'style');
  await mkdir(home, { recursive: true });
  for (const [, path, content] of files) await writeInside(home, path!, `${content}\n`);
}
