/**
 * What `vantora render` tells the program that started it: on standard output one event a line as JSON, on standard error
 * the sentence for the person, behind a code that programs can read.
 */

/** In the order in which they come, before the first picture. */
export const PREPARATION_CODES = ['open_project', 'start_browser', 'load_film', 'mix_sound'] as const;

/** The stages of a render in the cloud, in their order. */
export type CloudEventCode = 'pack' | 'upload' | 'cloud_render' | 'download';

export type RenderEventCode =
  | 'extract_video'
  | (typeof PREPARATION_CODES)[number]
  | 'capture'
  | 'encode'
  | 'assemble'
  | CloudEventCode;

export interface RenderEvent {
  code: RenderEventCode;
  done?: number;
  total?: number;
  /** With "mix_sound": by how many decibels the film's sound was lowered to the usual loudness. */
  loweredDb?: number;
  /** Something in the film is not as it was written; for the person. */
  note?: string;
}

export const RENDER_FAILURES = [
  'disk_full',
  'source_missing',
  'IMAGE_MISSING_FROM_FRAME',
  'page_crashed',
  'no_progress',
  'broken_film',
  'browser_failed',
  'media_failed',
  'refused',
  'cloud_failed',
  'cloud_lost',
  'cloud_not_stopped',
] as const;
export type RenderFailureCode = (typeof RENDER_FAILURES)[number];

export function failureLine(code: RenderFailureCode, sentence: string): string {
  return `[${code}] ${sentence}`;
}

/** The failure that a program's error text ends with. */
export function readFailure(text: string): { code: RenderFailureCode; sentence: string } | undefined {
  for (const line of text.trimEnd().split(/\r?\n/).toReversed()) {
    const [, code, sentence] = /^\[(\w+)\] (.+)$/.exec(line) ?? [];
    const known = RENDER_FAILURES.find((name) => name === code);
    if (known && sentence !== undefined) return { code: known, sentence };
  }
  return undefined;
}

/**
 * What `vantora render --waits` reads from its standard input, one a line as JSON: films to make ready, and at last the
 * arguments of the render. `state` names what the project's files hold: what was made ready counts for the same one alone.
 */
export type ReadyLine = { state: string } & ({ film: string } | { args: string[] });
