import { constants, type FileHandle, open } from 'node:fs/promises';
import { dirname } from 'node:path';

import { readPlain } from './readPlain.ts';
import { retryWhileBusy, unlessMissing } from './retryWhileBusy.ts';
import { type WriteOptions, makeFolders, writeWhole } from './writeWhole.ts';

/**
 * The parsed file, or `fallback` where there is none. A damaged file fails, since who takes it for empty would write
 * the loss down with the next change.
 */
export async function readJsonOr<Fallback>(path: string, fallback: Fallback): Promise<unknown> {
  const text = await unlessMissing(retryWhileBusy(() => readPlain(path)));
  return text === undefined ? fallback : JSON.parse(text);
}

export async function writeJson(path: string, value: unknown, options?: WriteOptions): Promise<void> {
  await writeWhole(path, jsonText(value), options);
}

export function jsonText(value: unknown): string {
  return `${JSON.stringify(value, null, 2)}\n`;
}

/** A log that came with a stranger's project may be a link to any file of the person's. */
export const appending = constants.O_RDWR | constants.O_APPEND | constants.O_CREAT | (constants.O_NOFOLLOW ?? 0);

/** One call, one write at the file's end: several processes may add lines to the same file. Never through a link. */
export async function appendJsonLines(
  path: string,
  values: unknown[],
  { mode }: { mode?: number } = {},
): Promise<void> {
  if (!values.length) return;
  await makeFolders(dirname(path));
  const lines = values.map((value) => `${JSON.stringify(value)}\n`).join('');
  const file = await open(path, appending, mode);
  try {
    // A crash or a full disk has cut the last line off: the next one must not join it.
    await file.appendFile((await endsInLine(file)) ? `\n${lines}` : lines);
  } finally {
    await file.close();
  }
}

async function endsInLine(file: FileHandle): Promise<boolean> {
  const { size } = await file.stat();
  if (!size) return false;
  const { buffer, bytesRead } = await file.read(Buffer.alloc(1), 0, 1, size - 1);
  return bytesRead > 0 && buffer.toString() !== '\n';
}

/** The lines that can be read. A crash can leave half a line at the end, which must not cost the others. */
export async function readJsonLines(path: string): Promise<unknown[]> {
  const text = (await unlessMissing(readPlain(path))) ?? '';
  return text.split('\n').flatMap((line) => {
    if (!line.trim()) return [];
    try {
      return [JSON.parse(line) as unknown];
    } catch {
      return [];
    }
  });
}
