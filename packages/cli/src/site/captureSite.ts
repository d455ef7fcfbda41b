/*
 * Opens a website in a fresh browser and saves screenshots, its text, design facts and, if wanted,
 * its pictures into a folder. `captureSite` runs the phases in order on one page: loading,
 * scrolling through it for screenshots, reading facts with a script, then fetching assets. The
 * order matters, because scrolling makes the browser load late pictures, and the assets are taken
 * only from what it has loaded. The helpers write through one shared `save`, whose returned paths
 * make up the result.
 */
import { openPage, type Page } from '@vantora/browser/page.ts';
import { startBrowser } from '@vantora/browser/startBrowser.ts';
import { pageScript } from '@vantora/core/build/pageScript.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { writeInside } from '@vantora/system/files/insideProject.ts';
import { jsonText } from '@vantora/system/files/jsonFile.ts';
import { mkdir } from 'node:fs/promises';
import { posix } from 'node:path';
import { z } from 'zod';
import { siteFacts } from '../page/answers.ts';
import type { SiteFacts } from '../page/messages.ts';
import { findRecordingBrowser } from '../render/recordingBrowser.ts';

const view = { width: 1920, height: 1080 };
const mostPictures = 24;
const largestFile = 20e6;
/** By the kind that the browser found, never by what the site calls a file. */
const endings: Record<string, string | undefined> = {
  'image/png': '.png',
  'image/jpeg': '.jpg',
  'image/webp': '.webp',
  'image/avif': '.avif',
  'image/gif': '.gif',
  'image/svg+xml': '.svg',
};

export interface SiteRequest {
  address: URL;
  folder: string;
  mostScreenshots: number;
  withAssets: boolean;
  timeoutMs: number;
  signal: AbortSignal;
  tell: (phase: 'load' | 'screenshots' | 'tokens' | 'assets', status: 'started' | 'done') => void;
}

/** Saves what a website looks like and says, in a browser that knows nothing of the person. Paths are the folder's. */
export async function captureSite(request: SiteRequest) {
  const { address, folder, signal, tell } = request;
  const save = async (path: string, content: string | Uint8Array) => {
    await mkdir(folder, { recursive: true });
    // The app does this for agents in a sandbox, who may have left links in the folder.
    await writeInside(folder, path, content);
    return path;
  };
  // When the work throws, `done` is never told for that phase.
  const phase = async <Result>(name: Parameters<typeof tell>[0], work: () => Promise<Result>) => {
    tell(name, 'started');
    const result = await work();
    tell(name, 'done');
    return result;
  };
  const browser = await startBrowser({ browser: await findRecordingBrowser(), signal });
  try {
    const page = await openPage(browser, { ...view, timeoutMs: request.timeoutMs });
    await phase('load', () => load(page, address));
    const screenshots = await phase('screenshots', () => photograph(page, request.mostScreenshots, save));
    const {
      text,
      pictures,
      drawings,
      height: _,
      ...tokens
    } = await phase('tokens', async () =>
      page.ask(siteFacts, `{${await pageScript('cli/src/page/readSite.ts')}\n}; __vnaSite`),
    );
    // `tokens` is what remains of the facts once text, pictures, drawings and height are taken
    // out.
    const extracted = [
      await save('extracted/tokens.json', jsonText(tokens)),
      await save('extracted/visible-text.txt', text),
    ];
    const assets = request.withAssets
      ? await phase('assets', () => saveAssets(page, { pictures, drawings }, save))
      : [];
    const { title, colors, fonts } = tokens;
    // Asked of the page itself, since redirects may have led away from the requested address.
    const url = await page.ask(z.string(), 'location.href');
    return { url, title, screenshots, extracted, assets, colors, fonts: fonts.map(({ family }) => family) };
  } catch (failure) {
    // Closing down on an abort can surface as some other error; this throws the signal's own
    // reason instead.
    signal.throwIfAborted();
    throw failure;
  } finally {
    await browser.close();
  }
}

type Save = (path: string, content: string | Uint8Array) => Promise<string>;

