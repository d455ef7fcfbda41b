import { createRequire } from 'node:module';
import { vi } from 'vitest';
import type { Tool } from './findTool.ts';

/**
 * The copies that come with the app start ten times as fast as programs that need the system's libraries; that of FFmpeg is
 * of 2018 and lacks newer filters. Ends with the stubs.
 */
function useOwnCopy(tool: Tool): void {
  try {
    const copy = `@${tool}-installer/${process.platform}-${process.arch}/${tool}`;
    vi.stubEnv(`VANTORA_${tool.toUpperCase()}_PATH`, createRequire(import.meta.url).resolve(copy));
  } catch {
    // There is none for this kind of computer.
  }
}

export const useOwnProbe = () => useOwnCopy('ffprobe');
export const useOwnFfmpeg = () => useOwnCopy('ffmpeg');
