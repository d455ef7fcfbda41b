import { createRequire } from 'node:module';
import { vi } from 'vitest';

/** The copy that comes with the app starts ten times as fast as one that needs the system's libraries. Ends with the stubs. */
export function useOwnProbe(): void {
  try {
    const copy = `@ffprobe-installer/${process.platform}-${process.arch}/ffprobe`;
    vi.stubEnv('VANTORA_FFPROBE_PATH', createRequire(import.meta.url).resolve(copy));
  } catch {
    // There is none for this kind of computer.
  }
}
