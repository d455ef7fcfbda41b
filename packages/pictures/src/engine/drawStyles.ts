/*
 * Turns a cut-out thing with transparency into a new picture with its chosen looks baked in. The
 * texture is laid on the thing first, then a transparent border is added so that outline and
 * shadow have space. Both of these are computed from the alpha channel alone and stacked beneath
 * the thing. Last, the border is trimmed to what was drawn or cut off again, depending on
 * isCropped.
 */
import type { CutoutStyles, CutoutTexture } from '@vantora/studio-contracts/media/pictureCommit.ts';
import { openPicture } from '@vantora/system/pictures/openPicture.ts';
import type { Blend } from 'sharp';
import type { Rgb } from './raster.ts';

/** Styles are measured on a picture of this size. */
const usualSide = 1920;

/** As the pictures' library calls them, where it has them. */
const blends: Record<string, Blend> = {
  ...{ multiply: 'multiply', screen: 'screen', overlay: 'overlay', darken: 'darken', lighten: 'lighten' },
  ...{ 'color-dodge': 'colour-dodge', 'color-burn': 'colour-burn', 'hard-light': 'hard-light' },
  ...{ 'soft-light': 'soft-light', difference: 'difference', exclusion: 'exclusion' },
};

/**
 * Pixels in these functions take four bytes each, though the same type carries three-byte pixels
 * elsewhere in the package.
 */
const raw = ({ height, width }: Rgb) => ({ raw: { width, height, channels: 4 } }) as const;

/**
 * Outline, shadow and texture as the film would draw them. `side`: the longer one of the picture that the thing is from.
 * A cropped thing gets the room that they take; any other keeps its size.
 */
export async function drawStyles(
  thing: Rgb,
  { styles, texture }: { styles: CutoutStyles; texture?: string },
  { isCropped, side }: { isCropped: boolean; side: number },
): Promise<Rgb> {
  // Sizes follow the source picture, not the cropped thing, so one look stays alike at any
  // resolution. A side of 960 gives scale 0.5: outline 3, drop 6, blur 12 and room 3 + 6 + 36 + 1
  // = 46.
  const scale = side / usualSide;
  const outline = styles.outline ? Math.max(1, Math.round(5 * scale)) : 0;
  // 0.3 is the smallest sigma that sharp's blur accepts, so tiny pictures must not go below it.
  const [drop, blur] = styles.shadow ? [Math.round(12 * scale), Math.max(0.3, 24 * scale)] : [0, 0];
  // A Gaussian blur has all but faded after three sigmas.
  const room = outline + drop + Math.ceil(3 * blur) + 1;
  const covered = styles.texture && texture ? await cover(thing, styles.texture, texture) : thing;
  const edges = { top: room, bottom: room, left: room, right: room, background: '#0000' };
  const size = { width: thing.width + 2 * room, height: thing.height + 2 * room };
  const canvas: Rgb = {
    ...size,
    data: await (await openPicture(covered.data, raw(covered))).extend(edges).raw().toBuffer(),
  };

  let alpha: Uint8Array = Uint8Array.from({ length: size.width * size.height }, (_, at) => canvas.data[at * 4 + 3]!);
  const one = { raw: { ...size, channels: 1 } } as const;
  const layers: Rgb[] = [];
  if (outline) {
    // The library grows what is dark when it dilates.
    alpha = await (await openPicture(alpha, one)).erode(outline).extractChannel(0).raw().toBuffer();
    // Each unshift puts its layer beneath the earlier ones, so the stack from the bottom up is
    // shadow, outline, thing. As alpha now holds the grown shape, the shadow is cast by the
    // outline too.
    layers.unshift(painted(size, 255, (at) => alpha[at]!));
  }
  if (styles.shadow) {
    const soft = await (await openPicture(alpha, one)).blur(blur).extractChannel(0).raw().toBuffer();
    // Reading drop rows higher moves the shadow down. Above the first row the index is negative
    // and yields undefined, hence the fallback to 0. At 0.4 the shadow's alpha peaks at 102.
    layers.unshift(painted(size, 0, (at) => (soft[at - drop * size.width] ?? 0) * 0.4));
  }
  const drawn = (await openPicture({ create: { ...size, channels: 4, background: '#0000' } })).composite(
    [...layers, canvas].map((layer) => ({ input: Buffer.from(layer.data), ...raw(layer) })),
  );
  // Within one pipeline sharp trims and extracts before it composites, so the layers have to be
  // rendered before the result can be cut.
  const whole = await openPicture(await drawn.png().toBuffer());
  const { data, info } = await (
    isCropped
      ? whole.trim({ background: '#0000', threshold: 1, margin: 2 })
      : whole.extract({ left: room, top: room, width: thing.width, height: thing.height })
  )
    .raw()
    .toBuffer({ resolveWithObject: true });
  return { data, width: info.width, height: info.height };
}

function painted(
  { height, width }: { width: number; height: number },
  grey: number,
  alpha: (at: number) => number,
): Rgb {
  const data = new Uint8Array(width * height * 4).fill(grey);
  for (let at = 0; at < width * height; at++) data[at * 4 + 3] = Math.round(alpha(at));
  return { width, height, data };
}

async function cover(thing: Rgb, { blend, scale, strength, tint }: CutoutTexture, file: string): Promise<Rgb> {
  const { height, width } = thing;
  const picture = (await openPicture(file)).rotate().removeAlpha();
  const isWhole = Math.abs(scale - 1) < 0.001;
  const tile = await (
    isWhole ? picture.resize(width, height, { fit: 'cover' }) : picture.resize(Math.max(1, Math.round(scale * width)))
  )
    .png()
    .toBuffer({ resolveWithObject: true });
  const data = await (
    await openPicture({ create: { width, height, channels: 3, background: '#000' } })
  )
    .composite([{ input: await cropped(tile), tile: true, gravity: 'centre' }])
    .removeAlpha()
    .raw()
    .toBuffer();
  // A tint such as #ff8000 becomes 255, 128, 0 and multiplies the texture: a green of 200 turns
  // into 100. Without a valid tint the list is empty and 255 leaves the texture's colours alone.
  const colour = /^#[\da-f]{6}$/i.test(tint ?? '') ? [1, 3, 5].map((at) => parseInt(tint!.slice(at, at + 2), 16)) : [];
  const layer = new Uint8Array(width * height * 4);
  const share = Math.min(1, Math.max(0, strength));
  for (let at = 0; at < width * height; at++) {
    for (let channel = 0; channel < 3; channel++)
      layer[at * 4 + channel] = Math.round((data[at * 3 + channel]! * (colour[channel] ?? 255)) / 255);
    layer[at * 4 + 3] = Math.round(thing.data[at * 4 + 3]! * share);
  }
  const blended = await (
    await openPicture(thing.data, raw(thing))
  )
    .composite([{ input: Buffer.from(layer), ...raw(thing), blend: blends[blend] ?? 'over' }])
    .raw()
    .toBuffer();
  // Blending two translucent layers raises alpha, 128 over 128 to about 191, so the thing's own
  // alpha is written back to keep its soft edges.
  for (let at = 3; at < blended.length; at += 4) blended[at] = thing.data[at]!;
  return { width, height, data: blended };

  /** Nothing larger than the picture can be laid on it. */
  async function cropped({ data: whole, info }: { data: Buffer; info: { width: number; height: number } }) {
    const size = { width: Math.min(width, info.width), height: Math.min(height, info.height) };
    const from = { left: (info.width - size.width) >> 1, top: (info.height - size.height) >> 1 };
    return (await openPicture(whole)).extract({ ...from, ...size }).toBuffer();
  }
}
