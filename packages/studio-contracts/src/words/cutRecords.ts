import type { CutRecord } from './transcript.ts';

/** On a clip: what word cuts took out beside it, as a JSON list. */
export const CUT_ATTR = 'data-words-cuts';

/** What else word edits write into a page. */
export const WORD_ATTRIBUTES = {
  /** On every piece of a clip that was cut: the id of the first one. Together they are a family. */
  splitRoot: 'data-words-split-root',
  /** The fix or silence that made a piece. */
  fix: 'data-words-fix',
  /** A piece of a recording that only fills a pause: nobody speaks in it. */
  roomTone: 'data-words-room-tone',
  /** The element stays on these spoken words. */
  pin: 'data-words-pin',
} as const;

/** Pages are written by anyone: what is no record is left out. */
export function recordsOf(attribute: string | null | undefined): CutRecord[] {
  try {
    const list: unknown = JSON.parse(attribute ?? '[]');
    return Array.isArray(list) ? list.filter(isCutRecord) : [];
  } catch {
    return [];
  }
}

function isCutRecord(value: unknown): value is CutRecord {
  const { from, to } = (value ?? {}) as Partial<CutRecord>;
  return Number.isFinite(from) && Number.isFinite(to) && from! <= to!;
}
