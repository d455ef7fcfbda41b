/**
 * The second half of a lane: takes requests from the renderer, hands them to the page, and puts the page's pictures into
 * a private file of the browser, from which the renderer reads them. That is by far the cheapest way out of a page.
 */
import {
  type FootagePicture,
  type FrameAnswer,
  type FrameRequest,
  type LaneSetup,
  MARK_BYTES,
  pictureBytes,
} from './messages.ts';
import { toI420Code } from './toI420.data.ts';

interface PrivateFile {
  read(into: Uint8Array, options: { at: number }): number;
  write(bytes: Uint8Array, options: { at: number }): number;
  truncate(size: number): void;
}

const scope = self as unknown as {
  postMessage(message: unknown, transfer: Transferable[]): void;
  onmessage: ((event: MessageEvent) => void) | null;
};

async function openPrivateFile(name: string, mode?: string): Promise<PrivateFile> {
  const folder = await navigator.storage.getDirectory();
  const file = (await folder.getFileHandle(name, { create: true })) as unknown as {
    createSyncAccessHandle(options?: { mode: string }): Promise<PrivateFile>;
  };
  return file.createSyncAccessHandle(mode === undefined ? undefined : { mode });
}

async function converter({ width, height, pixels: wanted }: LaneSetup) {
  if (wanted !== 'yuv420p') return (pixels: ArrayBuffer) => new Uint8Array(pixels);
  const from = 1024; // the routine's own data lie below
  const to = from + width * height * 4;
  const size = (width * height * 3) / 2;
  const memory = new WebAssembly.Memory({ initial: Math.ceil((to + size) / 65_536) });
  const code = Uint8Array.from(atob(toI420Code), (letter) => letter.charCodeAt(0));
  const { instance } = await WebAssembly.instantiate(code, { env: { memory } });
  const toI420 = instance.exports.toI420 as (from: number, to: number, width: number, height: number) => void;
  const input = new Uint8Array(memory.buffer, from, width * height * 4);
  const output = new Uint8Array(memory.buffer, to, size);
  return (pixels: ArrayBuffer) => {
    input.set(new Uint8Array(pixels));
    toI420(from, to, width, height);
    return output;
  };
}

async function begin(setup: LaneSetup) {
  const [file, convert, footage] = await Promise.all([
    openPrivateFile(setup.file),
    converter(setup),
    setup.footage && openPrivateFile(setup.footage.file, 'readwrite-unsafe'),
  ]);
  const size = pictureBytes(setup, setup.pixels ?? 'yuv420p');
  file.truncate(MARK_BYTES + setup.slots * size);
  file.write(new TextEncoder().encode(setup.file), { at: 0 });
  footage?.write(new TextEncoder().encode(setup.footage!.file), { at: 0 }); // whoever is first

  const socket = new WebSocket(setup.socket);
  const spare: ArrayBuffer[][] = [];

  const readFootage = (index: number, at: number): FootagePicture => {
    const { width, height } = setup.footage!.clips.find((clip) => clip.index === index)!;
    const pixels = spare[index]?.pop() ?? new ArrayBuffer(width * height * 4);
    footage!.read(new Uint8Array(pixels), { at });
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

  /** Answers "FRAME" when the picture lies in its slot, "FRAME same" when it is the one before. */
  scope.onmessage = ({ data }: MessageEvent<FrameAnswer>) => {
    for (const { index, pixels } of data.footage) (spare[index] ??= []).push(pixels);
    if (!data.pixels) return socket.send(`${data.frame} same`);
    file.write(convert(data.pixels), { at: MARK_BYTES + data.slot * size });
    socket.send(`${data.frame}`);
    scope.postMessage(data.pixels, [data.pixels]);
  };
}

scope.onmessage = ({ data }: MessageEvent<LaneSetup>) => void begin(data);
