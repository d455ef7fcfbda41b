import { createHash } from 'node:crypto';
import {
  appendFileSync,
  closeSync,
  fstatSync,
  ftruncateSync,
  openSync,
  readSync,
  readdirSync,
  renameSync,
  rmSync,
} from 'node:fs';
import { basename, dirname, join } from 'node:path';

import type { Listing, WalkFinds } from './walkMessages.ts';

type Line = [path: string, m: number, i: number, kids: string[], listed: 0 | [keyof WalkFinds, string[]], n: number];

const chunkBytes = 1024 * 1024;
const batchBytes = 256 * 1024;
const lineBreak = 10;

/**
 * What each folder held when it was last read, a line for each; the last line of a folder counts. Only the places of the
 * lines are in memory: a home folder has hundreds of thousands of folders.
 */
export function openWalkCache(file: string, rulesKey: string) {
  const header = `${JSON.stringify({ v: 3, rules: createHash('sha1').update(rulesKey).digest('hex') })}\n`;
  for (const name of readdirSync(dirname(file))) {
    if (name.startsWith(`${basename(file)}.`) && name.endsWith('.tmp')) rmSync(join(dirname(file), name));
  }
  let descriptor = openSync(file, 'a+');
  /** Twice the offset of a folder's line, plus one once this walk has come by. */
  let index = new Map<string, number>();
  let end = 0;
  let lines = 0;
  let queue = '';

  function flush() {
    if (queue) appendFileSync(descriptor, queue);
    queue = '';
  }

  function load() {
    for (const { text, at, next } of linesOf(descriptor)) {
      if (at === 0 && `${text}\n` !== header) break;
      const path = at > 0 ? parseLine(text)?.[0] : undefined;
      if (path !== undefined) index.set(path, at * 2);
      lines += Number(at > 0);
      end = next;
    }
    ftruncateSync(descriptor, end); // a kill can leave half a line
    if (end > 0) return;
    appendFileSync(descriptor, header);
    end = Buffer.byteLength(header);
  }

  /** Writes the file anew with only the lines that count. */
  function compact() {
    const temporary = `${file}.${process.pid}.tmp`;
    const next = new Map<string, number>();
    let [piece, size] = [header, Buffer.byteLength(header)];
    for (const line of linesOf(descriptor)) {
      const path = parseLine(line.text)?.[0];
      const entry = path === undefined ? undefined : index.get(path);
      if (entry === undefined || Math.floor(entry / 2) !== line.at) continue;
      next.set(path!, size * 2 + (entry % 2));
      size += line.next - line.at;
      piece += `${line.text}\n`;
      if (piece.length <= batchBytes) continue;
      appendFileSync(temporary, piece);
      piece = '';
    }
    appendFileSync(temporary, piece);
    closeSync(descriptor);
    renameSync(temporary, file);
    descriptor = openSync(file, 'a+');
    [index, end, lines] = [next, size, next.size];
  }

  try {
    load();
  } catch (failure) {
    closeSync(descriptor);
    throw failure;
  }

  return {
    file,
    rulesKey,
    has: (path: string) => index.has(path),

    read(path: string): Listing | undefined {
      const entry = index.get(path);
      if (entry === undefined) return undefined;
      const at = Math.floor(entry / 2);
      const line = parseLine(lineAt(descriptor, at));
      if (line?.[0] !== path) return undefined;
      index.set(path, at * 2 + 1);
      const [, m, i, kids, listed, n] = line;
      return { kids, stamps: [m, i, n], ...(listed && { listed: { kind: listed[0], names: listed[1] } }) };
    },

    append(path: string, { kids, listed, stamps: [m, i, n] }: Listing): void {
      const line: Line = [path, m, i, kids, listed ? [listed.kind, listed.names] : 0, n];
      const text = `${JSON.stringify(line)}\n`;
      index.set(path, end * 2 + 1);
      end += Buffer.byteLength(text);
      lines++;
      queue += text;
      if (queue.length <= batchBytes) return;
      try {
        flush();
      } catch {
        // The walk goes on without it, and its end tells why.
      }
    },

    /** After a walk. One that came everywhere shows which folders are gone. */
    finish(wasWhole: boolean): void {
      flush();
      for (const [path, entry] of index) {
        if (entry % 2) index.set(path, entry - 1);
        else if (wasWhole) index.delete(path);
      }
      if (lines > index.size * 1.25) compact();
    },

    close: () => closeSync(descriptor),
  };
}

export type WalkCache = ReturnType<typeof openWalkCache>;

function parseLine(text: string): Line | undefined {
  try {
    const line: unknown = JSON.parse(text);
    const isLine = Array.isArray(line) && line.length === 6 && typeof line[0] === 'string' && Array.isArray(line[3]);
    return isLine ? (line as Line) : undefined;
  } catch {
    return undefined;
  }
}

/** The whole lines of the file as it is now, with where each begins and where the next does. */
function* linesOf(descriptor: number): Generator<{ text: string; at: number; next: number }> {
  const { size } = fstatSync(descriptor);
  let rest = Buffer.alloc(0);
  for (let read = 0, at = 0; read < size;) {
    const chunk = Buffer.allocUnsafe(Math.min(chunkBytes, size - read));
    const length = readSync(descriptor, chunk, 0, chunk.length, read);
    if (length === 0) return;
    read += length;
    rest = Buffer.concat([rest, chunk.subarray(0, length)]);
    for (let stop = rest.indexOf(lineBreak); stop >= 0; stop = rest.indexOf(lineBreak)) {
      yield { text: rest.toString('utf8', 0, stop), at, next: at + stop + 1 };
      at += stop + 1;
      rest = rest.subarray(stop + 1);
    }
  }
}

function lineAt(descriptor: number, at: number): string {
  for (let size = 1024; ; size *= 8) {
    const buffer = Buffer.allocUnsafe(size);
    const bytes = buffer.subarray(0, readSync(descriptor, buffer, 0, size, at));
    const stop = bytes.indexOf(lineBreak);
    if (stop >= 0 || bytes.length < size) return bytes.toString('utf8', 0, Math.max(stop, 0));
  }
}
