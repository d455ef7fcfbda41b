import { createRequire } from 'node:module';

import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { findProgram } from '@vantora/system/process/findProgram.ts';

export type Tool = 'ffmpeg' | 'ffprobe';

const variables = { ffmpeg: 'VANTORA_FFMPEG_PATH', ffprobe: 'VANTORA_FFPROBE_PATH' };
const found = new Map<string, string>();

/** The program's path: the one that is set, else the computer's own, else the copy that comes with the app. */
export function findTool(tool: Tool, env: NodeJS.ProcessEnv = process.env): string {
  const set = env[variables[tool]];
  const key = `${tool}:${set ?? ''}:${env.PATH}`;
  const known = found.get(key);
  if (known) return known;
  const path = set ? findProgram(set, env) : (findProgram(tool, env) ?? ownCopy(tool));
  if (!path) {
    throw new Refusal(
      set
        ? `${variables[tool]} names ${set}, which is not a program. Correct it, then start Vantora again.`
        : `Vantora needs ${tool} for this, and it is not on this computer. Install FFmpeg, then try again.`,
    );
  }
  found.set(key, path);
  return path;
}

function ownCopy(tool: Tool): string | undefined {
  const file = process.platform === 'win32' ? `${tool}.exe` : tool;
  try {
    const path = createRequire(import.meta.url).resolve(
      `@${tool}-installer/${process.platform}-${process.arch}/${file}`,
    );
    return findProgram(path.replace('app.asar', 'app.asar.unpacked'));
  } catch {
    return undefined; // there is none for this kind of computer
  }
}
