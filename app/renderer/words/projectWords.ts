/*
 * Holds one snapshot of a project's recordings and their words, read over the desktop bridge. Each
 * change in this project starts a new round, which lists the rows, takes unchanged words from a
 * cache, fetches the others and then replaces the snapshot whole. Rounds can overlap, so a shared
 * counter lets just the newest one publish and tell the listeners.
 */
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { SpokenTranscript } from '@vantora/studio-contracts/words/script.ts';
import type { SpeakerHint } from '@vantora/studio-contracts/words/speakerNames.ts';
import type { TranscriptRow } from '@vantora/studio-contracts/words/transcriptList.ts';
import { noteError } from '../frame/reports.ts';
import { createFollowing } from '../player/listeners.ts';

interface KnownWords {
  /** The project's recordings, with what is known of their words. */
  rows: TranscriptRow[];
  /** Undefined until the first answer. */
  transcripts?: SpokenTranscript[];
  /** Names that an agent has heard, by recording and speaker. */
  hints: Record<ProjectPath, Record<string, SpeakerHint>>;
}

/** What has been written down of a project's recordings, kept true for as long as somebody listens. */
export function createProjectWords(project: Folder) {
  const read = new Map<ProjectPath, { sign: string; transcript: SpokenTranscript }>();
  let known: KnownWords = { rows: [], hints: {} };
  let turn = 0;

  async function wordsOf(row: TranscriptRow, hints: KnownWords['hints']): Promise<SpokenTranscript> {
    const sign = JSON.stringify([row.sha, row.provenance, row.language, row.detectedLanguage, row.rewrittenWith]);
    const before = read.get(row.src);
    if (before?.sign === sign && row.state === 'ready') {
      // `hints` starts empty in each round, so the names for a cached transcript are carried over
      // here, or they would vanish from the next snapshot.
      if (known.hints[row.src]) hints[row.src] = known.hints[row.src]!;
      return before.transcript;
    }
    const words = await desktop.transcripts.words(project, row.src);
    if (words?.speakerHints) hints[row.src] = words.speakerHints;
    const transcript = {
      src: row.src,
      engine: '',
      words: words?.words ?? [],
      ...(words?.detectedLanguage && { detectedLanguage: words.detectedLanguage }),
    };
    read.set(row.src, { sign, transcript });
    return transcript;
  }

  async function follow(): Promise<void> {
    const mine = (turn += 1);
    const hints: KnownWords['hints'] = {};
    let now: KnownWords;
    try {
      const rows = await desktop.transcripts.list(project);
      const transcripts = await Promise.all(rows.filter(({ readable }) => readable).map((row) => wordsOf(row, hints)));
      now = { rows, transcripts, hints };
    } catch (failure) {
      noteError(failure, 'script');
      // The last rows, hints and words stay after a failure. If there were none yet, the empty
      // list still counts as an answer, so nobody waits on undefined.
      now = { ...known, transcripts: known.transcripts ?? [] };
    }
    // If round 3 begins while round 2 still waits, 2 is not 3 and the late result is dropped.
    if (mine !== turn) return;
    known = now;
    tell();
  }

  const { subscribe, tell } = createFollowing(() => {
    const stop = desktop.transcripts.onChanged(({ projectPath, sha }) => {
      if (projectPath !== project) return;
      // The sha is part of the sign, so a text search finds the entries to read afresh, even where
      // the new sign would come out the same.
      for (const [src, { sign }] of read) if (sign.includes(sha)) read.delete(src);
      void follow();
    });
    void follow();
    return () => {
      stop();
      // A round still under way no longer matches after this, and cannot publish once following
      // has stopped.
      turn += 1;
    };
  });
  return { get: () => known, subscribe };
}
