/**
 * What passes the frames on: takes requests from the renderer, hands them to the page, and puts the page's pictures into
 * a private file of the browser, from which the renderer reads them. That is by far the cheapest way out of a page.
 */
import {
  type FootagePicture,
  type FootagePixels,
  type FrameAnswer,
  type FrameRequest,
  type FramePageSetup,
  MARK_BYTES,
  pictureBytes,
} from './messages.ts';
import { pixelsCode } from './pixels.data.ts';

interface PrivateFile {
  read(into: Uint8Array, options: { at: number }): number;
  write(bytes: Uint8Array, options: { at: number }): number;
  truncate(size: number): void;
}

const scope = self as unknown as {
  postMessage(message: unknown, transfer: Transferable[]): void;
  onmessage: ((event: MessageEvent) => void) | null;
};

// Asked for at once: the browser starts its storage with the first question, while the film still loads.
const folder = navigator.storage.getDirectory();

async function openPrivateFile(name: string, mode?: string): Promise<PrivateFile> {
  const file = (await (await folder).getFileHandle(name, { create: true })) as unknown as {
    createSyncAccessHandle(options?: { mode: string }): Promise<PrivateFile>;
  };
  return file.createSyncAccessHandle(mode === undefined ? undefined : { mode });
}

/** The routines' own data lie below. */
const FREE_MEMORY = 1024;

type Convert = (from: number, to: number, width: number, height: number) => void;

/** Turns the frames of videos into what pages draw, and drawn pictures into frames. Both use one memory, in turns. */
async function createConverters(setup: FramePageSetup) {
  const areas = [setup, ...(setup.footage?.clips ?? [])].map(({ width, height }) => width * height * 5.5);
  const memory = new WebAssembly.Memory({ initial: Math.ceil((FREE_MEMORY + Math.max(...areas)) / 65_536) });
  const code = Uint8Array.from(atob(pixelsCode), (letter) => letter.charCodeAt(0));
  const { instance } = await WebAssembly.instantiate(code, { env: { memory } });
  const { toI420, toRGBA } = instance.exports as unknown as Record<'toI420' | 'toRGBA', Convert>;
  const area = (at: number, size: number) => new Uint8Array(memory.buffer, FREE_MEMORY + at, size);
  return {
    /** The answer holds until the next call. */
    toFilm(pixels: ArrayBuffer): Uint8Array {
      if (setup.pixels !== 'yuv420p') return new Uint8Array(pixels);
      const { width, height } = setup;
      area(0, pixels.byteLength).set(new Uint8Array(pixels));
      toI420(FREE_MEMORY, FREE_MEMORY + pixels.byteLength, width, height);
      return area(pixels.byteLength, pictureBytes(setup, 'yuv420p'));
    },
    /** `read` fills the picture as it lies in the file. */
    toPage({ width, height }: FootagePixels, read: (into: Uint8Array) => void, pixels: ArrayBuffer) {
      const size = width * height * 1.5;
      read(area(0, size));
      toRGBA(FREE_MEMORY, FREE_MEMORY + size, width, height);
      new Uint8Array(pixels).set(area(size, width * height * 4));
    },
  };
}

async function begin(setup: FramePageSetup) {
  const [file, converters, footage] = await Promise.all([
    openPrivateFile(setup.file),
    createConverters(setup),
    setup.footage && openPrivateFile(setup.footage.file, 'readwrite-unsafe'),
  ]);
  const size = pictureBytes(setup, setup.pixels ?? 'yuv420p');
  file.truncate(MARK_BYTES + setup.slots * size);
  file.write(new TextEncoder().encode(setup.file), { at: 0 });
  footage?.write(new TextEncoder().encode(setup.footage!.file), { at: 0 }); // whoever is first

  const socket = new WebSocket(setup.socket);
  const spare: ArrayBuffer[][] = [];

  const readFootage = (index: number, at: number): FootagePicture => {
    const clip = setup.footage!.clips.find((one) => one.index === index)!;
    const pixels = spare[index]?.pop() ?? new ArrayBuffer(clip.width * clip.height * 4);
    const read = (into: Uint8Array) => void footage!.read(into, { at });
    if (clip.pixels === 'yuv420p') converters.toPage(clip, read, pixels);
    else read(new Uint8Array(pixels));
    return { index, pixels };
  };

  /** "FRAME SLOT", then "CLIP PLACE" for each video that is seen. */
  socket.onmessage = ({ data }: MessageEvent<string>) => {
    const [frame = 0, slot = 0, ...rest] = data.split(' ').map(Number);
    const pictures: FootagePicture[] = [];
    for (let index = 0; index < rest.length; index += 2) pictures.push(readFootage(rest[index]!, rest[index + 1]!));
    const request: FrameRequest = { frame, slot, footage: pictures };
    scope.postMessage(
      request,
      pictures.map(({ pixels }) => pixels),
    );
  };

  /** Answers "FRAME" when the picture lies in its slot, "FRAME same" when it is the one before, "FRAME failed WHY". */
  scope.onmessage = ({ data }: MessageEvent<FrameAnswer>) => {
    for (const { index, pixels } of data.footage) (spare[index] ??= []).push(pixels);
    if (data.failure) return socket.send(`${data.frame} failed ${data.failure}`);
    if (!data.pixels) return socket.send(`${data.frame} same`);
    file.write(converters.toFilm(data.pixels), { at: MARK_BYTES + data.slot * size });
    socket.send(`${data.frame}`);
    scope.postMessage(data.pixels, [data.pixels]);
  };
}

scope.onmessage = ({ data }: MessageEvent<FramePageSetup>) => void begin(data);
