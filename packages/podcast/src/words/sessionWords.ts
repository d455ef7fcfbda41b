import type { RecordedWord } from '@vantora/studio-contracts/podcast/cutPlan.ts';
import type { CameraRecord } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { z } from 'zod';
import { records } from '../projectPaths.ts';
import { readOnce } from '../readOnce.ts';
import { parseRecord } from '../readRecord.ts';

/** What is said in a recording, on its own clock. */
export interface SessionWords {
  schema: 1;
  /** Of the recording that the words are of. */
  key: string;
  /** Who has written them down; several are joined with "+". */
  engine: string;
  /** Whether voices were told apart. */
  diarize: boolean;
  words: RecordedWord[];
  language?: string;
  /** For the person. */
  notes: string[];
}

const shape = z.object({
  schema: z.literal(1),
  key: z.string(),
  engine: z.string(),
  diarize: z.boolean(),
  words: z.array(
    z.object({
      text: z.string(),
      start: z.number(),
      end: z.number(),
      seat: z.number().int().min(0).max(7).nullable().optional(),
      speaker: z.string().optional(),
      chunk: z.number().optional(),
      src: z.string().optional(),
      id: z.string().optional(),
      index: z.number().optional(),
    }),
  ),
  language: z.string().optional(),
  notes: z.array(z.string()),
});

const parseWords = (text: string) => parseRecord(text, shape);

/** Tells one recording from another: what was found out about one says nothing about the next. */
export const sessionKey = ({ analysis: { session } }: Pick<CameraRecord, 'analysis'>): string =>
  contentHash(JSON.stringify([session.duration, session.audio])).slice(0, 16);

/** Nothing where this recording's words are not written down. */
export async function readSessionWords(
  project: Folder,
  cameras: Pick<CameraRecord, 'analysis'>,
): Promise<Readonly<SessionWords> | undefined> {
  const words = await readOnce(project, records.words, parseWords);
  return words?.key === sessionKey(cameras) ? words : undefined;
}
