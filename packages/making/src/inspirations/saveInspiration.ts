/*
 * Saves one inspiration and answers with its public form, marked `already` when the list holds the
 * same one. `save` checks what was asked, derives a content hash where the source needs one, and
 * looks for an equal record before it fetches anything. Only then are title, poster and clip
 * gathered under a fresh id, with a path of its own for uploads and links. Files go into `folder`
 * under that id, and the record joins the list last. One signal serves the fetching and clip
 * keeping of everything built by `createSaveInspiration`.
 */
import type { NewInspiration, SaveAnswer } from '@vantora/studio-contracts/bridge/areas/inspirations.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { hashFile } from '@vantora/studio-server/files/hashing.ts';
import { contentHash } from '@vantora/system/files/contentVersion.ts';
import { makeFolders, writeWhole } from '@vantora/system/files/writeWhole.ts';
import { download } from '@vantora/system/http/download.ts';
import { isPrivateHost } from '@vantora/system/http/privateAddress.ts';
import { randomUUID } from 'node:crypto';
import { mkdtemp, rm, stat } from 'node:fs/promises';
import { parse, join } from 'node:path';
import type { InspirationList } from './inspirationList.ts';
import {
  addressOf,
  clipFile,
  inspirationKey,
  inspirationSource,
  newInspiration,
  posterFile,
  publicInspiration,
  type InspirationRecord,
} from './inspirationRecord.ts';
import { keepClip } from './keptClip.ts';
import { readLinkPage } from './linkPage.ts';
import { fetchPoster, type Poster } from './poster.ts';

interface SaveParts {
  folder: Folder;
  list: InspirationList;
  /** Fetches the video behind a link, where a service does that: a file to be thrown away. Nothing when there is none. */
  importClip: (link: string, signal: AbortSignal) => Promise<string | undefined>;
  signal: AbortSignal;
}

/**
 * `clip` is already an address, while `poster` still carries its bytes, which `save` writes to
 * disk.
 */
type Material = Pick<InspirationRecord, 'title' | 'content'> & { clip?: string; poster?: Poster | undefined };

const wrongSource = 'An inspiration is a moment, a link, a frame, a template or an upload.';
const noLink = 'That is no link to a video on the web.';
const mostVideoBytes = 2 * 1024 ** 3;
const videoMs = 10 * 60_000;

function readLink(link: string | undefined): string {
  const address = link !== undefined && URL.canParse(link) ? new URL(link) : undefined;
  if (!address || !/^https?:$/.test(address.protocol) || isPrivateHost(address.hostname)) throw new Refusal(noLink);
  return address.href;
}

/** Without a title, a link is called by what one can read of it. */
function nameOfLink(link: string): string {
  const { hostname, pathname } = new URL(link);
  const last = parse(unescaped(pathname)).name.replaceAll(/[-_+]+/g, ' ');
  return [hostname.replace(/^www\./, ''), last].filter(Boolean).join(': ');
}

/** Not every site writes its addresses as it should. */
function unescaped(path: string): string {
  try {
    return decodeURI(path);
  } catch {
    // A broken escape such as `%E0%` makes `decodeURI` throw; the path is then used as written.
    return path;
  }
}

