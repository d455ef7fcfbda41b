/*
 * Brings the library films that a message refers to into the project, each in its own folder with
 * a JSON record of its story, and returns the text that tells the agent where they are. The films
 * are handled one after another: check the folder, look for a record that fits, and only without
 * one find the video, fetch it and write the record. The record doubles as the mark of a finished
 * copy, so it has to be written after the film. Without a film among the attachments the text is
 * empty.
 */
import type { Attachment } from '@vantora/studio-contracts/chat/attachment.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { insideProject, readInside, replaceUnder, writeInside } from '@vantora/system/files/insideProject.ts';
import { download } from '@vantora/system/http/download.ts';
import { numberOf, parseObject, textOf } from '@vantora/agents/parsers/parser.ts';
import { rounded } from '@vantora/runs/prompt/numbers.ts';
import { quote } from '@vantora/runs/prompt/quote.ts';
import { copyFile } from 'node:fs/promises';

import type { LibraryVideo } from './libraryVideos.ts';
import { momentFolders } from './momentFolders.ts';

interface FilmParts {
  readVideos: () => Promise<{ videos: LibraryVideo[] }>;
  /** Films that ship with the app lie here. */
  publicFolder: Folder;
  signal: AbortSignal;
}

/**
 * A stretch of this length or less between two Moments isn't listed as a gap.
 */
const shortestGap: Seconds = 0.25;
const downloadLimits = { timeoutMs: 120_000, maxBytes: 500 * 1024 * 1024 };

/** The film as a story, within the stretch that the person has picked. `folders`: of the Moments whose code is here. */
function beatsOf({ moments }: LibraryVideo, folders: ReadonlyMap<string, ProjectPath>, from = 0, to = Infinity) {
  const beats: object[] = [];
  // How far the story is covered so far. A gap runs from here to the start of the next Moment that
  // is kept.
  let cursor = from;
  const addGap = (end: Seconds) => {
    const note = 'no Moment was cut from this stretch: measure it in the film';
    if (end - cursor > shortestGap) beats.push({ start: rounded(cursor), end: rounded(end), moment: null, note });
  };
  for (const { id, title, role, startMs, endMs } of moments) {
    const [start, end] = [startMs / 1000, endMs / 1000];
    // A Moment stays when at least half of it lies in the picked stretch. With a stretch from 8s
    // on, a Moment from 4s to 10s has 2 of its 6 seconds inside and is left out; from 6s on it has
    // 4 and stays, with its full times.
    if (Math.min(end, to) - Math.max(start, from) < (end - start) / 2) continue;
    addGap(start);
    const folder = folders.get(id);
    const code = folder ? { folder } : { note: 'this Moment is not on the wall: measure it in the film' };
    beats.push({ start: rounded(start), end: rounded(end), moment: id, name: title, job: role, ...code });
    // A Moment may end before the one ahead of it does, and the cursor must not move back, or
    // covered time would be listed as a gap.
    cursor = Math.max(cursor, end);
  }
  // Without a picked end `to` is infinite, and no closing gap can be given.
  if (Number.isFinite(to)) addGap(to);
  return beats;
}

/** Copies the library's films that a request names into the project, and tells the agent of them. */
export async function filmReferences(
  project: Folder,
  attachments: readonly Attachment[],
  parts: FilmParts,
): Promise<string> {
  const films = attachments.filter(({ kind }) => kind === 'film');
  if (!films.length) return '';
  const folders = momentFolders(attachments);
  const lines: string[] = [];
  for (const film of films) lines.push(await copyFilm(project, film, folders, parts));
  return [
    "Selected video references (paths from this project's folder):",
    ...lines,
    'Use the moment-film skill (§1b, Videos in the message): read what the person wants from these videos, then make one film in index.html and compositions/. Read the reference folders; never change them.',
  ].join('\n');
}

async function copyFilm(project: Folder, reference: Attachment, folders: Map<string, ProjectPath>, parts: FilmParts) {
  const { film, name, path } = reference;
  const [id, from, to] = [textOf(film?.id), numberOf(film?.from), numberOf(film?.to)];
  // Both ends are needed for a stretch. They are compared with undefined, so a start at 0 counts.
  const range = from !== undefined && to !== undefined ? [from, to] : undefined;
  await insideProject(project, path).catch((cause: unknown) => {
    throw new Refusal("This video's folder is outside the project.", { cause });
  });
  const [file, record] = [`${path}/video.mp4`, `${path}/video.json`];
  // The record is written last: a folder that has this one is whole, and a request can be sent again.
  const known = parseObject(await readInside(project, record).then(String, () => ''));
  let title = textOf(known?.title);
  // The ranges are compared as text, since an array parsed from JSON is never the same object: [3,
  // 8] gives "3,8" on both sides. Without a range both give "undefined", because JSON leaves the
  // key out.
  if (known?.id !== id || String(known.range) !== String(range)) {
    const video = (await parts.readVideos()).videos.find((one) => one.id === id);
    if (!video?.videoUrl)
      throw new Refusal(`The video “${name ?? id}” can't be read from the library now. Add it again.`);
    // A record for another film, or for another stretch of this one, is left as it is, and the
    // person has to add the video again.
    if (known) throw new Refusal(`The folder ${path} holds another video already. Add “${name ?? id}” again.`);
    const address = video.videoUrl;
    await replaceUnder(project, file, (temporary) => fetchFilm(address, temporary, parts));
    const told = { id, title: video.title, post: video.postUrl, tags: video.tags, range, file: 'video.mp4' };
    await writeInside(project, record, JSON.stringify({ ...told, beats: beatsOf(video, folders, from, to) }, null, 1));
    title = video.title;
  }
  const [stretch, within] = range ? [` (${rounded(from!)}s to ${rounded(to!)}s)`, ' inside that stretch'] : ['', ''];
  return `- ${quote(name ?? title)}${stretch}, the video card above: the film ${quote(file)}; its story beat by beat${within}, with each beat's Moment folder, ${quote(record)}. The film is the source's footage: watch it, never use its shots in this film.`;
}

async function fetchFilm(address: string, file: string, { publicFolder, signal }: FilmParts): Promise<void> {
  // An address with a leading slash is a film that ships with the app. The slash is cut off, so
  // "/films/a.mp4" is looked up as "films/a.mp4" within the public folder.
  if (address.startsWith('/')) {
    const shipped = await insideProject(publicFolder, address.slice(1)).catch((cause: unknown) => {
      throw new Refusal("This video's file is outside the app.", { cause });
    });
    return copyFile(shipped, file);
  }
  await download(address, file, { ...downloadLimits, signal }).catch((cause: Error) => {
    // When the turn was stopped, its own reason is thrown, not a sentence about a failed download.
    signal.throwIfAborted();
    // Picks the status out of the error's message: " answered 404 " becomes "(HTTP 404)". Other
    // failures go without it.
    const status = / answered (\d+) /.exec(cause.message)?.[1];
    throw new Refusal(`The video could not be downloaded${status ? ` (HTTP ${status})` : ''}.`, { cause });
  });
}
