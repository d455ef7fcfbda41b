/*
 * Keeps a played film up to date on a local server. Each load checks the project, builds the page,
 * offers it and then raises a version in one shared `film` record, which is offered as JSON beside
 * it. The first load and every reload take this same path, but differ in failure: the first
 * rejects the whole call, later ones only replace the listed problems. The caller owns the result
 * and must call `close` to end watch and server.
 */
import { pageScript } from '@vantora/core/build/pageScript.ts';
import { compositionFactsOf } from '@vantora/core/facts/compositionFacts.ts';
import { isRecorded, protectedFolders } from '@vantora/studio-server/files/projectFiles.ts';
import { createMediaFacts } from '@vantora/studio-server/media/mediaFacts.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { watchFolder } from '@vantora/system/files/watch/watchFolder.ts';
import { basename } from 'node:path';
import { PLAYED_FILM, type PlayedFilm } from '../page/messages.ts';
import { createPageBuilder } from './buildPage.ts';
import { checkProject } from './checkProject.ts';
import { serveFilm } from './filmServer.ts';
import { playerPage } from './playerPage.data.ts';

export interface PlayedProject {
  address: string;
  close: () => Promise<void>;
}

/** Serves a page that plays the film, and shows each change as soon as it is saved. */
export async function playFilm(
  folder: string,
  { path, warn }: { path: string; warn: (sentence: string) => void },
): Promise<PlayedProject> {
  const server = await serveFilm(folder, { sealed: true });
  const buildPage = createPageBuilder(folder, { media: createMediaFacts(), libraryBase: server.libraryBase, warn });
  let film: PlayedFilm = { name: basename(folder), version: 0, width: 0, height: 0, problems: [] };

  async function load() {
    const problems = await checkProject(folder, path);
    const html = await buildPage(path, { capture: false });
    const facts = html === null ? null : compositionFactsOf(html);
    if (!facts) throw new Refusal(`${path} is no film: it has no element with a data-composition-id.`);
    const { width, height } = facts;
    // The page is in place before the version goes up, so whoever sees the new version finds the
    // new film.
    server.offer('film/index.html', html!);
    tell({ width, height, problems: problems.map(({ message }) => message) });
  }
  const tell = (news: Partial<PlayedFilm>) => {
    // Merging lets a failed reload send its problems alone and keep the last width and height. The
    // version rises for failures too: a good load gives 1, a broken save after it 2.
    film = { ...film, ...news, version: film.version + 1 };
    server.offer(PLAYED_FILM, JSON.stringify(film));
  };
  // Half an edit may be no film: the last whole one stays, with the reason below it.
  const loadAgain = () => load().catch((failure: Error) => tell({ problems: [failure.message] }));

  const watch = watchFolder(folder, loadAgain, {
    leaveOut: protectedFolders,
    ignore: (name) => !isRecorded(name),
    onTrouble: (failure) => warn((failure as Error).message),
  });
  const close = async () => {
    // The watch ends first, so that no reload offers pages to a closed server.
    await watch.close({ discard: true });
    server.close();
  };
  try {
    await load();
    await watch.ready;
    // Script and style stand inline in the player page, so both must be allowed; requests and
    // frames may go to this server alone.
    const policy = `default-src 'none'; script-src 'unsafe-inline'; style-src 'unsafe-inline'; connect-src ${server.address}; frame-src ${server.address}; base-uri 'none'; form-action 'none'; frame-ancestors 'none'`;
    const address = server.offer('play.html', playerPage(await pageScript('cli/src/page/player.ts')), policy);
    return { address, close };
  } catch (failure) {
    await close();
    throw failure;
  }
}
