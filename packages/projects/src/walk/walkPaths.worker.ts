/*
 * Sums file sizes below each path with a stack instead of recursion, and answers in the order
 * asked.
 */
import { answerRequests } from '@vantora/system/process/workerThread.ts';
import { lstatSync, readdirSync } from 'node:fs';
import { join } from 'node:path';

import type { Measure, WalkPathsRequest } from './walkPaths.ts';

function measure(path: string, cap: number): Measure {
  const total = { bytes: 0, files: 0, capped: false };
  const waiting = [path];
  for (let entry = waiting.pop(); entry !== undefined; entry = waiting.pop()) {
    // Checked only while an entry is left: with a cap of 2, two files alone are not capped, but a
    // further entry, even an empty folder, makes them so.
    if (total.files >= cap) return { ...total, capped: true };
    try {
      // Describes a link itself, so the walk cannot circle through one.
      const facts = lstatSync(entry);
      if (facts.isDirectory()) for (const name of readdirSync(entry)) waiting.push(join(entry, name));
      if (!facts.isFile()) continue;
      total.bytes += facts.size;
      total.files++;
    } catch {
      // What cannot be read takes no room that the person could free.
    }
  }
  return total;
}

answerRequests(async ({ paths, cap }: WalkPathsRequest) => paths.map((path) => measure(path, cap)));
