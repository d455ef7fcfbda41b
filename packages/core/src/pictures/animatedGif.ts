/** How an animated GIF repeats, and what becomes of a frame when the next one is drawn. Works on the file's bytes. */

interface GifFrame {
  /** Offset of the packed byte of the frame's graphic control extension. */
  control: number | null;
  hasOwnColors: boolean;
}

export interface AnimatedGif {
  frames: GifFrame[];
  /** 0 repeats for ever; null where the file does not say. */
  loopCount: number | null;
}

const TRAILER = 0x3b;
const IMAGE = 0x2c;
const EXTENSION = 0x21;
const GRAPHIC_CONTROL = 0xf9;
const APPLICATION = 0xff;

const CLEAR = 0x08;
const DISPOSAL = 0x1c;
const TRANSPARENT = 0x01;

/** Null for what is no GIF, or ends before it is whole. */
export function parseAnimatedGifMetadata(bytes: Uint8Array): AnimatedGif | null {
  if (!/^GIF8[79]a$/.test(String.fromCharCode(...bytes.subarray(0, 6)))) return null;
  const gif: AnimatedGif = { frames: [], loopCount: null };
  let control: number | null = null;
  let at = 13 + colorTableBytes(bytes[10]);
  while (at < bytes.length) {
    const block = bytes[at];
    if (block === TRAILER) return gif;
    if (block === IMAGE) {
      const packed = bytes[at + 9];
      const end = skipSubBlocks(bytes, at + 10 + colorTableBytes(packed) + 1); // one byte tells how the picture is packed
      if (packed === undefined || end === null) return null;
      gif.frames.push({ control, hasOwnColors: colorTableBytes(packed) > 0 });
      control = null;
      at = end;
      continue;
    }
    if (block !== EXTENSION) return null;
    if (bytes[at + 1] === APPLICATION) {
      const extension = readApplicationExtension(bytes, at + 2);
      if (!extension) return null;
      gif.loopCount ??= extension.loopCount;
      at = extension.nextOffset;
      continue;
    }
    if (bytes[at + 1] === GRAPHIC_CONTROL) control = at + 3;
    const end = skipSubBlocks(bytes, at + 2);
    if (end === null) return null;
    at = end;
  }
  return null;
}

/** Begins at the extension's block size. Null for data that ends inside it. */
export function readApplicationExtension(
  bytes: Uint8Array,
  offset: number,
): { nextOffset: number; loopCount: number | null } | null {
  const nameEnd = offset + 1 + (bytes[offset] ?? Infinity);
  if (nameEnd > bytes.length) return null;
  const name = String.fromCharCode(...bytes.subarray(offset + 1, nameEnd));
  const repeats = name === 'NETSCAPE2.0' || name === 'ANIMEXTS1.0';
  let loopCount: number | null = null;
  for (let at = nameEnd; at < bytes.length;) {
    const size = bytes[at]!;
    if (size === 0) return { nextOffset: at + 1, loopCount };
    if (at + 1 + size > bytes.length) return null;
    if (repeats && size >= 3 && bytes[at + 1] === 1) loopCount = bytes[at + 2]! + bytes[at + 3]! * 256;
    at += 1 + size;
  }
  return null;
}

/** Whether a frame that is cleared follows one that was left in place: decoders differ on what remains of that one. */
export function gifClearsAfterLeavingFrameInPlace(bytes: Uint8Array): boolean {
  const disposals = (parseAnimatedGifMetadata(bytes)?.frames ?? []).map(({ control }) =>
    control === null ? 0 : bytes[control]! & DISPOSAL,
  );
  const left = disposals.findIndex((disposal) => disposal < CLEAR);
  return left !== -1 && disposals.includes(CLEAR, left);
}

/** Lets every frame be cleared before the next one is drawn. False where the frames cannot be read. */
export function clearGifFramesBeforeNext(bytes: Uint8Array): boolean {
  const gif = parseAnimatedGifMetadata(bytes);
  if (!gif) return false;
  const controls = gif.frames.flatMap(({ control, hasOwnColors }) =>
    control === null ? [] : [{ control, hasOwnColors }],
  );
  for (const { control } of controls) bytes[control] = (bytes[control]! & ~DISPOSAL) | CLEAR;

  // The colour index behind the delay's two bytes is the one that is not drawn.
  const shared = controls.filter(({ hasOwnColors }) => !hasOwnColors).map(({ control }) => control);
  const clear = shared.find((control) => bytes[control]! & TRANSPARENT);
  if (clear === undefined) return true;
  for (const control of shared) {
    if (bytes[control]! & TRANSPARENT) continue;
    bytes[control]! |= TRANSPARENT;
    bytes[control + 3] = bytes[clear + 3]!;
  }
  return true;
}

function colorTableBytes(packed = 0): number {
  return packed & 0x80 ? 3 * 2 ** ((packed & 7) + 1) : 0;
}

function skipSubBlocks(bytes: Uint8Array, offset: number): number | null {
  for (let at = offset; at < bytes.length; at += 1 + bytes[at]!) if (bytes[at] === 0) return at + 1;
  return null;
}
