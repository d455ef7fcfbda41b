import { type Page, openPage, within } from '@vantora/browser/page.ts';
import type { Browser } from '@vantora/browser/startBrowser.ts';
import { randomUUID } from 'node:crypto';
import type { FilmServer } from '../film/filmServer.ts';
import { scriptFailures } from '../page/answers.ts';
import { type FramePageSetup, MARK_BYTES, pictureBytes } from '../page/messages.ts';
import type { Picture, Pictures } from './pictures.ts';
import { openPrivateFile } from './privateFiles.ts';
import { RenderFailure } from './renderFailure.ts';

/** One picture is drawn while another is converted, and a third is read. */
const SLOTS = 3;

const READY_WITHIN_S = 60;
const neverReady = `The film's page was not ready after ${READY_WITHIN_S} s: one of its scripts never ends, or it waits for something that does not come.`;

/** A page of the film that draws frames for a render. Several stand side by side. */
export interface FramePage {
  readonly framesInHand: number;
  /** It has crashed or was closed, and would answer nothing any more. */
  hasStopped(): boolean;
  /** Fails when the page has crashed. `footage` tells where the pictures of its videos lie. */
  capture(frame: number, footage: { index: number; at: number }[]): Promise<Picture>;
  /** What the film's scripts have thrown in this page so far. */
  scriptFailures(): Promise<string[]>;
  close(options?: { keepsPage?: boolean }): Promise<void>;
}

export interface FramePageParts {
  browser: Browser;
  server: FilmServer;
  pictures: Pictures;
  setup: Omit<FramePageSetup, 'socket' | 'file' | 'slots'>;
  /** What the pictures that are taken of a page come as. */
  taken: 'png' | 'jpeg';
}

/** Opens the film's page and waits for all that its first picture needs. */
export async function loadFilm(
  browser: Browser,
  address: string,
  view: { width: number; height: number; scale: number; transparent: boolean },
) {
  const page = await openPage(browser, {
    ...view,
    staysIn: new URL('.', address).href,
    timeoutMs: READY_WITHIN_S * 1000,
  });
  const ready = page.go(address).then(() => page.run('__vnaCapture.ready()'));
  await whileAlive(page, ready).catch((cause: Error) => {
    throw cause.name === 'TimeLimit'
      ? new RenderFailure('broken_film', neverReady, { cause })
      : new RenderFailure(
          'page_crashed',
          'The film stopped the browser while it was loading. Make it lighter, or close other programs, then export again.',
          { cause },
        );
  });
  return page;
}

/** Makes a loaded page draw frames, two at a time. It keeps nothing from one frame to the next. */
export async function startFramePage(
  page: Page,
  { browser, server, pictures, setup, taken }: FramePageParts,
): Promise<FramePage> {
  const { address, opened } = server.awaitSocket();
  const own: FramePageSetup = { ...setup, socket: address, file: randomUUID(), slots: SLOTS };
  await whileAlive(page, page.run(`__vnaCapture.begin(${JSON.stringify(own)})`));
  const socket = await within(whileAlive(page, opened), READY_WITHIN_S * 1000, 'There was no frame page').catch(
    (cause: Error) => {
      throw cause.name === 'TimeLimit' ? new RenderFailure('broken_film', neverReady, { cause }) : cause;
    },
  );
  const file = await openPrivateFile(browser.profile, own.file);

  const drawsItself = setup.pixels !== null;
  const size = pictureBytes(setup, setup.pixels ?? 'yuv420p');
  const free = Array.from({ length: SLOTS }, (_, slot) => slot);
  const awaited = new Map<number, { slot: number; done: (picture: Picture) => void; fail: (why: unknown) => void }>();
  /** Answers are taken up one after another: "same" means the picture before. */
  let last: Promise<Picture | undefined> = Promise.resolve(undefined);

  const read = async (slot: number): Promise<Picture> => {
    if (!drawsItself) return { bytes: await takePicture(page, taken), holders: Infinity };
    const picture = pictures.take();
    const { bytesRead } = await file.read(picture.bytes, 0, size, MARK_BYTES + slot * size);
    if (bytesRead !== size) throw new Error('A picture is not whole.');
    return picture;
  };
  socket.on('message', (message: Buffer) => {
    const [number, same, ...why] = message.toString().split(' ');
    const request = awaited.get(Number(number));
    if (!request) return;
    awaited.delete(Number(number));
    if (same === 'failed') {
      const seconds = ((Number(number) * setup.rate.den) / setup.rate.num).toFixed(1);
      const words = why.join(' ').split('\n')[0];
      return request.fail(new RenderFailure('broken_film', `A script of the film failed at ${seconds} s: ${words}`));
    }
    last = last.then(async (before) => {
      const picture = same && drawsItself ? before! : await read(request.slot);
      if (picture !== before) pictures.release(before);
      free.push(request.slot);
      picture.holders += 1; // the page keeps it for frames that look the same
      request.done(picture);
      return picture;
    });
    last.catch(request.fail);
  });
  let hasStopped = false;
  const stop = (why: string) => {
    hasStopped = true;
    for (const { fail } of awaited.values()) fail(new Error(why));
    awaited.clear();
  };
  const offCrash = page.session.on('Inspector.targetCrashed', () => stop('The page has crashed.'));
  const gone = () => stop('The page is gone.');
  page.session.gone.addEventListener('abort', gone, { once: true });

  return {
    framesInHand: drawsItself && setup.isFree ? SLOTS - 1 : 1,
    hasStopped: () => hasStopped,
    capture: (frame, footage) =>
      new Promise((done, fail) => {
        const slot = free.shift()!;
        awaited.set(frame, { slot, done, fail });
        socket.send([frame, slot, ...footage.flatMap(({ index, at }) => [index, at])].join(' '));
      }),
    scriptFailures: () => whileAlive(page, page.ask(scriptFailures, '__vnaCapture.failures()')).catch(() => []),
    async close({ keepsPage = false } = {}) {
      offCrash();
      page.session.gone.removeEventListener('abort', gone);
      stop('The page was closed.');
      socket.terminate();
      if (!keepsPage) await page.close();
      await file.close();
    },
  };
}

/** Packed as loosely as can be: it is unpacked at once. */
async function takePicture({ session }: Page, format: 'png' | 'jpeg'): Promise<Uint8Array> {
  const { data } = await session.send('Page.captureScreenshot', {
    format,
    optimizeForSpeed: true,
    ...(format === 'jpeg' && { quality: 90 }),
  });
  return Buffer.from(data, 'base64');
}

/** Fails as soon as the page has gone: nothing more would be heard of it. */
export function whileAlive<Value>({ session }: Page, work: Promise<Value>): Promise<Value> {
  return new Promise((done, fail) => {
    const gone = () => fail(new Error('The page is gone.'));
    const off = session.on('Inspector.targetCrashed', gone);
    session.gone.addEventListener('abort', gone, { once: true });
    work.then(done, fail).finally(() => {
      off();
      session.gone.removeEventListener('abort', gone);
    });
  });
}