async function load(page: Page, address: URL): Promise<void> {
  await page.go(address.href).catch(async (cause: Error) => {
    // Many sites never finish loading, long after all of them is there.
    const shows = `location.protocol.startsWith('http') && document.body?.innerText.length > 0`;
    // A time limit is forgiven once the page shows text. The protocol check excludes the browser's
    // own error page, which has text too but is not served over http.
    if (cause.name === 'TimeLimit' && (await page.ask(z.boolean(), shows).catch(() => false))) return;
    const why = /net::\w+/.exec(cause.message)?.[0] ?? 'it took too long';
    throw new Refusal(`${address.host} could not be opened (${why}). Check the address and the connection.`, { cause });
  });
  // Without a navigation entry or a status this gives 0, which passes; a 404 is refused.
  const status = await page.ask(z.number(), `performance.getEntriesByType('navigation')[0]?.responseStatus ?? 0`);
  if (status >= 400) throw new Refusal(`${address.host} answered ${status} instead of its page.`);
}

/** From the top down, which also brings in the pictures that wait until they are scrolled to. */
async function photograph(page: Page, most: number, save: Save): Promise<string[]> {
  const files: string[] = [];
  // Starting at -1 lets the first position, 0, count as progress. A page 2500 pixels high is taken
  // at 0, 1080 and 1420, the furthest it scrolls; the fourth try stays at 1420 and ends the loop.
  for (let last = -1; files.length < most;) {
    // Waits for fonts and for images that begin above the lower edge, but two seconds at most.
    // `allSettled` keeps a broken image from failing the screenshot.
    const top = await page.ask(
      z.number(),
      `(async () => {
      scrollTo({ top: ${files.length * view.height}, behavior: 'instant' });
      const wait = (ms) => new Promise((done) => setTimeout(done, ms));
      await wait(300);
      await Promise.race([wait(2000), Promise.allSettled([document.fonts.ready, ...[...document.images].filter((image) => image.getBoundingClientRect().top < innerHeight).map((image) => image.decode())])]);
      return scrollY;
    })()`,
    );
    if (top <= last) break;
    last = top;
    files.push(await save(`screenshots/scroll-${String(files.length).padStart(3, '0')}.png`, await page.capture()));
  }
  return files;
}

/** Only what the browser has loaded already: the site gets no request of ours to aim elsewhere. */
async function saveAssets(
  { session }: Page,
  { pictures, drawings }: Pick<SiteFacts, 'pictures' | 'drawings'>,
  save: Save,
) {
  const { frame, resources } = (await session.send('Page.getResourceTree')).frameTree;
  const files = await Promise.all(drawings.map((drawing, at) => save(`assets/logo-${at + 1}.svg`, drawing)));
  // An address with no match among the main frame's resources drops out. The limit applies before
  // the checks of kind and size, so fewer files than that may be saved.
  const loaded = pictures
    .flatMap((address) => resources.find(({ url }) => url === address) ?? [])
    .slice(0, mostPictures);
  for (const { url, mimeType, contentSize = 0 } of loaded) {
    const ending = endings[mimeType];
    // An unknown kind or a file of 20 MB or more makes this falsy, and nothing is asked of the
    // browser. A missing size counts as 0 and passes.
    const asked =
      ending && contentSize < largestFile && session.send('Page.getResourceContent', { frameId: frame.id, url });
    // A picture whose content cannot be had is skipped, and the rest go on.
    const answer = asked && (await asked.catch(() => undefined));
    if (!answer) continue;
    // A data address has no file name to use. `/img/My%20Photo.png` gives `My-20Photo`, as the
    // escape is not decoded and `%` becomes a dash.
    const stem = url.startsWith('data:')
      ? ''
      : posix
          .parse(new URL(url).pathname)
          .name.replaceAll(/[^\w-]+/g, '-')
          .slice(0, 40);
    // The number counts the logos as well: after two of them the first picture is `03-`. It also
    // keeps pictures with equal names apart.
    const path = `assets/${String(files.length + 1).padStart(2, '0')}-${stem || 'picture'}${ending}`;
    files.push(await save(path, Buffer.from(answer.content, answer.base64Encoded ? 'base64' : 'utf8')));
  }
  return files;
}
