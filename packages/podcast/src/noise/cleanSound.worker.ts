/** Takes what is no voice out of sound. */
import openLibrary from '@echogarden/rnnoise-wasm/rnnoise.js';
import { answerRequests } from '@vantora/system/process/workerThread.ts';
import { fileURLToPath } from 'node:url';
import { channels } from './soundFormat.ts';

const library = openLibrary({
  locateFile: (name) => fileURLToPath(import.meta.resolve(`@echogarden/rnnoise-wasm/${name}`)),
});
library.catch(() => {}); // each request is told why

/** The library's own measure of loudness. */
const full = 32_768;

answerRequests(async (sound: Float32Array, { signal }): Promise<Float32Array> => {
  const noise = await library;
  const size = noise._rnnoise_get_frame_size();
  const place = noise._malloc(size * Float32Array.BYTES_PER_ELEMENT);
  const clean = new Float32Array(sound.length);
  const length = sound.length / channels;
  try {
    for (let channel = 0; channel < channels; channel++) {
      const state = noise._rnnoise_create(0);
      // What comes out is the frame before.
      for (let from = 0; from < length + size; from += size) {
        const frame = noise.HEAPF32.subarray(place / 4, place / 4 + size);
        for (let at = 0; at < size; at++) frame[at] = (sound[(from + at) * channels + channel] ?? 0) * full;
        noise._rnnoise_process_frame(state, place, place);
        for (let at = 0; at < size; at++) {
          const target = from - size + at;
          if (target >= 0 && target < length) clean[target * channels + channel] = frame[at]! / full;
        }
      }
      noise._rnnoise_destroy(state);
      // The thread hears only in between that nobody waits any more.
      await new Promise((rest) => setImmediate(rest));
      signal.throwIfAborted();
    }
  } finally {
    noise._free(place);
  }
  return clean;
});
