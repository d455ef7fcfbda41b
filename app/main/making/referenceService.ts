/*
 * Brings a video from a link into the folder of kept references and answers with its path and
 * name. `bringIn` sends a link in which it finds a published project's id to
 * `bringPublishedProject`, and other links through `fetchVideo` and the link importer. Both ways
 * end in the same map, so a link that was fetched before is answered from disk. The gate and the
 * draft files are made once per app, apart from this service, so that other callers share them.
 */
import { accountHosts } from '@vantora/account/wire/accountHosts.ts';
import { createLinkGate } from '@vantora/making/linkGate.ts';
import { createLinkImports } from '@vantora/making/linkImports.ts';
import { personLinkWords } from '@vantora/making/linkWords.data.ts';
import { createKeptReferences } from '@vantora/making/references/keptReferences.ts';
import { createDraftFiles } from '@vantora/projects/draftFiles.ts';
import type { LinkedReference, LinkProgress } from '@vantora/studio-contracts/making/references.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { timeLimit } from '@vantora/studio-contracts/timeLimit.ts';
import { existsSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { basename, join, relative } from 'node:path';
import type { Host } from '../host.ts';
import { oncePerApp } from '../oncePerApp.ts';

/**
 * In milliseconds: ten minutes for one fetch through the link importer.
 */
const longestMs = 600_000;

/** One for whoever brings in videos from links: the service counts them by account. */
export const linkGateOf = oncePerApp((_host: Pick<Host, 'paths'>) => createLinkGate());

/** What a person has put into a film that has not begun. */
export const draftFilesOf = oncePerApp(({ paths }: Pick<Host, 'paths'>) =>
  createDraftFiles(join(paths.data, 'draft-files')),
);

/** Videos from elsewhere, on their way into films. */
export const referencesOf = oncePerApp((host: Host) => {
  const { joints, paths } = host;
  const account = () => joints.ask('account');
  // A packaged app passes an empty object, so the variables of its environment have no say in
  // which hosts are used.
  const site = accountHosts(paths.packaged ? {} : process.env)?.api;
  const kept = createKeptReferences(join(paths.data, 'references'), draftFilesOf(host).named);
  const links = createLinkImports({
    access: async (refused) => account()?.readAccess(refused),
    ...{ gate: linkGateOf(host), words: personLinkWords, firstVideo: true },
    // The importer gets a path relative to `kept.root`, and `fetchVideo` joins it to the root
    // again. Change both together.
    importFile: async (_folder, file, name) => relative(kept.root, await kept.keep(file, name)),
  });
  /** By link, what this launch has fetched. */
  const fetched = new Map<string, LinkedReference>();

  async function fetchVideo(link: URL, signal: AbortSignal, tell: (at: LinkProgress['at']) => void) {
    await mkdir(kept.root, { recursive: true });
    // Whichever comes first ends the fetch: the caller's signal or the time limit.
    const within = AbortSignal.any([signal, timeLimit(longestMs)]);
    const brought = await links.bringIn(kept.root, link.href, within, (stage) =>
      tell(stage === 'download' ? 'downloading' : 'waiting'),
    );
    if ('answer' in brought) throw new Refusal(brought.answer);
    const path = join(kept.root, 'items' in brought ? brought.items[0]!.path : brought.path);
    return { path, name: basename(path) };
  }

  return {
    kept,
    /** Settles with a file; a refusal is for the person. */
    async bringIn(
      link: URL,
      signal: AbortSignal,
      tell: (at: LinkProgress['at'], done?: number) => void,
    ): Promise<LinkedReference> {
      if (!account() || !site)
        throw new Refusal(
          'This copy of Vantora is connected to no service that fetches videos. Upload the video instead.',
        );
      const before = fetched.get(link.href);
      // The file can be gone although the link is remembered. It is then fetched again and the
      // entry replaced.
      if (before && existsSync(before.path)) return before;
      const { bringPublishedProject, publishedId } = await import('@vantora/making/references/publishedProject.ts');
      const id = publishedId(link, site);
      const film = joints.ask('filmProject');
      // Other links do not need the film service, so they go on without it.
      if (id && !film) throw new Refusal('Vantora is still starting. Try again in a moment.');
      const token = async () => (await account()?.access())?.token;
      const reference = id
        ? await bringPublishedProject(id, { site, token, kept, film: film! }, { signal, tell })
        : await fetchVideo(link, signal, tell);
      // Reached only on success, so a failed link is tried afresh the next time.
      fetched.set(link.href, reference);
      return reference;
    },
  };
});
