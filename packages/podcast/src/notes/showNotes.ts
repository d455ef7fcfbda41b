/*
 * Saves show notes tied to words of the transcript, and reads them back at times that fit the
 * present cut. Saving checks everything, then stores a print of the kept spans and an anchor word
 * for each chapter and quote where there is one. Reading compares that print with the current one:
 * if they match, the stored times stand, and if not, refit looks the anchors up in the new words.
 * When that fails, the notes come back as they were saved, marked stale.
 */
import type { EpisodeRows, EpisodeWord, ShowNotes } from '@vantora/studio-contracts/podcast/episode.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import type { ProjectWrites } from '@vantora/studio-server/files/projectWrites.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { writeInside } from '@vantora/system/files/insideProject.ts';
import { jsonText } from '@vantora/system/files/jsonFile.ts';
import { z } from 'zod';
import { readRows } from '../episode/readEpisode.ts';
import { records } from '../projectPaths.ts';
import { readRecord } from '../readRecord.ts';
import { checkChapters, oneLine } from './checkTexts.ts';
import { type Anchor, anchorOf, checkPullQuotes, type StoredQuote } from './pullQuotes.ts';

export const noteLimits = { title: 100, summary: 1500, keyPoints: 10, keyPoint: 200 } as const;

export interface NotesInput {
  title: unknown;
  summary: unknown;
  chapters: readonly { time: unknown; title: unknown }[];
  keyPoints?: readonly unknown[] | undefined;
  quotes?: unknown;
}

const anchor = z.object({ src: z.string(), index: z.number(), id: z.string(), lead: z.literal(0) });
/**
 * Key points and quotes have defaults, so a record without them still reads, with empty lists.
 * Anchors are optional because not every word can give one.
 */
const stored = z.object({
  schema: z.literal(1),
  cut: z.string(),
  duration: z.number().positive(),
  title: z.string(),
  summary: z.string(),
  chapters: z.array(z.object({ time: z.number(), title: z.string(), at: anchor.optional() })),
  keyPoints: z.array(z.string()).default([]),
  quotes: z
    .array(
      z.object({
        text: z.string(),
        speaker: z.string(),
        time: z.number(),
        at: anchor.optional(),
        ids: z.array(z.object({ src: z.string(), id: z.string() })).optional(),
      }),
    )
    .default([]),
});

export const noEpisode = 'This project has no episode yet. Make the episode first.';

/**
 * Only the kept spans count, rounded to milliseconds, so tiny differences in the numbers do not
 * make an unchanged cut look new. A change to the words alone does not alter the print.
 */
const printOf = ({ keep }: Pick<EpisodeRows, 'keep'>) =>
  contentHash(JSON.stringify(keep.map(({ end, start }) => [start.toFixed(3), end.toFixed(3)])));

/**
 * Both saving and reading go through this. Unlike the title and key points, the summary may have
 * several lines, so it is checked here and not with oneLine.
 */
function checkShowNotes({ chapters, keyPoints = [], summary, title }: NotesInput, duration: Seconds) {
  const text = String(summary ?? '').trim();
  if (!text) throw new Refusal('The summary is empty.');
  if (text.length > noteLimits.summary)
    throw new Refusal(`The summary is ${text.length} characters; at most ${noteLimits.summary}.`);
  if (keyPoints.length > noteLimits.keyPoints) throw new Refusal(`Give at most ${noteLimits.keyPoints} key points.`);
  return {
    title: oneLine(title, noteLimits.title, 'title'),
    summary: text,
    chapters: checkChapters(chapters, duration),
    keyPoints: keyPoints.map((point) => oneLine(point, noteLimits.keyPoint, 'key point')),
  };
}

