import { inSource } from '@vantora/system/reports/inSource.ts';
import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs';
import { dirname } from 'node:path';

const fullAtBytes = 4 * 1024 * 1024;

/** What follows "?" in an address can be a key, a code or a file's name. */
export function withoutQueries(line: string): string {
  return line.replace(/(\b[a-z][a-z0-9+.-]*:\/\/[^\s?#"'<>]*)[?#][^\s"'<>]*/gi, '$1');
}

/** With the causes that led to it; words for the person alone do not tell what went wrong. */
function describeFailure(failure: unknown): string {
  if (!(failure instanceof Error)) return String(failure);
  const own = failure.stack ?? `${failure.name}: ${failure.message}`;
  return failure.cause === undefined ? own : `${own}\nCaused by ${describeFailure(failure.cause)}`;
}

/** Its words at once, should they be the last; then all of it, with the places in the sources. */
export function logFailure(log: (line: string) => void, place: string, failure: unknown): void {
  const told = describeFailure(failure);
  const words = told.replaceAll(/\n +at .*/g, '');
  log(`[${place}] ${words}`);
  if (words !== told) void inSource(told).then((whole) => log(`[${place}] ${whole}`));
}

/**
 * Appends at once, so that the last line before a crash is there. A full log takes the place of the one before it.
 * A disk that cannot be written never stops the app.
 */
export function createLogFile(file: string, now: () => Date = () => new Date()): (line: string) => void {
  let size: number | undefined;
  return (line) => {
    const text = `${now().toISOString()} ${withoutQueries(line)}\n`;
    try {
      if (size === undefined) {
        mkdirSync(dirname(file), { recursive: true });
        size = statSync(file, { throwIfNoEntry: false })?.size ?? 0;
      }
      if (size >= fullAtBytes) {
        renameSync(file, `${file}.1`);
        size = 0;
      }
      appendFileSync(file, text, { mode: 0o600 });
      size += Buffer.byteLength(text);
    } catch {
      size = undefined;
    }
  };
}
