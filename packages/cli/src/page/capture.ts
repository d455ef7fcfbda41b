/**
 * What draws frames in a page of the film: puts the film to a moment, lets the browser draw it into a canvas, and reads the pixels.
 * Runs in every page that is rendered, before the film's own scripts.
 */
import { readFilm } from './filmFacts.ts';
import { answerForMedia } from './answerForMedia.ts';
import { keepDrawings } from './fitCanvases.ts';
import { hearFailures } from './hearFailures.ts';
import { hearOwnWays } from './hearOwnWays.ts';
import { lostLetters } from './lostLetters.ts';
import { FOOTAGE_TAG, type FrameAnswer, type FramePageSetup, type FrameRequest } from './messages.ts';
import { nextFrame } from './nextFrame.ts';
import { createPainter } from './painter.ts';
import { readWords, showInk, wordPlaces } from './readWords.ts';
import { showPicture } from './showPicture.ts';

interface FilmPlayer {
  renderSeek(seconds: number, framesPerSecond?: number): Promise<boolean>;
  whenReady(): Promise<void>;
  isFree(): Promise<boolean>;
  setFree(free: boolean): void;
  getDuration(): number;
  gradePixels(element: Element, image: ImageData): void;
}

const page = window as unknown as { __player: FilmPlayer };

/** Started while the film loads, where it is known that the page will draw. */
const earlyAddress = document.currentScript?.dataset.worker;
const earlyWorker = earlyAddress === undefined ? undefined : new Worker(earlyAddress);
/** Taken before the film's own are given its time. */
const { Worker: OwnWorker } = window;

function begin(setup: FramePageSetup) {
  const { width, height, rate } = setup;
  page.__player.setFree(setup.isFree);
  const videos = [...document.querySelectorAll<HTMLElement>(FOOTAGE_TAG)];
  for (const clip of setup.footage?.clips ?? []) {
    Object.assign(videos[clip.index]!.firstElementChild!, { width: clip.width, height: clip.height });
  }
  const painter = setup.pixels ? createPainter(width, height, videos) : undefined;
  const spare: ArrayBuffer[] = [];

  const draw = async ({ frame, slot, footage }: FrameRequest): Promise<FrameAnswer> => {
    await page.__player.renderSeek((frame * rate.den) / rate.num, rate.num / rate.den);
    for (const { index, pixels } of footage) {
      const { width: across, height: down } = videos[index]!.firstElementChild as HTMLCanvasElement;
      page.__player.gradePixels(videos[index]!, new ImageData(new Uint8ClampedArray(pixels), across, down));
    }
    if (!painter) {
      for (const picture of footage) showPicture(videos[picture.index]!, picture);
      await nextFrame();
      return { frame, slot, footage };
    }
    if (!(await painter.paint(footage))) return { frame, slot, footage };
    const pixels = spare.pop() ?? new ArrayBuffer(width * height * 4);
    await painter.read(pixels);
    return { frame, slot, pixels, footage };
  };

  const worker = earlyWorker ?? new OwnWorker(setup.worker);
  let last = Promise.resolve();
  worker.onmessage = ({ data }: MessageEvent<FrameRequest | ArrayBuffer>) => {
    if (data instanceof ArrayBuffer) return void spare.push(data);
    last = last.then(async () => {
      const answer = await draw(data).catch((failure: unknown): FrameAnswer => ({
        ...data,
        failure: String(failure),
      }));
      const buffers = [...answer.footage.map(({ pixels }) => pixels), ...(answer.pixels ? [answer.pixels] : [])];
      worker.postMessage(answer, buffers);
    });
  };
  worker.postMessage(setup);
}

answerForMedia();
keepDrawings();
const ownWays = hearOwnWays();
const capture = Object.freeze({
  ready: () => page.__player.whenReady(),
  begin,
  failures: hearFailures(),
  seek: (seconds: number) => page.__player.renderSeek(seconds),
  async read() {
    const facts = await readFilm(page.__player);
    return { ...facts, addsSound: facts.addsSound || ownWays.makesSound };
  },
  ownWays: () => ({ ...ownWays, lostLetters: lostLetters() }),
  words: () => readWords(page.__player, page.__player.getDuration()),
  wordPlaces,
  showInk,
});
// The film's scripts cannot put another in its place. They can still change what it is made of, so its answers are checked.
Object.defineProperty(window, '__vnaCapture', { value: capture });
