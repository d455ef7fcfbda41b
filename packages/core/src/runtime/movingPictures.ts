import { createOverlay, type Overlay } from './looks/overlay.ts';

interface Moving {
  decoder: ImageDecoder;
  /** Seconds at which each of its frames gives way to the next. */
  ends: number[];
  /** Times that it plays; then its last frame stays. */
  rounds: number;
  overlay: Overlay;
  /** The frame that its canvas holds once `drawing` is done. */
  drawn: number;
  drawing: Promise<void>;
}

/** Kinds of pictures that may move, and how a decoder is told of them. */
const KINDS: Record<string, string> = { gif: 'image/gif', webp: 'image/webp' };
/** Browsers take a frame that says it lasts no time for one that says nothing. Seconds. */
const SHORTEST = 0.011;
const UNTOLD = 0.1;

/** Shows animated GIF and WebP pictures at the film's time: browsers run them by a clock that nobody can set. */
export function createMovingPictures(page: Document, clipStartOf: (element: Element) => number) {
  const known = new Map<HTMLImageElement, { address: string; moving?: Moving; loaded: Promise<void> }>();
  let now = 0;

  const load = async (image: HTMLImageElement, address: string, type: string) => {
    const decoder = await open(address, type);
    if (!decoder) return;
    const { size, ends } = await readFrames(decoder);
    const own = known.get(image);
    if (own?.address !== address) return decoder.close();
    const overlay = createOverlay(image);
    Object.assign(overlay.canvas, size);
    const rounds = decoder.tracks.selectedTrack!.repetitionCount + 1;
    own.moving = { decoder, ends, rounds, overlay, drawn: -1, drawing: Promise.resolve() };
    show(image, own.moving);
    await own.moving.drawing;
    follow(own.moving);
  };
  const drop = (image: HTMLImageElement) => {
    const moving = known.get(image)?.moving;
    moving?.overlay.remove();
    moving?.decoder.close();
    known.delete(image);
  };

  const show = (image: HTMLImageElement, moving: Moving) => {
    const frame = frameAt(moving, now - clipStartOf(image));
    if (frame === moving.drawn) return;
    moving.drawn = frame;
    moving.drawing = moving.drawing
      .then(() => (moving.drawn === frame ? draw(moving, frame) : undefined)) // else the film has gone on
      .catch(() => {}); // its element has left the page
  };
  const follow = ({ overlay }: Moving) => overlay.follow(() => overlay.canvas);

  return {
    /** Looks for new ones. */
    resolve() {
      for (const [image, { address }] of known) if (!image.isConnected || address !== image.currentSrc) drop(image);
      for (const image of page.images) {
        const address = image.currentSrc;
        const type = typeOf(address);
        if (!type || known.has(image)) continue;
        // What cannot be read is left to the browser.
        known.set(image, { address, loaded: load(image, address, type).catch(() => {}) });
      }
    },
    seek(time: number) {
      now = time;
      for (const [image, { moving }] of known) if (moving) show(image, moving);
    },
    /** Lays each over its element, which may have moved, come or gone. */
    follow() {
      for (const { moving } of known.values()) if (moving) follow(moving);
    },
    async settled() {
      await Promise.all([...known.values()].map(({ loaded }) => loaded));
      for (const { moving } of known.values()) await moving?.drawing;
    },
  };
}

function typeOf(address: string): string | undefined {
  const [, inData, ending] = /^data:image\/(\w+)|\.(\w+)(?:[?#].*)?$/i.exec(address) ?? [];
  return KINDS[(inData ?? ending ?? '').toLowerCase()];
}

/** Undefined for a picture that stands still. */
async function open(address: string, type: string): Promise<ImageDecoder | undefined> {
  const decoder = new ImageDecoder({ data: await (await fetch(address)).arrayBuffer(), type });
  await Promise.all([decoder.tracks.ready, decoder.completed]);
  if ((decoder.tracks.selectedTrack?.frameCount ?? 0) > 1) return decoder;
  decoder.close();
  return undefined;
}

async function readFrames(decoder: ImageDecoder) {
  const ends: number[] = [];
  const size = { width: 0, height: 0 };
  for (let frameIndex = 0; frameIndex < decoder.tracks.selectedTrack!.frameCount; frameIndex += 1) {
    const { image } = await decoder.decode({ frameIndex });
    const seconds = (image.duration ?? 0) / 1e6;
    ends.push((ends.at(-1) ?? 0) + (seconds < SHORTEST ? UNTOLD : seconds));
    Object.assign(size, { width: image.displayWidth, height: image.displayHeight });
    image.close();
  }
  return { ends, size };
}

async function draw({ decoder, overlay }: Moving, frameIndex: number) {
  const { image } = await decoder.decode({ frameIndex });
  const context = overlay.canvas.getContext('2d')!;
  context.globalCompositeOperation = 'copy';
  context.drawImage(image, 0, 0);
  image.close();
}

function frameAt({ ends, rounds }: Moving, passed: number): number {
  const length = ends.at(-1)!;
  if (passed >= length * rounds) return ends.length - 1;
  const within = Math.max(0, passed) % length;
  return Math.max(
    0,
    ends.findIndex((end) => within < end - 1e-6),
  );
}
