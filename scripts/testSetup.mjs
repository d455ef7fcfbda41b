// Runs before each file of tests that share a process with others.
import { afterAll, vi } from 'vitest';

// What one file leaves set is there for the next one: an old FFmpeg, say, which cannot do what that one asks for.
afterAll(() => {
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
});
