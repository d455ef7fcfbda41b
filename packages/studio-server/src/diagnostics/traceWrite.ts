/*
 * Appends one JSON line per written HTML page, with a short content hash and the callers, when the
 * environment variable names a file.
 */
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { inSource } from '@vantora/system/reports/inSource.ts';
import { appendFileSync } from 'node:fs';

/** `VNA_WRITE_TRACE=FILE` tells who wrote which page, in the order of the writes. */
export function traceWrite(file: string, text: string): void {
  const trace = process.env.VNA_WRITE_TRACE;
  if (!trace || !file.endsWith('.html')) return;
  const line = { t: Date.now(), kind: 'write', file, hash: contentHash(text).slice(0, 8), size: text.length };
  // Drops the "Error" line and this function's own frame, leaving up to five callers.
  const frames = (new Error().stack ?? '').split('\n').slice(2, 7);
  void inSource(frames.join('\n')).then((placed) => {
    const stack = placed.split('\n').map((frame) => frame.trim());
    appendFileSync(trace, `${JSON.stringify({ ...line, stack })}\n`);
  });
}
