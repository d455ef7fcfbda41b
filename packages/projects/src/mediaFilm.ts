/*
 * Turns media files into the clips and elements of a film's page. `copyMediaInto` brings outside
 * files into a project's assets folder and answers their clips, while `pageOfMedia` starts from
 * files that already lie in the project. Both read a recording's facts first and let `clipOf`
 * decide its kind, length and sound. `filmOfMedia` then places the clips in time and on tracks, in
 * the order in which they are given.
 */
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { MediaKind } from '@vantora/studio-contracts/media/mediaRecord.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { COMPOSITION_ATTRIBUTES } from '@vantora/core/contract/names.ts';
import { parseComposition } from '@vantora/core/contract/parseComposition.ts';
import { blankPage } from '@vantora/core/source/blankPage.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { insideProject, readInside } from '@vantora/system/files/insideProject.ts';
import { MediaFailure } from '@vantora/ffmpeg/failure.ts';
import { probe, type MediaFacts } from '@vantora/ffmpeg/probe.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import { cloneCopy } from '@vantora/system/files/cloneCopy.ts';
import { markFailure } from '@vantora/system/reports/markFailure.ts';
import { copyForPages } from '@vantora/media/copyForPages.ts';
import { unreadable } from '@vantora/system/files/unreadable.ts';
import { access, constants, mkdir, mkdtemp, rename, rm, stat } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';

import { folderNameFrom, freeName, takenBy } from './projectNames.ts';

export interface MediaClip {
  kind: MediaKind;
  /** Relative to the project. */
  path: string;
  label: string;
  seconds: Seconds;
  /**
   * True also for a video or sound whose facts could not be read in time, as a guess.
   */
  hasSound: boolean;
  width?: number;
  height?: number;
}

/** How long a picture stands that has no length of its own. */
const stillSeconds = 5;

/** Copies media into a new project, as pages can show them, and tells what each file brings; what is no media is only copied. */
export async function copyMediaInto(project: string, files: readonly string[]): Promise<MediaClip[]> {
  const names: string[] = [];
  const clips: MediaClip[] = [];
  // Lies inside the project so that a converted file can be renamed into place without crossing to
  // another drive.
  const room = await mkdtemp(join(project, '.converted-'));
  for (const file of files) {
    await access(file, constants.R_OK).catch((failure: unknown) => {
      throw unreadable(file, failure);
    });
    if (!(await stat(file)).isFile()) throw new Refusal(`“${basename(file)}” is a folder. Choose the files in it.`);
    // Read before converting, so a recording that cannot be read is refused before any work is
    // spent on it.
    const given = await readFacts(file);
    const converted = await copyForPages(file, room);
    const label = folderNameFrom(basename(file, extname(file))) || 'Media';
    // Names are compared without their extensions, so a picture and a video that share a label
    // still get different names.
    names.push(freeName(label, takenBy(names)));
    const path = `assets/${names.at(-1)}${extname(converted ?? file).toLowerCase()}`;
    // A converted file is probed again, since its facts may differ from those of the file it came
    // from.
    const facts = converted ? await readFacts(converted) : given;
    await mkdir(join(project, 'assets'), { recursive: true });
    // A converted file is the app's own and may be moved; the person's file must stay where it is,
    // so it is copied.
    await (converted ? rename : cloneCopy)(converted ?? file, join(project, path));
    clips.push(...clipOf(path, label, facts));
  }
  await rm(room, { recursive: true });
  return clips;
}

/** The page of a blank film once it shows these files of its project; nothing where the film has begun already. */
export async function pageOfMedia(project: Folder, name: string, paths: readonly ProjectPath[]) {
  const page = parseComposition(String(await readInside(project, FILM_PAGE)));
  // A page without a composition element gives `undefined` here, which is not 0 either, so it is
  // left alone like one that already has children.
  if (page.querySelector(`[${COMPOSITION_ATTRIBUTES.compositionId}]`)?.children.length !== 0) return undefined;
  const clips = await Promise.all(
    paths.map(async (path) => {
      const facts = await readFacts(await insideProject(project, path));
      return clipOf(path, folderNameFrom(basename(path, extname(path))) || 'Media', facts);
    }),
  );
  const film = filmOfMedia(clips.flat());
  return film.elements.length ? blankPage({ name, ...film }) : undefined;
}

/** Nothing for what is no recording, and for one on a drive too slow to judge it. */
async function readFacts(file: string): Promise<MediaFacts | undefined> {
  const kind = kindOf(file);
  if (kind !== 'video' && kind !== 'audio') return undefined;
  // Once these 15 seconds are over, a failure counts as no facts, not as a bad file, and `clipOf`
  // falls back on its defaults.
  const limit = timeLimit(15_000);
  return probe(file, limit).catch((failure: unknown) => {
    if (limit.aborted) return undefined;
    // This failure is passed on as it is, so that the person isn't told to convert a file that may
    // be fine.
    if (failure instanceof MediaFailure && failure.reason === 'missing')
      throw markFailure(failure, { stage: 'validate', reason: 'spawn' });
    const sentence = `“${basename(file)}” can't be read as ${kind === 'video' ? 'a video' : 'sound'}. Choose another file, or convert it first.`;
    throw markFailure(new Refusal(sentence, { cause: failure }), { stage: 'validate', reason: 'unreadable' });
  });
}

