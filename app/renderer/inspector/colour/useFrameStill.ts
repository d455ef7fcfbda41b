import type { CubeLut } from '@vantora/core/grading/cubeLut.ts';
import type { ColorGrading } from '@vantora/core/grading/normalizeGrading.ts';
import { createPainter } from '@vantora/core/runtime/looks/painter.ts';
import { projectAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import { useEffect, useState } from 'react';
import { useShownFile } from '../../stage/useShownFile.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { fileAddress } from '../../studio/media/soundWork.ts';
import { useChosen } from '../chosen.ts';

/** Pixels: enough for a tile, and for counting how light a frame is. */
const WIDTH = 160;
/** A search for a moment passes many frames. Milliseconds. */
const REST = 250;

let painter: ReturnType<typeof createPainter> | undefined;

/** The chosen picture's own frame, small and without its grade: that at the playhead, where it is seen. None while it cannot be read. */
export function useFrameStill(): ImageData | undefined {
  const { id, picture, player } = useFilm();
  const { clip, selection } = useChosen();
  const { handle, tagName } = selection;
  const path = useShownFile(selection)?.path;
  const begins = clip?.playbackStart ?? 0;
  const [still, setStill] = useState<ImageData>();
  useEffect(() => {
    let turn = 0;
    let resting: ReturnType<typeof setTimeout>;
    const read = () => {
      clearTimeout(resting);
      resting = setTimeout(async () => {
        const mine = (turn += 1);
        const frame = await frameOf().catch(() => null);
        if (mine === turn && frame) setStill(small(frame));
        frame?.close();
      }, REST);
    };
    async function frameOf(): Promise<ImageBitmap | null> {
      // A sealed film may not give away the pixels of its pictures; their files are the page's to read.
      if (path && tagName === 'img') return bitmapAt(fileAddress(id, path));
      const seen = await player
        .link()
        ?.requestNewest('frame to grade', 'capture', handle)
        .catch(() => null);
      if (seen || !path || tagName !== 'video') return seen ?? null;
      // The playhead is elsewhere: its beginning will do.
      return bitmapAt(projectAddress(id, 'thumbnail', path, { t: begins, w: 2 * WIDTH, h: 2 * WIDTH }));
    }
    read();
    const stops = [player.on('seeked', read), picture.onShown(read)];
    return () => {
      turn = Infinity;
      clearTimeout(resting);
      stops.forEach((stop) => stop());
    };
  }, [id, picture, player, handle, path, begins, tagName]);
  return still;
}

const bitmapAt = async (address: string) => createImageBitmap(await (await fetch(address)).blob());

function small(frame: ImageBitmap): ImageData {
  const height = Math.max(1, Math.round((frame.height / frame.width) * WIDTH));
  const context = new OffscreenCanvas(WIDTH, height).getContext('2d')!;
  context.drawImage(frame, 0, 0, WIDTH, height);
  return context.getImageData(0, 0, WIDTH, height);
}

/** With the very arithmetic of the film. */
export function gradedStill(still: ImageData, grade: ColorGrading, lut: CubeLut | null = null): ImageData {
  const image = new ImageData(new Uint8ClampedArray(still.data), still.width, still.height);
  painter ??= createPainter();
  painter.paintPixels(image, { grade, lut }, 0);
  return image;
}
