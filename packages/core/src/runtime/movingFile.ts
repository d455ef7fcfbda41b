/** An animated picture, whose frames are shown by whoever knows the film's time: browsers run them by a clock of their own. */
export interface MovingFile {
  decoder: ImageDecoder;
  size: { width: number; height: number };
  /** Seconds at which each of its frames gives way to the next. */
  ends: number[];
  /** Times that it plays; then its last frame stays. */
  rounds: number;
}

/** Kinds of pictures that may move, and how a decoder is told of them. */
const KINDS: Record<string, string> = { gif: 'image/gif', webp: 'image/webp', apng: 'image/png' };
/** Browsers take a frame that says it lasts no time for one that says nothing. Seconds. */
const SHORTEST = 0.011;
const UNTOLD = 0.1;

export function mayMove(address: string): boolean {
  return typeOf(address) !== undefined;
}

/** Undefined for a picture that stands still. */
export async function openMovingFile(address: string): Promise<MovingFile | undefined> {
  const data = await (await fetch(address)).arrayBuffer();
  const decoder = new ImageDecoder({ data, type: typeOf(address)! });
  await Promise.all([decoder.tracks.ready, decoder.completed]);
  const { frameCount = 0, repetitionCount = 0 } = decoder.tracks.selectedTrack ?? {};
  if (frameCount <= 1) {
    decoder.close();
    return undefined;
  }
  const ends: number[] = [];
  const size = { width: 0, height: 0 };
  for (let frameIndex = 0; frameIndex < frameCount; frameIndex += 1) {
    const { image } = await decoder.decode({ frameIndex });
    const seconds = (image.duration ?? 0) / 1e6;
    ends.push((ends.at(-1) ?? 0) + (seconds < SHORTEST ? UNTOLD : seconds));
    Object.assign(size, { width: image.displayWidth, height: image.displayHeight });
    image.close();
  }
  return { decoder, size, ends, rounds: repetitionCount + 1 };
}

export async function drawFrame(
  { decoder }: MovingFile,
  frameIndex: number,
  canvas: HTMLCanvasElement | OffscreenCanvas,
): Promise<void> {
  const { image } = await decoder.decode({ frameIndex });
  const context = canvas.getContext('2d') as CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;
  context.globalCompositeOperation = 'copy';
  context.drawImage(image, 0, 0);
  image.close();
}

/** Which frame is seen so many seconds after the first. */
export function frameAfter({ ends, rounds }: MovingFile, passed: number): number {
  const length = ends.at(-1)!;
  if (passed >= length * rounds) return ends.length - 1;
  const within = Math.max(0, passed) % length;
  return Math.max(
    0,
    ends.findIndex((end) => within < end - 1e-6),
  );
}

function typeOf(address: string): string | undefined {
  const [, inData, ending] = /^data:image\/(\w+)|\.(\w+)(?:[?#].*)?$/i.exec(address) ?? [];
  return KINDS[(inData ?? ending ?? '').toLowerCase()];
}
