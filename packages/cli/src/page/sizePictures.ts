import type { Clip, FootageClip } from './messages.ts';

/** A box that is the same at a few moments is looked at this often, before anything is cut away for it. */
const CLOSE_LOOK_SECONDS = 0.2;
const MOST_LOOKS = 600;

/** Small pictures cost less. Looks at several moments, since many films move closer to a picture. */
export async function sizePictures(
  video: HTMLElement,
  { start, end }: Clip,
  seek: (seconds: number) => Promise<unknown>,
): Promise<Pick<FootageClip, 'width' | 'height' | 'crop'>> {
  const { width, height } = video.firstElementChild as HTMLCanvasElement;
  const look = async (count: number) => {
    const seen = [];
    for (let step = 0; step <= count; step += 1) {
      await seek(start + ((end - start) * Math.min(step, count - 0.004)) / count);
      const box = video.getBoundingClientRect();
      const { objectFit, objectPosition, padding, borderWidth } = getComputedStyle(video);
      const isPlain =
        box.width === video.offsetWidth && box.height === video.offsetHeight && padding + borderWidth === '0px0px';
      const covers = isPlain && objectFit === 'cover' ? objectPosition : '';
      seen.push({ width: box.width * devicePixelRatio, height: box.height * devicePixelRatio, covers });
    }
    return seen;
  };
  const boxes = await look(4);
  const box = boxes[0]!;
  const isSame = (one: typeof box) => one.width === box.width && one.height === box.height && one.covers === box.covers;
  const scale = Math.max(...boxes.map((one) => Math.max(one.width / width, one.height / height)));

  // Pixels that fall on those of the film one to one can be used as they are.
  if (boxes.every(isSame) && scale > 0 && box.width % 1 === 0 && box.height % 1 === 0) {
    const size = { width: box.width, height: box.height };
    if (Math.abs(box.width / width / (box.height / height) - 1) < 0.005) return size;
    const [, across, down] = /^([\d.]+)% ([\d.]+)%$/.exec(box.covers)?.map((part) => Number(part) / 100) ?? [];
    const looks = Math.ceil((end - start) / CLOSE_LOOK_SECONDS);
    if (across! <= 1 && down! <= 1 && looks <= MOST_LOOKS && (await look(looks)).every(isSame)) {
      const part = { width: box.width / scale / width, height: box.height / scale / height };
      return { ...size, crop: { ...part, left: (1 - part.width) * across!, top: (1 - part.height) * down! } };
    }
  }
  return scale > 0 && scale < 0.9
    ? { width: Math.ceil(width * scale), height: Math.ceil(height * scale) }
    : { width, height };
}