/** Keeps what is written about an episode, tied to its words. One step, in place of earlier notes. */
export async function saveShowNotes(
  project: Folder,
  input: NotesInput,
  { names, writes }: { names: readonly string[]; writes: Pick<ProjectWrites, 'change'> },
): Promise<{ saved: ProjectPath; chapters: number; quotes?: number }> {
  const rows = await readRows(project);
  if (!rows) throw new Refusal(noEpisode);
  const { duration, words } = rows;
  const { chapters, ...notes } = checkShowNotes(input, duration);
  const quotes = checkPullQuotes(input.quotes, words, names);
  const record = {
    ...{ schema: 1, cut: printOf(rows), duration, ...notes, quotes },
    chapters: chapters.map((chapter) => {
      // The anchor is the first word that is not over yet at the chapter's time. For a chapter at
      // 20, a word that ends at 19.8 is passed over and one that starts at 20 is taken. After the
      // last word there is none, and the chapter is stored without an anchor.
      const word = words.find(({ end }) => end > chapter.time);
      const at = word && anchorOf(word);
      return { ...chapter, ...(at && { at }) };
    }),
  };
  await writes.change(project, { label: 'Show notes' }, [records.notes], async () => {
    await writeInside(project, records.notes, jsonText(record));
    return { result: undefined };
  });
  return { saved: records.notes, chapters: chapters.length, ...(quotes.length > 0 && { quotes: quotes.length }) };
}

/** The notes at the times of the cut as it is now; `stale` where it no longer says what they are about. */
export async function readShowNotes(project: Folder): Promise<ShowNotes | undefined> {
  const notes = await readRecord(project, records.notes, stored);
  if (!notes) return undefined;
  const { chapters, cut, duration, quotes, ...texts } = notes;
  try {
    // The stored chapters are measured against the duration stored with them, not the present one,
    // since a shorter cut is a matter for refit. A record that breaks the rules counts as no notes
    // at all.
    checkShowNotes({ ...texts, chapters }, duration);
  } catch {
    return undefined;
  }
  const rows = await readRows(project);
  const plain = {
    title: texts.title,
    summary: texts.summary,
    keyPoints: texts.keyPoints,
    chapters: chapters.map(({ time, title }) => ({ time, title })),
    quotes: quotes.map(({ speaker, text, time }) => ({ speaker, text, time })),
  };
  if (!rows) return { ...plain, stale: true };
  if (cut === printOf(rows)) return { ...plain, stale: false };
  const fitted = refit(chapters, quotes, rows);
  return fitted ? { ...plain, ...fitted, stale: false } : { ...plain, stale: true };
}

/** Where the words are now that chapters and quotes begin with; nothing where one of the chapters has lost its own. */
function refit(
  chapters: readonly { title: string; at?: Anchor | undefined }[],
  quotes: readonly StoredQuote[],
  { duration, words }: Pick<EpisodeRows, 'duration' | 'words'>,
): Pick<ShowNotes, 'chapters' | 'quotes'> | undefined {
  // The key joins source and id, so words from two files that share an id stay apart.
  const places = new Map<string, EpisodeWord>(words.map((word) => [`${word.src} ${word.id}`, word]));
  const timeOf = (at: Pick<Anchor, 'src' | 'id'> | undefined) => at && places.get(`${at.src} ${at.id}`)?.start;
  // The first chapter is set to 0 whatever happened to its word, because checkChapters accepts no
  // other start. Any other chapter without an anchor, or whose word was cut, has no time, and the
  // whole refit fails.
  const now = chapters.map(({ at, title }, place) => ({ title, time: place === 0 ? 0 : timeOf(at) }));
  if (now.some(({ time }) => time === undefined)) return undefined;
  // A cut can bring chapters closer than the least gap or leave too little after them.
  // checkChapters then throws, and the notes are reported as stale instead of with times that
  // break the rules.
  try {
    return {
      chapters: checkChapters(now, duration),
      quotes: quotes.flatMap(({ at, ids = [], speaker, text }) => {
        // A quote that has lost words is dropped by itself, while a lost chapter fails the whole
        // refit. Notes can therefore come back with fewer quotes and still not be stale.
        const time = timeOf(at);
        // A quote of which words were cut is none any more.
        const isWhole = ids.length > 0 && ids.every((id) => timeOf(id) !== undefined);
        return time === undefined || !isWhole ? [] : [{ speaker, text, time: Math.round(time) }];
      }),
    };
  } catch {
    return undefined;
  }
}
