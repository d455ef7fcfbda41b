import type { TranscriptRecord, TranscriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { z } from 'zod';

/** `newer`: a later version of the app wrote it, and it is never overwritten. */
export type Unreadable = 'damaged' | 'newer';

const word = z.object({
  id: z.string(),
  text: z.string(),
  start: z.number(),
  end: z.number(),
  speaker: z.string().optional(),
  seat: z.number().int().optional(),
});
const record = z.object({
  version: z.literal(1),
  src: z.string(),
  sha: z.string(),
  engine: z.string(),
  model: z.string(),
  language: z.string().optional(),
  detectedLanguage: z.string().optional(),
  words: z.array(word),
  generatedWordsHash: z.string().optional(),
  createdAt: z.string(),
  speakerNote: z.string().optional(),
});

/** The value as it was written, since the words' hash depends on the order of their members. */
export function parseRecord(text: string): TranscriptRecord | Unreadable {
  try {
    const value: unknown = JSON.parse(text);
    if (record.safeParse(value).success) return value as TranscriptRecord;
    const { version } = (value ?? {}) as { version?: unknown };
    return typeof version === 'number' && version > 1 ? 'newer' : 'damaged';
  } catch {
    return 'damaged';
  }
}

export const wordsHash = (words: readonly TranscriptWord[]) => contentHash(JSON.stringify(words));

const revisions = new WeakMap<TranscriptRecord, string>();

/** Changes with every change of the words. Null where there are none. */
export function revisionOf(kept: TranscriptRecord | null): string | null {
  if (!kept) return null;
  const revision = revisions.get(kept) ?? wordsHash(kept.words);
  revisions.set(kept, revision);
  return revision;
}

export function provenanceOf(kept: TranscriptRecord | null): 'missing' | 'unknown' | 'generated' | 'edited' {
  if (!kept) return 'missing';
  if (!kept.generatedWordsHash) return 'unknown';
  return revisionOf(kept) === kept.generatedWordsHash ? 'generated' : 'edited';
}

/** Words in time order, without those that say nothing or lie nowhere. */
export function timedWords<Word extends Omit<TranscriptWord, 'id'>>(words: readonly Word[]): Word[] {
  return words
    .filter(({ text, start, end }) => text.trim() && start >= 0 && end >= start && end < Infinity)
    .toSorted((a, b) => a.start - b.start);
}

export const withIds = (words: readonly Omit<TranscriptWord, 'id'>[]): TranscriptWord[] =>
  timedWords(words).map((each, at) => ({ ...each, id: `w${at}` }));
