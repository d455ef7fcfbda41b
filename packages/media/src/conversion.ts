/*
 * Swaps the ending and drops the folder: `a/talk.mov` with `.mp4` gives `talk.mp4`.
 */
import { basename, extname } from 'node:path';

export function nameWithEnding(file: string, ending: string): string {
  return basename(file, extname(file)) + ending;
}
