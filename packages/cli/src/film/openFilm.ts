import { pageScript } from '@vantora/core/build/pageScript.ts';
import { decodePath } from '@vantora/core/references/projectPaths.ts';
import { formatVariableValidationIssue, validateVariables } from '@vantora/core/contract/variableIssues.ts';
import type { VariableValues } from '@vantora/core/contract/variables.ts';
import type { FilmProblem } from '@vantora/core/facts/checkFilm.ts';
import { compositionFactsOf } from '@vantora/core/facts/compositionFacts.ts';
import { PICTURE_PIXELS } from '@vantora/core/limits.ts';
import type { MediaFacts } from '@vantora/ffmpeg/probe.ts';
import { HtmlDocument } from '@vantora/parsers/html/document.ts';
import { isShown } from '@vantora/studio-server/files/shownFiles.ts';
import { createMediaFacts } from '@vantora/studio-server/media/mediaFacts.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';
import { join } from 'node:path';
import type { Clip } from '../page/messages.ts';
import { RenderFailure } from '../render/renderFailure.ts';
import { checkProject } from './checkProject.ts';
import { createPageBuilder } from './buildPage.ts';
import { capturePage, sourceOf } from './filmPage.ts';
import { type FilmServer, serveFilm } from './filmServer.ts';

export interface OpenFilm {
  /** The composition's size, in the page's own pixels. */
  size: Size;
  server: FilmServer;
  /** A page that draws itself into a canvas, and one that looks as it does in a browser. */
  addresses: { drawn: string; shown: string };
  /** The text of the latter. */
  shownPage: string;
  worker: string;
  /** A sentence for each missing file that the film plays without. */
  lacks: string[];
  /** The file that a clip plays, as the page names it. One that lies elsewhere keeps its address. */
  pathOf: (clip: Clip) => string;
  /** Null for what is no media file, or none that the film may read. */
  factsOf: (clip: Clip) => Promise<MediaFacts | null>;
  /** On the disk. Only for clips that have facts. */
  fileOf: (clip: Clip) => string;
  close: () => void;
}

interface FilmRequest {
  path: string;
  warn: (sentence: string) => void;
  note: (sentence: string) => void;
  playsWithHoles: boolean;
  /** In place of what the page declares. */
  variables?: VariableValues | undefined;
}

/** Makes a project's page ready to be captured: scenes and fonts in it, and served with all its files. */
export async function openFilm(
  folder: string,
  { path, warn, note, playsWithHoles, variables }: FilmRequest,
): Promise<OpenFilm> {
  const media = createMediaFacts();
  const server = await serveFilm(folder, { sealed: false });
  try {
    const buildPage = createPageBuilder(folder, { media, libraryBase: server.libraryBase, warn, note });
    const [problems, page, script, workerScript] = await Promise.all([
      checkProject(folder, path),
      buildPage(path, { capture: true, ...(variables && { variables }) }),
      pageScript('cli/src/page/capture.ts'),
      pageScript('cli/src/page/worker.ts'),
    ]);
    refuseBroken(playsWithHoles ? problems.filter(({ code }) => code !== 'missing_file') : problems);
    // A font is told of when the page has tried all its sources.
    const lacking = problems.filter(({ code, kind }) => code === 'missing_file' && kind !== 'font');

    const factsOf = async (file: string) => ((await isShown(folder, file)) ? media.factsOf(folder, file) : null);
    const html = page!;
    const { width, height, variables: declared } = compositionFactsOf(html)!;
    const size = { width, height };
    // A value that changes nothing, or the wrong thing, would show only in the finished film.
    const issues = validateVariables(declared, variables ?? {});
    if (issues.length > 0) throw new Refusal(issues.map(formatVariableValidationIssue).join(' '));
    if (width * height > PICTURE_PIXELS) {
      const message = `This film is ${width} × ${height} pixels, which is more than can be recorded. Make it smaller.`;
      throw new RenderFailure('broken_film', message);
    }
    const sizes = await videoSizes(html, factsOf);
    const sizeOf = (source: string) => sizes.get(source) ?? size;
    // The film's scripts can start it too, and name it any address.
    const socketsAlone = `default-src 'none'; script-src 'wasm-unsafe-eval'; connect-src ${server.sockets}`;
    const worker = server.offer('worker.js', workerScript, socketsAlone);
    const ready = (drawsItself: boolean) => capturePage(html, { ...size, script, worker, sizeOf, drawsItself });
    const base = new URL('film/', server.address).href;
    const pathOf = ({ source }: Clip) =>
      source.startsWith(base) ? decodePath(source.slice(base.length).replace(/[?#].*$/, '')) : source;
    const shownPage = ready(false);
    return {
      size,
      server,
      shownPage,
      addresses: {
        drawn: server.offer('film/index.html', ready(true)),
        shown: server.offer('film/shown.html', shownPage),
      },
      worker,
      lacks: [...new Set(lacking.map(({ message }) => message))],
      pathOf,
      fileOf: (clip) => join(folder, pathOf(clip)),
      factsOf: (clip) => factsOf(pathOf(clip)),
      close: server.close,
    };
  } catch (failure) {
    server.close();
    throw failure;
  }
}

/** Without these the film would have a hole, or stand still. */
function refuseBroken(problems: readonly FilmProblem[]) {
  for (const { code, kind = 'other', message } of problems) {
    if (code === 'missing_file' && !['video', 'audio', 'scene'].includes(kind)) continue;
    if (code === 'no_timeline') continue;
    throw new RenderFailure(code === 'missing_file' ? 'source_missing' : 'broken_film', message);
  }
}

/** The size of each video, by the address under which the page names it. */
async function videoSizes(html: string, factsOf: (path: string) => Promise<MediaFacts | null>) {
  const page = new HtmlDocument(html);
  const ask = async (source: string) => factsOf(decodePath(source.replace(/[?#].*$/, '')));
  // The render waits for these once the film is loaded; nothing does until then.
  for (const sound of page.querySelectorAll('audio')) ask(sourceOf(sound)).catch(() => {});
  const sources = new Set(page.querySelectorAll('video').map(sourceOf));
  const sizes = new Map<string, Size>();
  await Promise.all(
    [...sources].map(async (source) => {
      const video = (await ask(source))?.video;
      if (video) sizes.set(source, { width: video.width, height: video.height });
    }),
  );
  return sizes;
}
