import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { TranscriptRecord, TranscriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import type { TranscriptChoice } from '@vantora/studio-contracts/words/transcriptList.ts';
import { createRecentlyUsed } from '@vantora/studio-server/media/recentlyUsed.ts';
import { readInside, writeInside, writeJsonInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { lstat, readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { saveSidecar } from './sidecar.ts';
import { marksFile } from './speechMedia.ts';
import { parseRecord, type Unreadable, wordsHash } from './transcriptRecord.ts';

const folder = '.vantora/transcripts';
const choiceFile = '.vantora/transcription.json';
const recordsKept = 100;

const pathOfRecord = (sha: string): ProjectPath => `${folder}/${sha}.json`;
const automatic: TranscriptChoice = { language: 'auto' };

/** With what a record's words were made. */
export const choiceOf = ({ language }: TranscriptRecord): TranscriptChoice => choiceFrom({ language }) ?? automatic;

/** A project's words and how they are made, for whoever copies a film. Nothing of a folder that is a link. */
export async function transcriptFiles(project: Folder): Promise<ProjectPath[]> {
  for (const each of ['.vantora', folder])
    if (!(await unlessMissing(lstat(join(project, each))))?.isDirectory()) return [];
  const entries = await readdir(join(project, folder), { withFileTypes: true });
  const records = entries.filter((entry) => entry.isFile() && entry.name.endsWith('.json'));
  return [...records.map(({ name }) => `${folder}/${name}`), choiceFile, marksFile];
}

export const unreadableWords: Record<Unreadable, string> = {
  newer: 'Update Vantora to open this script.',
  damaged: "Vantora couldn't read this recording's words. Add a file with them (SRT, VTT or JSON) to the film.",
};

/** What a recogniser answers. Members beyond these are kept as they come. */
export interface HeardSpeech {
  engine: string;
  model: string;
  language?: string;
  detectedLanguage?: string;
  words: TranscriptWord[];
  speakerNote?: string;
}

/**
 * A project's words: one record for each content of a recording, whatever the file is called, and a plain copy beside the
 * file itself.
 */
export function createTranscriptStore() {
  const known = createRecentlyUsed<{ key: string; record: TranscriptRecord }>({ count: recordsKept });

  async function read(project: Folder, sha: string): Promise<TranscriptRecord | Unreadable | null> {
    const path = pathOfRecord(sha);
    const file = join(project, path);
    const facts = await unlessMissing(lstat(file, { bigint: true }));
    if (!facts) return null;
    const key = `${facts.ino}:${facts.size}:${facts.mtimeNs}`;
    const before = known.get(file);
    if (before?.key === key) return before.record;
    const text = await unlessMissing(readInside(project, path));
    const record = text ? parseRecord(text.toString('utf8')) : null;
    if (record && typeof record === 'object') known.keep(file, { key, record });
    return record;
  }

  /** Replaces a recording's record, and the copy beside it. */
  async function write(project: Folder, record: TranscriptRecord, recording = record.src): Promise<void> {
    await writeInside(project, pathOfRecord(record.sha), JSON.stringify(record));
    await saveSidecar(project, recording, { language: record.detectedLanguage ?? null, words: record.words });
  }

  return {
    read,
    write,

    /** For whoever cannot go on without knowing the words. */
    async readable(project: Folder, sha: string): Promise<TranscriptRecord | null> {
      const record = await read(project, sha);
      if (typeof record === 'string') throw new Refusal(unreadableWords[record]);
      return record;
    },

    /** Whether words were ever kept for a file of this name, of whatever content. */
    async hasKnown(project: Folder, recording: ProjectPath): Promise<boolean> {
      const names = (await unlessMissing(readdir(join(project, folder)))) ?? [];
      for (const name of names.filter((one) => one.endsWith('.json'))) {
        const record = await read(project, name.slice(0, -'.json'.length));
        if (record && typeof record === 'object' && record.src === recording) return true;
      }
      return false;
    },

    async readChoice(project: Folder): Promise<TranscriptChoice> {
      try {
        return choiceFrom(JSON.parse((await readInside(project, choiceFile)).toString('utf8'))) ?? automatic;
      } catch {
        return automatic;
      }
    },
    writeChoice: (project: Folder, choice: TranscriptChoice) => writeJsonInside(project, choiceFile, choice),
  };
}

export type TranscriptStore = ReturnType<typeof createTranscriptStore>;

/** The record of words that were just made. */
export const generated = (src: ProjectPath, sha: string, heard: HeardSpeech): TranscriptRecord => ({
  version: 1,
  src,
  sha,
  ...heard,
  generatedWordsHash: wordsHash(heard.words),
  createdAt: new Date().toISOString(),
});

/** Pages, agents and files name languages; nothing for what is none. */
export function choiceFrom(value: unknown): TranscriptChoice | undefined {
  const { language } = (value ?? {}) as { language?: unknown };
  return typeof language === 'string' && /^(auto|[a-z]{2,3})$/.test(language) ? { language } : undefined;
}
