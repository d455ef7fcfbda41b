/**
 * The first half of a lane: puts the film to a moment, lets the browser draw it into a canvas, and reads the pixels.
 * Runs in every page that is rendered, before the film's own scripts.
 */
import { isTransparent, readFilm } from './filmFacts.ts';
import { standInForVideos } from './footage.ts';
import {
  CAPTURE_ID,
  FOOTAGE_ATTR,
  type FootagePicture,
  type FrameAnswer,
  type FrameRequest,
  type LaneSetup,
} from './messages.ts';

interface LayoutCanvas extends HTMLCanvasElement {
  requestPaint(): void;
  onpaint: (() => void) | null;
}
interface ElementDrawing extends CanvasRenderingContext2D {
  drawElementImage(element: Element, x: number, y: number): void;
}
interface FilmPlayer {
  renderSeek(seconds: number, framesPerSecond?: number): Promise<void>;
  getDuration(): number;
}

const page = window as unknown as { __player: FilmPlayer; __renderReady: boolean; __vnaCapture: unknown };

/** Strips of this size stay below that of a layer which the browser keeps and uses again. */
const STRIP_PIXELS = 1920 * 120;

function begin(setup: LaneSetup) {
  const { width, height, rate } = setup;
  const videos = [...document.querySelectorAll<HTMLCanvasElement>(`canvas[${FOOTAGE_ATTR}]`)];
  for (const clip of setup.footage?.clips ?? []) {
    Object.assign(videos[clip.index]!, { width: clip.width, height: clip.height });
  }
  const painter = setup.pixels ? createPainter(width, height) : undefined;
  const spare: ArrayBuffer[] = [];

  const draw = async ({ frame, slot, footage }: FrameRequest): Promise<FrameAnswer> => {
    for (const picture of footage) showPicture(videos[picture.index]!, picture);
    await page.__player.renderSeek((frame * rate.den) / rate.num, rate.num / rate.den);
    if (!painter) {
      await nextFrame();
      return { frame, slot, footage };
    }
    if (!(await painter.paint(footage.length > 0))) return { frame, slot, footage };
    const pixels = spare.pop() ?? new ArrayBuffer(width * height * 4);
    await painter.read(pixels);
    return { frame, slot, pixels, footage };
  };

  const worker = new Worker(setup.worker);
  let last = Promise.resolve();
  worker.onmessage = ({ data }: MessageEvent<FrameRequest | ArrayBuffer>) => {
    if (data instanceof ArrayBuffer) return void spare.push(data);
    last = last.then(async () => {
      const answer = await draw(data);
      const buffers = [...answer.footage.map(({ pixels }) => pixels), ...(answer.pixels ? [answer.pixels] : [])];
      worker.postMessage(answer, buffers);
    });
  };
  worker.postMessage(setup);
}

/** Draws the page into the canvas that holds it. */
function createPainter(width: number, height: number) {
  const canvas = document.getElementById(CAPTURE_ID) as LayoutCanvas;
  Object.assign(canvas, { width, height });
  const film = canvas.firstElementChild as HTMLElement;
  // A page is as white as paper where it says nothing else; without that, frames would show through one another.
  if (isTransparent(film)) film.style.backgroundColor = 'white';
  const context = canvas.getContext('2d', { alpha: false, willReadFrequently: true }) as ElementDrawing;
  const strips = createStrips(width, height);
  /** What draws without touching the page would be missed by the browser's own word on whether anything has changed. */
  const tellsChanges = document.querySelector(`canvas:not(#${CAPTURE_ID}, [${FOOTAGE_ATTR}]), iframe`) === null;
  let wasPainted = false;
  let hasPicture = false;

  canvas.onpaint = () => {
    const strip = strips.begin();
    for (let top = 0; top < height; top += strip) {
      context.save();
      context.beginPath();
      context.rect(0, top, width, strip);
      context.clip();
      context.drawElementImage(film, 0, 0);
      context.restore();
    }
    wasPainted = true;
  };

  return {
    /** False when the page looks as it did before; then nothing is drawn. */
    async paint(hasChanged: boolean): Promise<boolean> {
      wasPainted = false;
      if (!hasPicture || !tellsChanges || hasChanged) canvas.requestPaint();
      do await nextFrame();
      while (!wasPainted && !hasPicture);
      hasPicture = true;
      return wasPainted;
    },
    async read(pixels: ArrayBuffer) {
      const picture = new VideoFrame(canvas, { timestamp: 0 });
      await picture.copyTo(new Uint8Array(pixels));
      picture.close();
      strips.end();
    },
  };
}

/** Most pages are drawn faster in strips, some with many filters slower: the first frames are tried both ways. */
function createStrips(width: number, height: number) {
  // A strip cuts off what a blur behind an element takes from its neighbour.
  const hasBlurBehind = [...document.querySelectorAll('*')].some(
    (element) => getComputedStyle(element).backdropFilter !== 'none',
  );
  const ways = hasBlurBehind ? [height] : [Math.ceil(STRIP_PIXELS / width), height];
  const tried = ways.map((strip) => ({ strip, ms: Infinity }));
  let way = tried[0]!;
  let frames = 0;
  let began = 0;
  return {
    begin(): number {
      frames += 1;
      way = frames < 7 ? tried[frames % tried.length]! : tried.reduce((one, two) => (two.ms < one.ms ? two : one));
      began = performance.now();
      return way.strip;
    },
    /** What was drawn is only worked out when its pixels are read. */
    end() {
      way.ms = Math.min(way.ms, performance.now() - began);
    },
  };
}

const channel = new MessageChannel();
/** Resolves once the page has been laid out and, where that was needed, painted. */
function nextFrame() {
  return new Promise<void>((resolve) => {
    channel.port1.onmessage = () => resolve();
    requestAnimationFrame(() => channel.port2.postMessage(null));
  });
}

function showPicture(canvas: HTMLCanvasElement, { pixels }: FootagePicture) {
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  context.putImageData(new ImageData(new Uint8ClampedArray(pixels), canvas.width, canvas.height), 0, 0);
}

function ready() {
  return new Promise<void>((resolve) => {
    const look = () => (page.__renderReady ? resolve() : void setTimeout(look, 10));
    look();
  });
}

standInForVideos();
page.__vnaCapture = { ready, begin, read: () => readFilm(page.__player) };
