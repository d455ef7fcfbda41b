import { createRequire } from 'node:module';
import { vi } from 'vitest';

/**
 * The copy that comes with the app starts ten times as fast as a program that needs the system's libraries; it is of 2018 and
 * lacks newer filters. Ends with the stubs.
 */
export function useOwnFfmpeg(): void {
  try {
    const copy = `@ffmpeg-installer/${process.platform}-${process.arch}/ffmpeg`;
    vi.stubEnv('VANTORA_FFMPEG_PATH', createRequire(import.meta.url).resolve(copy));
  } catch {
    // There is none for this kind of computer.
  }
}
