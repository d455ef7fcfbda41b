/*
 * Fetches videos from links and opens local files that a new film shall follow, before a project
 * owns them. A page first imports a link, hears of its progress through `assets:linkProgress`, and
 * gets back a reference with a path. That path can then be checked, shown through a preview
 * address, or copied into a project, each time after `readReferencePath` has accepted it. The map
 * `running` holds at most one link import for each page, which is how a new import or a stop finds
 * the one to end.
 */
import { followVideo } from '@vantora/making/references/importExample.ts';
import { refuseWithoutVideo } from '@vantora/making/references/refuseWithoutVideo.ts';
import { handOver, readHandedPaths } from '@vantora/projects/handedPaths.ts';
import type { assetsBridge } from '@vantora/studio-contracts/bridge/areas/assets.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { LinkProgress } from '@vantora/studio-contracts/making/references.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { normalize } from '@vantora/system/paths/pathKey.ts';
import { basename, dirname } from 'node:path';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { followedFiles } from './followedFiles.ts';
import { referencesOf } from './referenceService.ts';

type LinkHandlers = Pick<
  Handlers<typeof assetsBridge>,
  | 'assets:checkReference'
  | 'assets:fileAddress'
  | 'assets:importLink'
  | 'assets:importReference'
  | 'assets:releaseAddress'
  | 'assets:stopLink'
>;

/**
 * Names the page that called: its window, or its session where it has no window. Link imports and
 * previews are both kept under this key.
 */
const pageOf = ({ sender }: CallEvent) => (sender.kind === 'window' ? sender.windowId : sender.sessionId);

/** A file that a new film shall follow: the person's own, or one that the app has fetched for it. */
export const readReferencePath = (host: Host, path: unknown, event: CallEvent): string =>
  typeof path === 'string' && referencesOf(host).kept.holds(path)
    ? normalize(path)
    : readHandedPaths([path], event)[0]!;

/** People copy links with and without how they begin. */
function readLink(text: unknown): URL {
  const typed = String(text).trim();
  const link = /^https?:\/\//i.test(typed) ? typed : `https://${typed}`;
  // `canParse` has to come before `new URL`, which would throw a TypeError in place of the
  // Refusal. The dot rules out single words and names such as localhost.
  if (typed.length > 2000 || !URL.canParse(link) || !new URL(link).hostname.includes('.'))
    throw new Refusal('Paste the link of a video, such as one from TikTok, Instagram or X.');
  return new URL(link);
}

/** Videos that films shall follow, until a project has them. */
export function buildLinkHandlers(host: Host): LinkHandlers {
  const { cleanup, emit, previews } = host;
  const running = new Map<string, AbortController>();
  cleanup.add(() => running.forEach((stop) => stop.abort()));

  /** Each whole percent once. */
  function teller(url: string) {
    // Belongs to one import, as `teller` is called anew for each. Shares are rounded down: 0.421
    // and 0.428 both become 0.42 and are told once, and 0.999 is told as 0.99, so 1 appears only
    // at the end. A change of `at` is told even when the share stays the same.
    let told = '';
    return (at: LinkProgress['at'], done?: number) => {
      const progress = { url, at, ...(done !== undefined && { done: Math.floor(done * 100) / 100 }) };
      if (JSON.stringify(progress) === told) return;
      told = JSON.stringify(progress);
      emit('assets:linkProgress', progress);
    };
  }

  return {
    'assets:checkReference': (event, path) => refuseWithoutVideo(readReferencePath(host, path, event), event.signal),
    async 'assets:importLink'(event, { url }) {
      const page = pageOf(event);
      // A page's new link takes the place of the one before, whose call then answers null.
      running.get(page)?.abort();
      const stop = new AbortController();
      running.set(page, stop);
      try {
        const signal = AbortSignal.any([event.signal, stop.signal]);
        const reference = await referencesOf(host).bringIn(readLink(url), signal, teller(url));
        // The import may finish just as it is stopped, so success is checked too. Nothing is
        // handed over for a stopped import.
        if (stop.signal.aborted) return null;
        handOver([dirname(reference.path)]);
        return reference;
      } catch (failure) {
        // Being stopped by the page or by a newer link is no failure. When the call's own signal
        // ends the import, the error is passed on.
        if (stop.signal.aborted) return null;
        throw failure;
      } finally {
        // A newer import may have put its controller here meanwhile. Deleting without this
        // comparison would remove that one, and `assets:stopLink` could no longer reach it.
        if (running.get(page) === stop) running.delete(page);
      }
    },
    'assets:stopLink': (event) => running.get(pageOf(event))?.abort(),
    // Both paths are checked before anything is copied: the project by `open.check`, the video by
    // `readReferencePath`. The page gets the name that the video has in the project.
    async 'assets:importReference'(event, path, file) {
      const project = await projectsOf(host).open.check(path);
      const video = readReferencePath(host, file, event);
      const { importFile } = followedFiles(host, event.signal);
      return { name: await followVideo(project, video, basename(video), { importFile, signal: event.signal }) };
    },
    async 'assets:fileAddress'(event, path) {
      const file = readReferencePath(host, path, event);
      // Pictures are opened by folder and name, everything else as a video by its whole path. The
      // page gives the address back through `assets:releaseAddress`.
      const shown =
        kindOf(file) === 'image'
          ? previews.openLook(pageOf(event), event.signal, dirname(file), basename(file))
          : previews.openVideo(pageOf(event), event.signal, file);
      return (await shown) ?? null;
    },
    'assets:releaseAddress': (_event, address) => previews.release(address),
  };
}
