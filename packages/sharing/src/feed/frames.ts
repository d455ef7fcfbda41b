import type { Folder } from '@vantora/studio-contracts/units.ts';
import { insideProject, removeInside, writeInside } from '@vantora/system/files/insideProject.ts';
import { unlessMissing } from '@vantora/system/files/retryWhileBusy.ts';
import { readBody, request } from '@vantora/system/http/request.ts';
import { constants, open, readdir, realpath, stat } from 'node:fs/promises';
import { join, parse } from 'node:path';
import { isWebPage } from '../links/webPage.ts';
import type { FeedbackItem } from './feedbackItem.ts';

const folder = '.vantora/review-frames';
const frameForm = /^\.vantora\/review-frames\/[\w-]{1,128}\.jpg$/;
const largestBytes = 8 * 2 ** 20;
const longestMs = 30_000;

const pathFor = (id: string) => `${folder}/${id}.jpg`;
export const isFramePath = (path: string): boolean => frameForm.test(path);

interface FrameParts {
  project: Folder;
  service: () => string | undefined;
  /** A picture has come. */
  onFetched: () => void;
  /** Its address was no good; a fresh reading brings another one. */
  onStale: () => void;
}

/** The pictures that reviewers saw when they wrote, kept in the project: there they stay when the page has gone on. */
export function createFrameFetcher({ onFetched, onStale, project, service }: FrameParts) {
  const fetching = new Set<string>();
  const failedAt = new Map<string, string>();
  const givenUp = new Set<string>();
  /** Comments that have, or may have, a picture here. */
  let known: Promise<ReadonlySet<string>> | undefined;

  async function download(id: string, url: string): Promise<void> {
    fetching.add(id);
    try {
      const answer = await request(url, { redirect: 'error', timeoutMs: longestMs });
      const bytes = await readBody(answer, largestBytes);
      if (!answer.ok || bytes.toString('hex', 0, 3) !== 'ffd8ff') throw new Error(`frame ${answer.status}`);
      await writeInside(project, pathFor(id), bytes);
      failedAt.delete(id);
      fetching.delete(id);
      onFetched();
    } catch (failure) {
      fetching.delete(id);
      console.warn('[review] frame failed:', (failure as Error).message);
      if (failedAt.has(id)) givenUp.add(id);
      else onStale();
      failedAt.set(id, url);
    }
  }

  return {
    /** Where the picture lies; nothing while it is on its way. */
    async pathOf({ frame, id }: FeedbackItem): Promise<string | null> {
      if (!frame) return null;
      const file = await insideProject(project, pathFor(id));
      if (await unlessMissing(stat(file))) return pathFor(id);
      const isWanted = !fetching.has(id) && !givenUp.has(id) && failedAt.get(id) !== frame.url;
      if (isWanted && isWebPage(frame.url, service())) void download(id, frame.url);
      return null;
    },
    /** Comments that are gone take their pictures with them, also when they went while the app was closed. */
    async keepOnly(ids: ReadonlySet<string>): Promise<void> {
      known ??= unlessMissing(readdir(join(project, folder)), []).then(
        (names) => new Set(names.map((name) => parse(name).name)),
      );
      const before = await known;
      known = Promise.resolve(new Set(ids));
      for (const id of before) {
        if (ids.has(id) || !isFramePath(pathFor(id))) continue;
        for (const kept of [failedAt, givenUp]) kept.delete(id);
        await removeInside(project, pathFor(id));
      }
    },
  };
}

/** Null for one that is not there. A project may be a stranger's, and its frame a link to any file of the person's. */
export async function readFrame(project: Folder, path: string): Promise<Buffer | null> {
  if (!isFramePath(path)) throw new Error('not a review frame');
  const file = await unlessMissing(realpath(join(project, path)));
  if (file === undefined) return null;
  if (file !== join(await realpath(project), path)) throw new Error('a review frame may not be a link');
  const opened = await open(file, constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0) | (constants.O_NONBLOCK ?? 0));
  try {
    const facts = await opened.stat();
    if (!facts.isFile() || facts.size > largestBytes) throw new Error('not a review frame file');
    return await opened.readFile();
  } finally {
    await opened.close();
  }
}
