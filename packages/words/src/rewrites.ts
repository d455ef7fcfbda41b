import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { TranscriptRecord } from '@vantora/studio-contracts/words/transcript.ts';
import type { TranscriptChoice } from '@vantora/studio-contracts/words/transcriptList.ts';
import { readInside, removeInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { parseRecord, revisionOf } from './transcriptRecord.ts';
import { choiceOf, type TranscriptStore } from './transcriptStore.ts';

interface Rewrite {
  /** The words from before, as the text of their record. */
  before: string;
  choice: TranscriptChoice;
  /** What the new words were when they came. */
  revision?: string;
}

const pathOf = (sha: string) => `.vantora/transcripts/before/${sha}.json`;

/** Words that were made or corrected anew can be brought back until somebody changes the new ones. */
export function createRewrites(store: TranscriptStore) {
  async function read(project: Folder, sha: string): Promise<Rewrite | undefined> {
    try {
      return JSON.parse((await readInside(project, pathOf(sha))).toString('utf8')) as Rewrite;
    } catch {
      return undefined;
    }
  }
  const write = (project: Folder, sha: string, rewrite: Rewrite) =>
    writeInside(project, pathOf(sha), JSON.stringify(rewrite));
  const standing = async (project: Folder, record: TranscriptRecord) => {
    const rewrite = await read(project, record.sha);
    return rewrite?.revision === revisionOf(record) ? rewrite : undefined;
  };

  return {
    /** Replaces a record whose words can then be brought back. */
    async replace(project: Folder, before: TranscriptRecord, after: TranscriptRecord, choice = choiceOf(before)) {
      await write(project, before.sha, { before: JSON.stringify(before), choice, revision: revisionOf(after)! });
      await store.write(project, after);
    },
    /** With what the words were made that stand there now, if there are older ones. */
    with: async (project: Folder, record: TranscriptRecord) => (await standing(project, record))?.choice,
    /** Whether the older words are back. */
    async undo(project: Folder, record: TranscriptRecord): Promise<boolean> {
      const rewrite = await standing(project, record);
      const before = rewrite && parseRecord(rewrite.before);
      if (!before || typeof before === 'string') return false;
      await store.write(project, before);
      await removeInside(project, pathOf(record.sha));
      return true;
    },
  };
}
