/*
 * Keeps the person's inspirations in one folder under the app's data path and opens that store to
 * pages, to HTTP requests and to the quit sequence. Bridge handlers pass their arguments on to the
 * store, which reports its new list through `inspirations:changed`. The store receives
 * `importClip` to fetch the video behind a link, and a stop signal shared with quitting. Plain
 * saves and browser uploads both go through the local `save`, which remembers work in progress so
 * that quitting can wait for it.
 */
import { createInspirations } from '@vantora/making/inspirations/inspirations.ts';
import { createLinkImports } from '@vantora/making/linkImports.ts';
import { personLinkWords } from '@vantora/making/linkWords.data.ts';
import { readHandedPaths } from '@vantora/projects/handedPaths.ts';
import type { inspirationsBridge, NewInspiration } from '@vantora/studio-contracts/bridge/areas/inspirations.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import { receiveUpload } from '@vantora/studio-server/files/uploads.ts';
import { makeFolders } from '@vantora/system/files/writeWhole.ts';
import { randomUUID } from 'node:crypto';
import { copyFile, rename } from 'node:fs/promises';
import { join, parse } from 'node:path';
import type { Host } from '../host.ts';
import { isPersons } from '../server/asker.ts';
import { linkGateOf } from './referenceService.ts';

/** A link is saved without its video when that takes longer. */
const longestImportMs = 120_000;
/**
 * Made anew for each request, since the body of a Response can be read only once.
 */
const notFound = () => new Response('not found', { status: 404 });

