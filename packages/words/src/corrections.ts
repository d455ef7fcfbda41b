import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import type { TranscriptRecord, TranscriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { basename } from 'node:path';
import type { HashRecording } from './recordingHashes.ts';
import { provenanceOf, wordsHash } from './transcriptRecord.ts';
import type { Transcripts } from './transcripts.ts';
import type { TranscriptStore } from './transcriptStore.ts';
import { type LooseWord, spreadTextOverWords } from './wordsFrom.ts';

type NewWord = Omit<TranscriptWord, 'id'>;

/** `from` and `to` are seconds of the recording. */
export interface Correction {
  from: Seconds;
  to: Seconds;
  words?: readonly NewWord[];
  /** Takes over the old words' times. */
  text?: string;
  /** Leaves words alone that somebody has corrected or edited. */
  onlyGenerated?: boolean;
}

/** Its sentence tells why nothing was changed. */
class CorrectionRefused extends Refusal {}

/** A new word may lie so far outside the stretch: recognisers hear edges a little off. */
const slack: Seconds = 0.05;

/** The stored words with others in one stretch. A word belongs to the stretch in which its middle lies. */
export function correctWords(
  words: readonly TranscriptWord[],
  { from, to, text, words: given }: Correction,
): { words: TranscriptWord[]; replaced: number; added: number } {
  const isInside = ({ start, end }: TranscriptWord) => (start + end) / 2 >= from && (start + end) / 2 <= to;
  const replaced = words.filter(isInside);
  const widens = text !== undefined && replaced.length > 0;
  const start = widens ? Math.min(from, replaced[0]!.start) : from;
  const end = widens ? Math.max(to, replaced.at(-1)!.end) : to;
  const added = given ?? spreadTextOverWords(replaced, text ?? '', start, end);
  if (!added.length || added.some((word) => !word.text.trim()))
    throw new CorrectionRefused('Give the words to put there. Nothing was changed.');
  if (added.some((word) => !(word.start >= start - slack && word.end <= end + slack && word.end >= word.start)))
    throw new CorrectionRefused(`Every word must lie between ${from} and ${to} s. Nothing was changed.`);
  let last = Math.max(-1, ...words.map(({ id }) => Number(id.slice(1)) || 0));
  const seatOf = ({ speaker }: NewWord) =>
    words.find((word) => speaker !== undefined && word.speaker === speaker)?.seat;
  const put = added.map((word): TranscriptWord => {
    const seat = word.seat ?? seatOf(word);
    return { ...word, id: `w${++last}`, ...(seat !== undefined && { seat }) };
  });
  const next = [...words.filter((word) => !isInside(word)), ...put].toSorted((a, b) => a.start - b.start);
  return { words: next, replaced: replaced.length, added: put.length };
}

interface CorrectionParts {
  store: TranscriptStore;
  hashOf: HashRecording;
  transcripts: Pick<Transcripts, 'rewrites' | 'tell'>;
}

/** Puts other words into a stretch of a transcript, which can be taken back as a rewrite can. */
export function createCorrections({ hashOf, store, transcripts }: CorrectionParts) {
  async function correct(project: Folder, src: ProjectPath, correction: Correction) {
    const name = basename(src);
    const sha = await hashOf(project, src);
    const before = await store.readable(project, sha);
    if (!before)
      throw new CorrectionRefused(
        `${name} has no transcript to correct yet: transcribe it first. Nothing was changed.`,
      );
    if (correction.onlyGenerated && provenanceOf(before) !== 'generated')
      throw new CorrectionRefused(`${name}'s transcript was corrected or edited: it is left as it is.`);
    const { added, replaced, words } = correctWords(before.words, correction);
    const after: TranscriptRecord = { ...before, words };
    if (correction.onlyGenerated) after.generatedWordsHash = wordsHash(words);
    await transcripts.rewrites.replace(project, before, after);
    transcripts.tell({ project, sha });
    return { replaced, words: added };
  }

  return {
    correct,
    /** Keeps what a tool has heard anew in a stretch, unless the words there are somebody's own. Never fails. */
    async keepRange(
      project: Folder,
      src: ProjectPath,
      { from, to, words }: { from: Seconds; to: Seconds; words: readonly LooseWord[] },
    ): Promise<void> {
      const heard = words.flatMap(({ word, text = word, start, end, speaker }): NewWord[] => {
        if (!text?.trim() || end <= from || start >= to || end < start) return [];
        const cut = { start: Math.max(start, from), end: Math.min(end, to) };
        return [{ text: text.trim(), ...cut, ...(speaker && { speaker }) }];
      });
      if (!heard.length) return;
      await correct(project, src, { from, to, words: heard, onlyGenerated: true }).catch((failure: unknown) => {
        if (!(failure instanceof CorrectionRefused)) noteError(failure, 'keepRangeWords');
      });
    },
  };
}
