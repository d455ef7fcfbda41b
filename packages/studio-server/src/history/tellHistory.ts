/*
 * Prints a project's history for a shell, as plain text or as JSON. Lists show the first eight
 * characters of each id, and findStep accepts any beginning of an id that fits exactly one step,
 * so a printed id can be passed back. With `diff`, tellStep loads both versions of each file, and
 * the plain text then shows one block of removed and added lines per file.
 */
import { terminalLines, terminalText } from '@vantora/core/text/terminalText.ts';
import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { historyRows } from './historyRows.ts';

interface ReadableHistory {
  list: () => HistoryStep[];
  readBlob: (hash: string) => Promise<Uint8Array>;
}

const mostRows = 50;
const largestText = 200_000;

export const shortId = (id: string) => id.slice(0, 8);

/** By the first digits of its id, as lists show it. */
export function findStep(steps: readonly HistoryStep[], verb: string, id: string | undefined): HistoryStep {
  if (!id) throw new Refusal(`history ${verb} needs an entry id`);
  const found = steps.filter((step) => step.id.startsWith(id));
  // A beginning shared by several steps is refused like one that fits none, so a longer one has to
  // be given.
  if (found.length !== 1) throw new Refusal(`history ${verb}: no entry ${id}`);
  return found[0]!;
}

const lineOf = (step: HistoryStep) =>
  `${shortId(step.id)}  ${new Date(step.endedAt).toISOString()}  ${terminalText(`${step.who.name ?? step.who.kind}: ${step.label}`)}`;

/** The last steps for whoever reads them in a shell, the newest first. */
export function tellSteps(history: ReadableHistory, { json = false } = {}): string {
  // Reversing comes before the cut, so that the newest rows are the ones that stay.
  const rows = historyRows(history.list()).toReversed().slice(0, mostRows);
  if (json) return JSON.stringify(rows, null, 2);
  return rows.map((row) => `${lineOf(row)}${row.out ? ' (taken back)' : ''}`).join('\n') || 'No steps yet.';
}

/** One step, with `diff` what it changed in its texts. */
export async function tellStep(
  history: ReadableHistory,
  id: string | undefined,
  { json = false, diff = false } = {},
): Promise<string> {
  const step = findStep(history.list(), 'show', id);
  const texts = diff ? await Promise.all(step.files.map((file) => versions(history.readBlob, file))) : [];
  if (json) return JSON.stringify({ ...step, ...(diff && { texts }) }, null, 2);
  const lines = diff ? texts.flatMap(changedLines) : step.files.map(({ path }) => `  ${terminalText(path)}`);
  return terminalLines([lineOf(step), ...lines].join('\n'));
}

async function versions(readBlob: ReadableHistory['readBlob'], { path, before, after }: HistoryStep['files'][number]) {
  const text = async (hash: string | null) => {
    const bytes = hash === null ? null : await readBlob(hash).catch(() => null);
    // Null stands for a file that did not exist, content that cannot be read, more than 200,000
    // bytes, or a zero byte, which marks it as not text. changedLines treats each of these as a
    // side without lines.
    return bytes && bytes.length <= largestText && !bytes.includes(0) ? Buffer.from(bytes).toString('utf8') : null;
  };
  return { path, before: await text(before), after: await text(after) };
}

/** From the first line that differs to the last one. */
function changedLines({ path, before, after }: Awaited<ReturnType<typeof versions>>): string[] {
  const [old, now] = [before?.split('\n') ?? [], after?.split('\n') ?? []];
  const shorter = Math.min(old.length, now.length);
  let start = 0;
  while (start < shorter && old[start] === now[start]) start += 1;
  let end = 0;
  // The limit keeps a line from counting in both the common start and the common end. With old
  // lines a, a and the new line a, start is 1 and end stays 0, so one removed a is shown.
  while (end < shorter - start && old.at(-1 - end) === now.at(-1 - end)) end += 1;
  const changed = (lines: string[], sign: string) => lines.slice(start, lines.length - end).map((line) => sign + line);
  return [`  ${path}, from line ${start + 1}`, ...changed(old, '-'), ...changed(now, '+')];
}
