import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { appendFileSync } from 'node:fs';

/** `VNA_WRITE_TRACE=FILE` tells who wrote which page, in the order of the writes. */
export function traceWrite(file: string, text: string): void {
  const trace = process.env.VNA_WRITE_TRACE;
  if (!trace || !file.endsWith('.html')) return;
  const stack = (new Error().stack ?? '')
    .split('\n')
    .slice(2, 7)
    .map((line) => line.trim());
  const line = { t: Date.now(), kind: 'write', file, hash: contentHash(text).slice(0, 8), size: text.length, stack };
  appendFileSync(trace, `${JSON.stringify(line)}\n`);
}
