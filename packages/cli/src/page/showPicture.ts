import { fitPicture, pictureBox } from '@vantora/core/runtime/looks/fitPicture.ts';
import type { FootagePicture } from './messages.ts';

/** Shows a video's picture in the element that stands in its place, fitted into its box as a video is. */
export function showPicture(video: HTMLElement, { pixels }: FootagePicture) {
  const canvas = video.firstElementChild as HTMLCanvasElement;
  const context = canvas.getContext('2d', { willReadFrequently: true })!;
  context.putImageData(new ImageData(new Uint8ClampedArray(pixels), canvas.width, canvas.height), 0, 0);
  const style = getComputedStyle(video);
  const fit = fitPicture(style, pictureBox(style), canvas);
  if (video.style.getPropertyValue('--vna-fit') !== fit) video.style.setProperty('--vna-fit', fit);
}
