/*
 * Tells whether a value of unknown shape can be handled as a graphic, and answers with a sentence
 * to act on, or null when nothing stands in the way. One test takes an entry as it is written in
 * the list, tied to word ids, and also backs the type guard; the other takes a graphic that
 * already has its seconds. Both stop at the first problem, so each later step can rely on the
 * earlier ones.
 */
import { graphicKinds } from '@vantora/studio-contracts/podcast/graphicKinds.data.ts';
import type { Graphic } from '@vantora/studio-contracts/podcast/graphics.ts';

export const sourceKinds = ['catalog', 'moment', 'custom', 'drawn', 'picture', 'matte'] as const;

const kinds = Object.keys(graphicKinds);
export const sources = sourceKinds.join(', ');

/**
 * Null and arrays are objects to typeof as well, so both are ruled out by hand.
 */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

const isText = (value: unknown) => typeof value === 'string';
/**
 * An empty list passes; how many items are needed is tested elsewhere.
 */
const areTexts = (values: unknown) => Array.isArray(values) && values.every(isText);
/**
 * A list shows its items and a chart its figures, so these two may go without text.
 */
const hasText = (kind: unknown) => kind !== 'list' && kind !== 'chart';

/**
 * Number.isFinite converts nothing: the string "12" fails here, as do NaN and Infinity.
 */
const areFigures = (figures: unknown) =>
  Array.isArray(figures) &&
  figures.every((figure) => isRecord(figure) && isText(figure.label) && Number.isFinite(figure.value));

const noGraphic = 'it is not a graphic; remove it or write it as one';
const noText = 'its text must be a string; write the words it shows';

/**
 * The satisfies clause makes the compiler ask for a row here whenever a source kind is added.
 */
const textsOf = {
  catalog: ['item'],
  moment: ['id'],
  custom: ['file', 'moment'],
  drawn: [],
  picture: ['path', 'wanted'],
  matte: ['file', 'of'],
} satisfies Record<(typeof sourceKinds)[number], string[]>;

/** What is there of it must be what it is drawn from, also where its kind needs none of it. */
function partProblem(entry: Record<string, unknown>): string | null {
  const wrong = ['text', 'label', 'why'].find((part) => entry[part] !== undefined && !isText(entry[part]));
  if (wrong) return `its ${wrong} must be a string; write it as one or leave it out`;
  for (const kind of sourceKinds) {
    const part = (entry.source as Record<string, unknown> | undefined)?.[kind];
    // A source that is no object is passed over, just as it does not count as a named source later
    // on.
    if (!isRecord(part)) continue;
    const name = textsOf[kind].find((one) => part[one] !== undefined && !isText(part[one]));
    if (name) return `the ${name} of its ${kind} must be a string`;
  }
  return null;
}

/** What keeps it from being a graphic at all, for the agent that wrote it. */
export function entryProblem(entry: unknown): string | null {
  if (!isRecord(entry)) return noGraphic;
  const { failed, figures, from, id, items, kind, source, status, text, to } = entry;
  if (!isText(id) || id === '') return 'its id must be a non-empty string; give it one';
  // The test is against the listed keys, so that graphicKinds can later be indexed by kind without
  // another look.
  if (!kinds.includes(kind as string))
    return `its kind "${String(kind)}" is not a graphic kind; use one of ${kinds.join(', ')}`;
  if (!isText(from) || !isText(to)) return 'its from and to must be transcript word ids; tie it to words';
  if (hasText(kind) && !isText(text)) return noText;
  // Items are required of a list; another kind may leave them out, but not give them in a wrong
  // shape.
  if ((kind === 'list' || items !== undefined) && !areTexts(items))
    return 'its items must be a list of strings; write each line of the list';
  if ((kind === 'chart' || figures !== undefined) && !areFigures(figures))
    return 'its figures must be a list of { label, value } with a text label and a number value';
  if (source !== undefined && !isRecord(source)) return `its source must be an object naming one of ${sources}`;
  if (status !== 'proposed' && status !== 'approved') return 'its status must be "proposed" or "approved"';
  if (failed !== undefined && !isText(failed)) return 'its failed note must be a string; leave it out';
  return partProblem(entry);
}

/** The list lies in the project, where anybody may have written it. */
export const isGraphic = (entry: unknown): entry is Graphic => entryProblem(entry) === null;

/** What keeps a placed graphic from being drawn. */
export function drawingProblem(entry: unknown): string | null {
  if (!isRecord(entry)) return noGraphic;
  const { end, figures, items, kind, start, text } = entry;
  if (!kinds.includes(kind as string))
    return `its kind "${String(kind)}" is not a graphic kind; use one of ${kinds.join(', ')}`;
  // An end equal to the start passes. Both are finite numbers by the time they are compared.
  if (!Number.isFinite(start) || !Number.isFinite(end) || Number(end) < Number(start))
    return 'it has no start and end in the cut; tie it to words that are in it';
  if (hasText(kind) && !isText(text)) return noText;
  // Looser than for a written entry: one string among the items is enough, but an empty list
  // fails.
  if (kind === 'list' && !(Array.isArray(items) && items.some(isText)))
    return 'its items must be a list of strings; write each line of the list';
  if (kind === 'chart' && !(areFigures(figures) && (figures as unknown[]).length))
    return 'its figures must be a list of { label, value }; give it the figures';
  return null;
}
