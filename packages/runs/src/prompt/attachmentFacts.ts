import { probe } from '@vantora/ffmpeg/probe.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import { openPicture } from '@vantora/system/pictures/openPicture.ts';
import { extname, join } from 'node:path';

import { showSeconds } from './numbers.ts';
import { quote } from './quote.ts';

const pictures = new Set(['.jpg', '.jpeg', '.png', '.webp', '.avif', '.gif', '.svg', '.tif', '.tiff']);
const media = new Set([
  '.mp4',
  '.mov',
  '.m4v',
  '.webm',
  '.mkv',
  '.avi',
  '.mp3',
  '.m4a',
  '.wav',
  '.aac',
  '.ogg',
  '.flac',
]);
/** More are named alone: whoever hands over a folder wants an answer, not a list. */
const mostRead = 24;
/** The request waits for it. */
const longestMs = 1500;

/** Files that came with a request, each with what a layout needs to know of it: the size as it is shown, the length. */
export async function describeFiles(project: Folder, files: readonly ProjectPath[]): Promise<string[]> {
  const signal = timeLimit(longestMs);
  return Promise.all(
    files.map(async (file, place) => {
      // What cannot be read, or not in time, is named alone: the agent can look for itself.
      const facts = place < mostRead ? await factsOf(join(project, file), signal).catch(() => '') : '';
      return facts ? `${quote(file)} (${facts})` : quote(file);
    }),
  );
}

async function factsOf(file: string, signal: AbortSignal): Promise<string> {
  const ending = extname(file).toLowerCase();
  if (pictures.has(ending)) {
    const { autoOrient } = await (await openPicture(file)).metadata();
    return shape(autoOrient);
  }
  if (!media.has(ending)) return '';
  const { audio, seconds, video } = await probe(file, signal);
  return [video && shape(video), seconds && showSeconds(seconds), video && (audio ? 'with sound' : 'silent')]
    .filter(Boolean)
    .join(', ');
}

function shape({ height, width }: { height: number; width: number }): string {
  const way = width > height ? 'wide' : width < height ? 'upright' : 'square';
  return `${width} x ${height}, ${way}`;
}
