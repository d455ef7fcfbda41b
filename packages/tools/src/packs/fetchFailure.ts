/*
 * Sorts the text of a failed browser fetch into fixed kinds by pattern, so that a report carries
 * labels in place of the text itself.
 */
import { constants } from 'node:os';

/**
 * The first match wins, so the order counts: "download failed: HTTP 404" is `http`, not `network`.
 */
const details: [string, RegExp][] = [
  ['no_browser', /no browser|not installed/i],
  ['damaged', /damaged|not a zip/i],
  ['http', /\bHTTP \d{3}\b/],
  ['certificate', /certificate/i],
  ['network', /ENOTFOUND|EAI_AGAIN|ECONN|ETIMEDOUT|download failed/],
  ['space', /ENOSPC/],
  ['access', /EACCES|EPERM|EROFS|EBUSY/],
  ['libraries', /shared librar/i],
];
const places: [string, RegExp][] = [
  ['own_copy', /[\\/]cli-browser(?:[\\/]|$)/i],
  ['temp', /[\\/](?:te?mp|var\/folders)[\\/]/i],
  ['program', /[\\/](?:Applications|Program Files[^\\/]*|usr|opt)[\\/]/i],
];
const firstOf = (table: [string, RegExp][], text: string) => table.find(([, pattern]) => pattern.test(text))?.[0];

/** What a report may say of a failed fetch of the browser: kinds from fixed lists, never its words or a path. */
export function fetchFailureDetail(text: string, exitCode?: number | null) {
  // Words that only look like a code are passed over: in "EVERY try: EACCES" the first match isn't
  // in the system's table, so `EACCES` is taken.
  const errno = text.match(/\bE[A-Z\d]{2,15}\b/g)?.find((word) => word in constants.errno);
  const path = /(?:^|[\s"'`(])((?:[a-z]:\\|\/)[^"'`)\n]*)/im.exec(text)?.[1];
  return {
    detail: firstOf(details, text) ?? 'unknown',
    ...(text && { shape: /^\s+at /m.test(text) ? 'stack' : text.trim().includes('\n') ? 'lines' : 'line' }),
    ...(errno && { errno }),
    ...(Number.isSafeInteger(exitCode) && { exit_code: exitCode }),
    ...(path && { path_kind: firstOf(places, path) ?? 'other' }),
  };
}