/**
 * Answers a list of one clip or none, so that callers can spread or flatten it and files that are
 * no media drop out.
 */
function clipOf(path: ProjectPath, label: string, facts: MediaFacts | undefined): MediaClip[] {
  const named = kindOf(path);
  if (named !== 'image' && named !== 'video' && named !== 'audio') return [];
  if (!facts) return [{ kind: named, path, label, seconds: stillSeconds, hasSound: named !== 'image' }];
  // A sound recording can come in a container for videos.
  const kind = named === 'video' && !facts.video && facts.audio ? 'audio' : named;
  const seconds = roundSeconds(facts.seconds ?? stillSeconds);
  // Only videos carry a size, so a picture never decides the size of the film.
  const size = kind === 'video' && facts.video ? { width: facts.video.width, height: facts.video.height } : {};
  return [{ kind, path, label, seconds, hasSound: facts.audio !== null, ...size }];
}

/** Videos follow each other on the first track; everything else begins with the film, each on a track of its own. */
export function filmOfMedia(clips: readonly MediaClip[]): {
  elements: string[];
  duration?: Seconds;
  width?: number;
  height?: number;
} {
  // A video of 4 seconds, a picture of 5 and a video of 3 start at 0, 0 and 4, on tracks 0, 1 and
  // 0. The videos end at 7, which is later than the picture's 5, so the film lasts 7 seconds.
  let videosEnd = 0;
  let nextTrack = 1;
  let end = 0;
  const ids: string[] = [];
  const elements = clips.map(({ kind, path, label, seconds, hasSound }) => {
    const start = kind === 'video' ? videosEnd : 0;
    const track = kind === 'video' ? 0 : nextTrack++;
    // Rounded at each step, so that sums such as 0.1 + 0.2 don't write long fractions into the
    // page.
    if (kind === 'video') videosEnd = roundSeconds(videosEnd + seconds);
    end = Math.max(end, roundSeconds(start + seconds));
    const id = freeId(label, ids);
    ids.push(id);
    const attributes: Record<string, string | number | boolean> = {
      id,
      class: 'clip',
      src: path.split('/').map(encodeURIComponent).join('/'),
      'data-label': label,
      'data-start': start,
      'data-duration': seconds,
      'data-track-index': track,
      'data-track-kind': kind === 'image' ? 'video' : kind,
    };
    if (kind === 'video') Object.assign(attributes, { 'data-has-audio': hasSound, playsinline: '' });
    if (kind === 'audio') attributes['data-volume'] = 1;
    if (kind === 'image') attributes.alt = '';
    const written = Object.entries(attributes).map(([name, value]) => `${name}="${escapeAttribute(String(value))}"`);
    return kind === 'image' ? `<img ${written.join(' ')} />` : `<${kind} ${written.join(' ')}></${kind}>`;
  });
  // The first clip with a usable size sets that of the film. Without one, width and height are
  // left out of the answer.
  const first = clips.find(({ width, height }) => width && height);
  return {
    elements,
    ...(end > 0 && { duration: end }),
    // Encoders take even sizes only.
    ...(first && { width: even(first.width!), height: even(first.height!) }),
  };
}

/**
 * Makes an id of lowercase letters, digits and hyphens that starts with a letter: "2024 Trip!"
 * becomes "trip", and "Été 2" becomes "e-te-2", because the split-off accents turn into hyphens
 * too. A label with nothing left, such as "123", becomes "clip".
 */
function freeId(label: string, taken: string[]): string {
  const plain = label
    .toLowerCase()
    .normalize('NFKD')
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^[-\d]+|-+$/g, '');
  // The space in a candidate becomes a hyphen both in the check and in the answer, so the id that
  // is compared is the one that gets written.
  return freeName(plain || 'clip', (id) => taken.includes(id.replace(' ', '-')), false).replace(' ', '-');
}

/**
 * The ampersand goes first; otherwise those of the entities written after it would be escaped
 * again.
 */
const escapeAttribute = (text: string) => text.replace(/&/g, '&amp;').replace(/"/g, '&quot;').replace(/</g, '&lt;');
/**
 * To whole milliseconds: 1.23456 becomes 1.235.
 */
const roundSeconds = (seconds: number) => Math.round(seconds * 1000) / 1000;
/**
 * An odd size goes up to the next even one, 853 to 854, and nothing falls below 2.
 */
const even = (pixels: number) => Math.max(2, Math.round(pixels / 2) * 2);
