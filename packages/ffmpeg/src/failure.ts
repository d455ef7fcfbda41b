import { basename } from 'node:path';

/**
 * `missing`: the program is not there. `silent`: it stood still. `invalid`, `not-found`, `no-access`: what it says of
 * the file. `failed`: anything else.
 */
export type MediaFailureReason = 'missing' | 'silent' | 'invalid' | 'not-found' | 'no-access' | 'failed';

/** A run of FFmpeg or ffprobe went wrong. */
export class MediaFailure extends Error {
  override name = 'MediaFailure';
  reason: MediaFailureReason;
  code: number | null;
  /** The end of what it printed. */
  log: string;

  constructor(
    message: string,
    facts: { reason: MediaFailureReason; code?: number | null; log?: string; cause?: unknown },
  ) {
    super(message, { cause: facts.cause });
    this.reason = facts.reason;
    this.code = facts.code ?? null;
    this.log = facts.log ?? '';
  }
}

/** How FFmpeg refuses what `fileInput` does not let it open: playlists and the like. */
const notOnList = /not on whitelist/;

/** What it means by some of its words. */
const meanings: [RegExp, string][] = [
  [/No space left on device/, 'the disk is full'],
  [/Permission denied/, 'the file may not be opened'],
  [/No such file or directory/, 'the file is not there'],
  [/Invalid data found|moov atom not found/, 'the file is damaged, or not finished copying'],
  [/matches no streams|does not contain any stream/, 'the file lacks the picture or the sound that is wanted'],
  [/^(?:Unknown (?:en|de)coder|No such filter|Unrecognized option)/, 'this FFmpeg is too old, or lacks a part'],
];

/** Lines that only follow from the one before. */
const afterwards =
  /^(?:Last message repeated|Conversion failed!|Output file is empty|To ignore this, add|Error (?:opening (?:in|out)put files?:|initializing output stream|reinitializing filters|splitting the argument list|while (?:processing the decoded data|filtering))|Failed to inject frame)/;
const isError =
  /error|fail|invalid|unable|^unknown|unrecognized|unsupported|denied|not found|(?:can|could |is |does )not|\bno (?:such|space|streams)/i;
const mostLines = 3;

/** Why it failed: in plain words where they are known, and in its own. Of `files`, which it was given, only the names. */
export function whyFailed(log: string, files: readonly string[]): string {
  if (notOnList.test(log)) return 'the file holds no picture or sound of its own.';
  let text = log;
  for (const file of files.toSorted((a, b) => b.length - a.length)) text = text.replaceAll(file, () => basename(file));
  const said = text
    .split('\n')
    // Without the address of the part that said it.
    .map((line) => line.trim().replace(/^(?:\[[^\]]*\] )+/, ''))
    .filter(Boolean);
  const isCause = (line: string) => !afterwards.test(line);
  const followed = said.slice(0, said.findLastIndex((line) => afterwards.test(line)) + 1).findLast(isCause);
  const causes = said.filter((line) => line === followed || (isCause(line) && isError.test(line)));
  const own = [...new Set(causes.length ? causes : said.slice(-1))].map((line) => line.replace(/[.!]+$/, ''));
  const last = own.at(-1);
  if (last === undefined) return '';
  const meaning = meanings.find(([words]) => words.test(last))?.[1];
  return meaning ? `${meaning} (${last}).` : `${own.slice(-mostLines).join('; ')}.`;
}

export function reasonFrom(log: string, code: number | null): MediaFailureReason {
  // The error's low byte, or on Windows the whole of it.
  if (
    code === 183 ||
    (code !== null && code >>> 0 === 0xbebbb1b7) ||
    /Invalid data found/.test(log) ||
    notOnList.test(log)
  )
    return 'invalid';
  if (log.includes('No such file or directory')) return 'not-found';
  if (log.includes('Permission denied')) return 'no-access';
  return 'failed';
}