export function createSaveInspiration({ folder, importClip, list, signal }: SaveParts) {
  /** The video of a file comes along whole: the file itself may be moved or thrown away. */
  async function upload(id: string, file: string): Promise<Material> {
    const poster = await keepClip(file, clipFile(folder, id), signal);
    return { title: parse(file).name, clip: addressOf(id, 'clip'), poster };
  }

  async function fetchVideo(link: string, id: string): Promise<Poster | undefined> {
    const room = await mkdtemp(join(folder, '.incoming-'));
    try {
      const file = join(room, 'video');
      await download(link, file, { maxBytes: mostVideoBytes, publicOnly: true, timeoutMs: videoMs, signal });
      // The `await` matters: without it `finally` would remove the room while the clip is still
      // being read from it.
      return await keepClip(file, clipFile(folder, id), signal);
    } finally {
      await rm(room, { recursive: true, force: true });
    }
  }

  /** A link is worth keeping without its video too: the agent can follow it. */
  async function link(id: string, address: string): Promise<Material> {
    // `readLinkPage` turns its failures into an empty answer, but a rejection of `importClip`
    // rejects the whole save.
    const [page, imported] = await Promise.all([readLinkPage(address, signal), importClip(address, signal)]);
    // An imported file goes before a direct download, and is deleted whether or not keeping it
    // worked. With neither, `taken` is falsy and there is no clip.
    const taken = imported
      ? keepClip(imported, clipFile(folder, id), signal).finally(() => rm(imported, { force: true }))
      : page.isVideo && fetchVideo(address, id);
    // The failure handler returns undefined, so a video that fails leaves the link to be saved
    // without `clip`.
    const clip = taken
      ? await taken.then(
          (poster) => ({ clip: addressOf(id, 'clip'), poster }),
          (failure: unknown) => console.warn('[inspirations] the video did not come:', String(failure)),
        )
      : undefined;
    // The page's own picture is preferred; a frame of the clip serves when there is none or it
    // cannot be had.
    const poster = (page.picture && (await fetchPoster(page.picture, signal))) || clip?.poster;
    return { title: page.title ?? nameOfLink(address), ...clip, poster };
  }

  async function materialOf(id: string, what: NewInspiration): Promise<Material> {
    if (what.source === 'upload' && what.file !== undefined) return upload(id, what.file);
    // `url` is set here, since `save` has put every link through `readLink`.
    if (what.source === 'link') return link(id, what.url!);
    const poster = what.poster === undefined ? undefined : await fetchPoster(what.poster, signal);
    const title = what.moment?.name ?? what.template?.title ?? '';
    return { title, ...(what.clip !== undefined && { clip: what.clip }), poster };
  }

  async function contentOf({ file, poster, source }: NewInspiration): Promise<string | undefined> {
    // An upload is known by the bytes of its file, a frame by the text of its poster address.
    // Other sources get no content hash.
    if (source === 'upload' && file !== undefined) return hashFile(file, (await stat(file)).size);
    return source === 'frame' && poster !== undefined ? contentHash(poster) : undefined;
  }

  return async function save(asked: NewInspiration): Promise<SaveAnswer> {
    // The source is checked alone first, so that a wrong one meets this sentence and not a parse
    // error.
    if (!inspirationSource.safeParse(asked?.source).success) throw new Refusal(wrongSource);
    const given = newInspiration.parse(asked);
    const what = given.source === 'link' ? { ...given, url: readLink(given.url) } : given;
    const content = await contentOf(what);
    const known = { ...what, ...(content !== undefined && { content }) };
    if (inspirationKey(known) === undefined) throw new Refusal(`There is nothing to save of this ${what.source}.`);
    // Looking before the fetching spares a second download of what is already kept.
    const before = await list.findSame(known);
    if (before) return { ...publicInspiration(before), already: true };

    const id = randomUUID();
    await makeFolders(folder);
    const { poster, title, ...more } = await materialOf(id, what);
    // The poster is on disk before the record that names it enters the list.
    if (poster) await writeWhole(posterFile(folder, id), poster.bytes);
    const record: InspirationRecord = {
      id,
      source: what.source,
      title: what.title?.trim() || title,
      poster: poster ? addressOf(id, 'poster') : '',
      savedAt: Date.now(),
      folders: what.folders ?? [],
      ...(what.url !== undefined && { url: what.url }),
      ...(what.moment && { moment: what.moment }),
      ...(what.template && { template: what.template }),
      ...(poster && { posterType: poster.type, shape: poster.shape }),
      ...(content !== undefined && { content }),
      ...more,
    };
    // The list is asked again on adding, because an equal save may have finished during the
    // fetching. The record it returns is then the answer.
    const won = await list.add(record);
    return won ? { ...publicInspiration(won), already: true } : publicInspiration(record);
  };
}