/** What the person keeps to make films from: its list, and the pictures and clips that pages show of it. */
export function installInspirations(host: Host): void {
  const { emit, files, handlers, joints, paths, quit, server } = host;
  const folder = join(paths.data, 'inspirations');
  const stop = new AbortController();
  const saving = new Set<Promise<unknown>>();

  const imports = createLinkImports({
    access: async (refused) => joints.ask('account')?.readAccess(refused),
    async importFile(_folder, file) {
      // The random name keeps imports apart in the shared folder. A rename fails between two
      // disks, so a failure falls back to copying, which leaves the source where it was. The bare
      // name goes back, and `importClip` joins it to the folder again.
      const name = `.incoming-${randomUUID()}`;
      await rename(file, join(folder, name)).catch(() => copyFile(file, join(folder, name)));
      return name;
    },
    ...{ gate: linkGateOf(host), words: personLinkWords, firstVideo: true },
  });
  // Gives the path of the fetched video, or undefined when the link is to be kept without one:
  // nobody is signed in, or the import ended with an answer other than "not found". Only "not
  // found" becomes a Refusal.
  async function importClip(link: string, signal: AbortSignal): Promise<string | undefined> {
    if (!(await joints.ask('account')?.signedIn())) return undefined;
    await makeFolders(folder);
    // Whichever comes first ends the import: the caller's signal or the limit of 120,000 ms, which
    // is two minutes.
    const answer = await imports.bringIn(folder, link, AbortSignal.any([signal, timeLimit(longestImportMs)]));
    if ('answer' in answer) {
      // Any other reason leaves a link that an agent can follow.
      if (answer.answer === personLinkWords.ended.not_found) throw new Refusal(answer.answer);
      return undefined;
    }
    // A link can bring several items, of which the first is taken. An empty list leaves `brought`
    // undefined, and so the result too.
    const brought = 'items' in answer ? answer.items[0] : answer;
    return brought && join(folder, brought.path);
  }
  const inspirations = createInspirations({
    folder,
    importClip,
    changed: (list) => emit('inspirations:changed', list),
    signal: stop.signal,
  });

  // The promise stays in `saving` until it settles, whether it succeeds or fails. The caller still
  // gets the failure, because `finally` passes it on.
  async function save(what: NewInspiration) {
    const work = inspirations.save(what);
    saving.add(work);
    return work.finally(() => saving.delete(work));
  }
  // A link whose video is still on its way is kept without it.
  quit.step('work', 'inspirations', async () => {
    // Abort comes before the wait, or quitting could last as long as a running download.
    // `allSettled` keeps waiting for the other saves when one of them fails.
    stop.abort();
    await Promise.allSettled(saving);
  });

  // A path that a page names has to pass `readHandedPaths` together with its event before the
  // store sees it. Wishes without a file, such as links, go through unchanged.
  const checked = (event: CallEvent, what: NewInspiration): NewInspiration => {
    if (what?.file === undefined) return what;
    return { ...what, file: readHandedPaths([what.file], event)[0]! };
  };
  handlers.add({
    'inspirations:list': () => inspirations.list(),
    'inspirations:save': (event, what) => save(checked(event, what)),
    'inspirations:remove': (_event, id) => inspirations.remove(String(id)),
    'inspirations:putBack': (_event, record) => inspirations.putBack(record),
    'inspirations:rename': (_event, what) =>
      'id' in what
        ? inspirations.retitle(what.id, String(what.title))
        : inspirations.renameFolder(what.folder, String(what.to)),
    'inspirations:setFolders': (_event, id, folders) => inspirations.setFolders(id, folders),
    'inspirations:file': (event, what, to, from) =>
      inspirations.file('id' in what ? what : { save: checked(event, what.save) }, String(to), from),
    'inspirations:createFolder': (_event, name) => inspirations.createFolder(String(name)),
    'inspirations:deleteFolder': (_event, name) => inspirations.deleteFolder(String(name)),
    'inspirations:restoreFolder': (_event, deleted) => inspirations.restoreFolder(deleted),
  } satisfies Handlers<typeof inspirationsBridge>);

  server.slot('inspirations', (routes) => {
    // Stands ahead of the routes below so that it covers them all, uploads included. Other askers
    // get the same 404 as for an entry that doesn't exist.
    routes.use('/inspirations/*', async ({ env }, next) => (isPersons(env.asker) ? next() : notFound()));
    routes.get('/inspirations/:id/clip', async ({ req }) => {
      const { clip } = await inspirations.filesOf(req.param('id'));
      // A missing clip and a file that fails to be served both end in the 404.
      return (
        (clip &&
          (await files.serveFileWithRange(req.raw, clip, { 'content-type': 'video/mp4' }).catch(() => undefined))) ||
        notFound()
      );
    });
    routes.get('/inspirations/:id/poster', async ({ req }) => {
      const { poster } = await inspirations.filesOf(req.param('id'));
      // A year in seconds, and `immutable` tells browsers not to ask again within it. The headers
      // are used only when there is a poster.
      const headers = { 'content-type': poster?.type ?? '', 'cache-control': 'max-age=31536000, immutable' };
      return (
        (poster && (await files.serveFileWithRange(req.raw, poster.file, headers).catch(() => undefined))) || notFound()
      );
    });
    /** The video of a browser tab, which has no path on the disk. */
    routes.post('/inspirations/uploads', async (context) => {
      await makeFolders(folder);
      const { end, files: sent } = await receiveUpload(folder, context.req.raw);
      try {
        const [first] = sent;
        // Only the first file of an upload counts. None at all, or one that was cut off on its
        // way, is refused before anything is saved.
        if (!first || first.isCut) throw new Refusal('This video is too large to come this way.');
        const into = context.req.query('folder');
        const what = { source: 'upload', file: first.file, title: parse(first.name).name } as const;
        // The `await` matters: without it `finally` would end the upload while the save may still
        // need its file, and a Refusal from `save` would miss the `catch`. A file named beach.mov
        // gets the title "beach".
        return context.json(await save({ ...what, ...(into && { folders: [into] }) }));
      } catch (failure) {
        // A Refusal carries words meant for the person and is sent as a 422. Other failures go on
        // to the server.
        if (!(failure instanceof Refusal)) throw failure;
        return context.json({ error: failure.message }, 422);
      } finally {
        await end();
      }
    });
  });
}
