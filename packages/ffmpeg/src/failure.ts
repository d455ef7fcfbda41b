/**
 * `missing`: the program is not there. `silent`: it stood still. `invalid`, `not-found`, `no-access`: what it says of
 * the file. `failed`: anything else.
 */
export type MediaFailureReason = 'missing' | 'silent' | 'invalid' | 'not-found' | 'no-access' | 'failed';

/** A run of FFmpeg or ffprobe went wrong. The message holds the program's own words. */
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

/** The last line that says something, without the address of the part that said it. */
export function lastWords(log: string): string {
  if (notOnList.test(log)) return 'It holds no picture or sound of its own.';
  const lines = log
    .split('\n')
    .map((line) => line.replace(/^(\[[^\]]*\] )+/, '').trim())
    .filter((line) => line && !/^(Conversion failed!|Error opening output files?:|Last message repeated)/.test(line));
  return lines.at(-1) ?? '';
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
