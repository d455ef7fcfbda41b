import type { FootagePicture } from './messages.ts';

/** Shows a video's picture in the element that stands in its place, fitted into its box as a video is. */
export function showPicture(video: HTMLElement, { pixels }: FootagePicture) {
  const canvas = video.firstElementChild as HTMLCanvasElement;
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  context.putImageData(new ImageData(new Uint8ClampedArray(pixels), canvas.width, canvas.height), 0, 0);
  const fit = fitOf(video, canvas);
  if (video.style.getPropertyValue('--vna-fit') !== fit) video.style.setProperty('--vna-fit', fit);
}

function fitOf(video: HTMLElement, { width, height }: HTMLCanvasElement): string {
  const style = getComputedStyle(video);
  const number = (name: string) => Number.parseFloat(style.getPropertyValue(name)) || 0;
  const edges = (...sides: string[]) =>
    style.boxSizing === 'border-box'
      ? sides.reduce((sum, side) => sum + number(`padding-${side}`) + number(`border-${side}-width`), 0)
      : 0;
  const box = { width: number('width') - edges('left', 'right'), height: number('height') - edges('top', 'bottom') };
  const across = box.width / width;
  const down = box.height / height;
  const scales: Record<string, [number, number]> = {
    fill: [across, down],
    cover: [Math.max(across, down), Math.max(across, down)],
  };
  const [x, y] = scales[style.objectFit] ?? [Math.min(across, down), Math.min(across, down)];
  const [left = '50%', top = '50%'] = style.objectPosition.split(' ');
  const offset = (place: string, room: number) =>
    place.endsWith('%') ? (Number.parseFloat(place) / 100) * room : Number.parseFloat(place) || 0;
  return `translate(${offset(left, box.width - width * x)}px, ${offset(top, box.height - height * y)}px) scale(${x}, ${y})`;
}
