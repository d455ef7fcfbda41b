/*
 * Puts the end of a render tool into one sentence for the person, with the facts that reports
 * need. `toolFailure` has the error text read for a known code and picks the sentence by it,
 * handing full disks and missing images to their own functions. Without a known code it falls back
 * on the raw text, then on the signal or exit code. Apart from `toolFailure`, the functions work
 * on text and numbers alone and can be tried without a render.
 */
import { readFailure } from '@vantora/studio-contracts/exports/toolLines.ts';
import { RenderFailed, type FailureFacts } from './renderFailed.ts';
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';

export interface ToolEnd {
  code: number | null;
  signal: string | null;
  /** The last part of its error text. */
  errors: string;
}

export interface DiskFacts {
  /** Bytes free on the disk of the output when the export started. */
  freeAtStart?: number;
  /** What the export itself had written; others fill disks as well. */
  written?: number;
  /**
   * In percent, 0 to 100.
   */
  progress: number;
}

/** Why the tool ended without a film, in one sentence that says what to do. */
export function toolFailure({ code, signal, errors }: ToolEnd, disk: DiskFacts): RenderFailed {
  const told = readFailure(errors);
  const facts: FailureFacts = { kind: 'cli', exitCode: code, signal, ...(told && { cliCode: told.code }) };
  if (!told) {
    // The tool gave no code of its own, but the system's words for a full disk may still stand in
    // the text.
    if (/\bENOSPC\b|No space left on device/i.test(errors)) return new RenderFailed(diskFilledWords(disk), facts);
    const end = signal ? `The render was stopped (${signal}).` : `The render exited with code ${code}.`;
    return new RenderFailed(`${end} Try again; if it keeps happening, the export logs say more.`, facts);
  }
  const { sentence } = told;
  // There is no default: under strict null checks, a code added to the type fails to compile until
  // it has a case here.
  switch (told.code) {
    case 'disk_full':
      // A tool that refused to begin names the room it wants itself. An estimate from progress
      // would have nothing to go on.
      return new RenderFailed(isTemporaryRoom(errors) ? sentence : diskFilledWords(disk), facts);
    case 'IMAGE_MISSING_FROM_FRAME':
      return new RenderFailed(imageMissingSentence(errors), facts);
    case 'source_missing': {
      // The tool has one code for scenes and other sources, so the start of its sentence tells
      // them apart. A change of that wording would lose the `scene_missing` fault.
      const isScene = sentence.startsWith('The scene ');
      const wayOut = isScene ? 'Write it anew or take it out of the film' : 'Put it back or replace it';
      return new RenderFailed(`${sentence} ${wayOut}, then export again.`, {
        ...facts,
        ...(isScene && { fault: 'scene_missing' }),
      });
    }
    case 'broken_film':
      return new RenderFailed(sentence, {
        ...facts,
        fault: sentence.endsWith(' is empty.') ? 'scene_empty' : 'script',
      });
    case 'no_progress':
      return new RenderFailed(
        'The export stopped making progress, so Vantora ended it. Try again; if it keeps happening on a long video, export it in shorter parts.',
        facts,
      );
    case 'media_failed':
      return new RenderFailed(
        `A video or sound of the film could not be worked on. ${sentence} Check that its files play, then export again.`,
        facts,
      );
    case 'refused':
    case 'cloud_failed':
    case 'cloud_lost':
    case 'cloud_not_stopped':
      return new RenderFailed(sentence, facts);
    case 'page_crashed':
    case 'browser_failed':
      // A sentence that already ends in a full stop or exclamation mark stands as it is; any other
      // gets its stop and the advice to try again.
      return new RenderFailed(/[.!]$/.test(sentence) ? sentence : `${sentence}. Try exporting again.`, facts);
  }
}

/** The tool refused to begin for want of temporary room: fewer workers may fit. */
export function isTemporaryRoom(errors: string): boolean {
  return readFailure(errors)?.code === 'disk_full' && /needs about [\d.]+ GB of temporary space/.test(errors);
}

/**
 * Without a count of what was written, the export is taken to have used all that was free.
 */
export function diskFilledWords({ freeAtStart, progress, written = freeAtStart }: DiskFacts): string {
  if (freeAtStart === undefined)
    return 'The disk filled up while the video was being made. Free up space and try again.';
  // Rounded down, so as not to promise more room than there was.
  const free = fileSize(freeAtStart, Math.floor);
  // Below 5% the estimate would be too wild, and at 0 it would divide by zero; 0 here means
  // unknown.
  const needed = progress >= 5 ? ((written ?? 0) * 100) / progress : 0;
  // With 12 GB free, a need below 12.6 GB doesn't explain a full disk, so no figure is named that
  // would seem to contradict the free space.
  if (needed < freeAtStart * 1.05)
    return `The disk filled up. ${free} was free when the export started. Free up space or export a shorter part.`;
  return `The disk filled up at ${Math.round(progress)}%. This export needs about ${fileSize(needed)}; ${free} was free. Free up space or export a shorter part.`;
}

/** From the tool's "Frame 12 shows <addresses>, which failed to load, so the render stopped". */
export function imageMissingSentence(output: string): string {
  // Output that doesn't match leaves `list` empty and `how` undefined, which ends in "An image did
  // not load in time".
  const [, list = '', how] =
    /Frame \d+ shows (.+?), which (failed to load|did not load in time), so the render stopped/.exec(output) ?? [];
  // Names may hold commas themselves, so the list is split only before a scheme:
  // `project:/a,%20b.png, project:/c.png` gives "a, b.png" and "c.png".
  const names = list
    .split(/, (?=[a-z][a-z\d+.-]*:)/i)
    .filter((address) => !address.startsWith('data:'))
    .map(fileNameOf)
    .filter(Boolean);
  const more = names.length - 1;
  const others = more > 0 ? ` and ${more} more image${more > 1 ? 's' : ''}` : '';
  const subject = names.length ? `The image "${names[0]}"${others}` : 'An image';
  const them = more > 0 ? 'them' : 'it';
  return how === 'failed to load'
    ? `${subject} could not be loaded, so the export stopped instead of making a video with ${them} missing. Check that the file exists and opens, or replace it, then export again.`
    : `${subject} did not load in time, so the export stopped instead of making a video with ${them} missing. Try exporting again; if it keeps happening, check that the image opens or replace it.`;
}

function fileNameOf(address: string): string {
  // The query goes first, as it may hold slashes. Decoding comes last, so an encoded slash doesn't
  // cut the name.
  const path = address.replace(/[?#].*$/, '');
  const name = path.slice(path.lastIndexOf('/') + 1);
  try {
    return decodeURIComponent(name);
  } catch {
    // A name such as `100%.png` is no valid encoding and makes the decoder throw; it is shown as
    // written.
    return name;
  }
}
