/** How much is too much, in one place. Sizes are bytes, times milliseconds. */

const MEGABYTE = 1024 * 1024;

export const TEXT_FILE_BYTES = 10 * MEGABYTE;
export const MEDIA_IMPORT_BYTES = 4096 * MEGABYTE;

/** One compiled page. The byte cap bounds inlined compositions and generated text, each by itself. */
export const RENDER_BUDGET = { bytes: 64 * MEGABYTE, mounts: 2_000, elements: 200_000 } as const;

export const EMBEDDED_FILE_BYTES = 20 * MEGABYTE;
export const EMBEDDED_PAGE_BYTES = 100 * MEGABYTE;

/** Pixels of one picture, whoever asks for it: as many as 16,384 by 8,192. Each takes four bytes, several times over. */
export const PICTURE_PIXELS = 2 ** 27;

/** Iterations of one loop that the reader of animation scripts unrolls. */
export const UNROLLED_ITERATIONS = 500;

export const PREVIEW_FONTS_MS = 8_000;
export const PREVIEW_FONTS_SLOW_MS = 400;
export const LOST_FONT_MS = 10 * 60_000;
export const RENDER_FONTS = { maxAttempts: 3, attemptTimeoutMs: 8_000, baseDelayMs: 150, withinMs: 15_000 } as const;

export const CAPTURE_ROOT_READY_MS = 30_000;
export const CAPTURE_SLOTS = { person: 2, agents: 1, length: 1, background: 1 } as const;

export const FFMPEG_SILENCE_MS = 60_000;
export const PROXY_CACHE_BYTES = 5 * 1024 * MEGABYTE;
/** A larger file is adopted in the background when a project's history is first opened. */
export const HISTORY_FIRST_OPEN_BYTES = 50 * MEGABYTE;

/** Seconds. A timeline at or above this length is endless (a `repeat: -1`), not a film. */
export const LONGEST_TIMELINE_SECONDS = 24 * 60 * 60;
