/** Words that nobody has to listen for: the app made the speech itself, or has heard it in a mix of several recordings. */
import type { Folder, ProjectPath, Seconds, Span } from '@vantora/studio-contracts/units.ts';
import type { TranscriptRecord, TranscriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { HashRecording } from './recordingHashes.ts';
import { saveSidecar, sidecarOf } from './sidecar.ts';
import { withIds } from './transcriptRecord.ts';
import { generated, type TranscriptStore } from './transcriptStore.ts';

interface KnownWordsParts {
  store: TranscriptStore;
  hashOf: HashRecording;
  tell: (change: { project: Folder; sha: string }) => void;
}

/** Where a file is heard in a mix. */
export interface MixedClip {
  src: ProjectPath;
  start: Seconds;
  duration: Seconds;
}

/** Times that are this close are those of the same word. */
const sameWord: Seconds = 0.05;
const toMs = (time: Seconds) => Math.round(time * 1000) / 1000;

export function createKnownWords({ hashOf, store, tell }: KnownWordsParts) {
  return {
    /** As the words of a file whose speech the app has made; answers the copy beside it. Never fails: the file can still be listened to. */
    async keep(
      project: Folder,
      src: ProjectPath,
      words: readonly Omit<TranscriptWord, 'id'>[],
      { language, ...by }: { language?: string; engine: string; model: string } = {
        engine: 'zentrik',
        model: 'speech',
      },
    ): Promise<ProjectPath | null> {
      try {
        const timed = withIds(words);
        if (timed.length === 0) return null;
        const sha = await hashOf(project, src);
        const record = await store.read(project, sha);
        if (typeof record === 'string') return null;
        if (record) {
          const { detectedLanguage: language = null, words: kept } = record;
          const path = await saveSidecar(project, src, { language, words: kept });
          tell({ project, sha });
          return path;
        }
        await store.write(
          project,
          generated(src, sha, { ...by, words: timed, ...(language && { detectedLanguage: language }) }),
        );
        tell({ project, sha });
        return sidecarOf(src);
      } catch (failure) {
        noteError(failure, 'keepKnownWords');
        return null;
      }
    },

    /** For a file that says the same at the same moments as the one that it was made from. */
    async copy(project: Folder, from: ProjectPath, to: ProjectPath): Promise<void> {
      const record = await store.read(project, await hashOf(project, from));
      if (!record || typeof record === 'string') return;
      const sha = await hashOf(project, to);
      await store.write(project, { ...record, src: to, sha }, to);
      tell({ project, sha });
    },

    /** Gives each file of a mix the words that were heard while it played, and words that it has the speakers of the mix. */
    async shareOut(
      project: Folder,
      {
        clips,
        model = 'unknown',
        words,
      }: { clips: readonly MixedClip[]; model?: string; words: readonly TranscriptWord[] },
    ): Promise<void> {
      for (const { duration, src, start } of clips) {
        const sha = await hashOf(project, src);
        const record = await store.read(project, sha);
        if (typeof record === 'string') continue;
        const own = heardWithin(words, { start, end: start + duration });
        const next: TranscriptRecord | undefined = record
          ? withSpeakersOf(record, own)
          : { version: 1, src, sha, engine: 'zentrik', model, words: own, createdAt: new Date().toISOString() };
        if (!next) continue;
        await store.write(project, next, src);
        tell({ project, sha });
      }
    },
  };
}

const heardWithin = (words: readonly TranscriptWord[], { start, end }: Span) =>
  words
    .filter((word) => word.start >= start && word.start < end)
    .map((word) => ({ ...word, start: toMs(word.start - start), end: toMs(word.end - start) }));

/** Nothing where all speakers are as they were. */
function withSpeakersOf(record: TranscriptRecord, heard: readonly TranscriptWord[]): TranscriptRecord | undefined {
  const known = new Map(heard.map((word) => [word.id, word]));
  let isChanged = false;
  const words = record.words.map((word) => {
    const same = known.get(word.id);
    if (!same || Math.abs(same.start - word.start) > sameWord) return word;
    if (same.seat === word.seat && same.speaker === word.speaker) return word;
    isChanged = true;
    const { seat: _seat, speaker: _speaker, ...bare } = word;
    const { seat, speaker } = same;
    return { ...bare, ...(speaker !== undefined && { speaker }), ...(seat !== undefined && { seat }) };
  });
  return isChanged ? { ...record, words } : undefined;
}
