import type { Box } from '@vantora/studio-contracts/units.ts';

const WORKING_WIDTH = 64;
/** From 0 to 255: what differs less from the background is its grain. */
const THRESHOLD = 24;
const MOST_KEPT = 200;

interface Pixels {
  data: ArrayLike<number>;
  width: number;
  height: number;
}

/** Where something stands on a plain background; nothing for a picture that is plain, or filled to its edges. */
export function contentCrop({ data, height, width }: Pixels): Box | undefined {
  const lightness = Float32Array.from({ length: width * height }, (_, pixel) => {
    const [red, green, blue, alpha] = [0, 1, 2, 3].map((channel) => data[pixel * 4 + channel]!);
    // A cut-out lies on a middle grey, so that black and white shapes both stand out.
    return ((0.2126 * red! + 0.7152 * green! + 0.0722 * blue!) * alpha! + 128 * (255 - alpha!)) / 255;
  });
  const background = lightness.toSorted()[lightness.length >> 1]!;
  const rows = Array.from({ length: height }, (_, y) => {
    const content = [...lightness.subarray(y * width, (y + 1) * width)].map(
      (value) => Math.abs(value - background) > THRESHOLD,
    );
    return { y, count: content.filter(Boolean).length, left: content.indexOf(true), right: content.lastIndexOf(true) };
  }).filter(({ count }) => count > 1);
  if (rows.length < Math.ceil(height / 20)) return undefined;
  const [left, right] = [Math.min(...rows.map((row) => row.left)), Math.max(...rows.map((row) => row.right)) + 1];
  const [top, bottom] = [rows[0]!.y, rows.at(-1)!.y + 1];
  const side = Math.max(right - left, bottom - top) * 1.3 + 4;
  const crop = { width: Math.min(side, width), height: Math.min(side, height) };
  if (crop.width === width && crop.height === height) return undefined;
  const within = (middle: number, size: number, whole: number) =>
    Math.max(0, Math.min(middle - size / 2, whole - size));
  return {
    x: within((left + right) / 2, crop.width, width),
    y: within((top + bottom) / 2, crop.height, height),
    ...crop,
  };
}

const viewBoxes = new Map<string, Promise<string>>();

/** Lets a logo or a product on a plain background fill its small frame. */
export async function applyContentCrop(image: HTMLImageElement): Promise<void> {
  const { src } = image;
  // A picture of another host can be shown, and not be read.
  if (/^https?:/.test(src) && new URL(src).origin !== location.origin) return;
  if (!viewBoxes.has(src)) {
    if (viewBoxes.size >= MOST_KEPT) viewBoxes.delete(viewBoxes.keys().next().value!);
    viewBoxes.set(
      src,
      viewBoxOf(src).catch(() => ''),
    );
  }
  image.style.setProperty('object-view-box', await viewBoxes.get(src)!);
}

async function viewBoxOf(src: string): Promise<string> {
  await new Promise((resolve) => requestIdleCallback(resolve, { timeout: 300 }));
  const blob = await (await fetch(src)).blob();
  const bitmap = await createImageBitmap(blob, { resizeWidth: WORKING_WIDTH, resizeQuality: 'medium' });
  const { height, width } = bitmap;
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
  context.drawImage(bitmap, 0, 0);
  bitmap.close();
  const crop = contentCrop(context.getImageData(0, 0, width, height));
  if (!crop) return '';
  const insets = [
    crop.y / height,
    1 - (crop.x + crop.width) / width,
    1 - (crop.y + crop.height) / height,
    crop.x / width,
  ];
  return `inset(${insets.map((share) => `${(share * 100).toFixed(1)}%`).join(' ')})`;
}
