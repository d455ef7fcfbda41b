/*
 * Measures a session's transcript at one moment and later reads from it, up to that size, the
 * records that were added without being printed. What is appended after the measuring is thus left
 * out.
 */
import type { Epoch } from '@vantora/studio-contracts/units.ts';
import { recordLines } from '@vantora/system/process/readLines.ts';
import { type Fields, parseObject, textOf } from '@vantora/agents/parsers/parser.ts';
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';

import { findClaudeSession, type SessionFolders } from '../sessions/sessionFiles.ts';

/** How far Claude Code's own transcript of a session goes now. */
export interface TranscriptEnd {
  file: string;
  bytes: number;
}

export async function transcriptEnd(folders: SessionFolders, session: string): Promise<TranscriptEnd | undefined> {
  const file = await findClaudeSession(folders, session);
  return file === undefined ? undefined : { file, bytes: (await stat(file)).size };
}

/** What the program added to the conversation by itself, and never printed. */
export const isInjected = ({ type, isMeta, isCompactSummary }: Fields) =>
  type === 'attachment' || (type === 'user' && Boolean(isMeta || isCompactSummary));

export async function* injectedLines({ file, bytes }: TranscriptEnd, from: number, newerThan?: Epoch) {
  // The stream's `end` is inclusive, hence `bytes - 1`. With `from` equal to `bytes` the start
  // would lie behind the end, which `createReadStream` refuses with an error.
  if (from >= bytes) return;
  for await (const line of recordLines(createReadStream(file, { start: from, end: bytes - 1 }))) {
    const record = parseObject(line);
    if (!record || !isInjected(record)) continue;
    // A time that cannot be parsed gives NaN, which is newer than nothing, so such a record is
    // left out once `newerThan` is set.
    if (newerThan === undefined || Date.parse(textOf(record.timestamp)) > newerThan) yield line;
  }
}
