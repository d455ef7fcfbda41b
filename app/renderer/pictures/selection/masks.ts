import type { PictureMask } from '@vantora/studio-contracts/media/pictureSelection.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';
import type { Stroke } from './selection.ts';

interface MaskParts {
  /** What is chosen before the person has done anything. */
  base?: PictureMask | undefined;
  clicked?: PictureMask | undefined;
  extras: readonly { mask: PictureMask; sign: 1 | -1 }[];
  strokes: readonly Stroke[];
}

/** One mask out of all that was said, the later over the earlier. `picture`: what strokes are measured in. */
export function composeMask(size: Size, picture: Size, { base, clicked, extras, strokes }: MaskParts): PictureMask {
  const alpha = new Uint8Array(size.width * size.height);
  for (const mask of [base, clicked]) if (mask) lay(alpha, size, mask, 1);
  for (const { mask, sign } of extras) lay(alpha, size, mask, sign);
  for (const stroke of strokes) paint(alpha, size, picture, stroke);
  return { ...size, alpha, area: alpha.reduce((sum, one) => sum + (one >= 128 ? 1 : 0), 0) };
}

function lay(alpha: Uint8Array, { width, height }: Size, mask: PictureMask, sign: 1 | -1) {
  const columns = Int32Array.from({ length: width }, (_, x) => Math.floor(((x + 0.5) * mask.width) / width));
  for (let y = 0; y < height; y += 1) {
    const row = Math.floor(((y + 0.5) * mask.height) / height) * mask.width;
    for (let x = 0; x < width; x += 1) {
      const [at, over] = [y * width + x, mask.alpha[row + columns[x]!]!];
      // What is half there in both goes whole: no rim stays of a thing that is taken away.
      alpha[at] = sign > 0 ? Math.max(alpha[at]!, over) : Math.max(0, alpha[at]! - over);
    }
  }
}

/** Stamps the brush along the stroke, close enough that no gap is seen. */
function paint(alpha: Uint8Array, { width, height }: Size, picture: Size, { mode, points, radius }: Stroke) {
  const [across, down] = [width / picture.width, height / picture.height];
  const [wide, high] = [Math.max(0.5, radius * across), Math.max(0.5, radius * down)];
  const value = mode === 'keep' ? 255 : 0;
  points.forEach(([fromX, fromY], place) => {
    const [toX, toY] = points[place + 1] ?? [fromX, fromY];
    const length = Math.hypot((toX - fromX) * across, (toY - fromY) * down);
    const steps = Math.max(1, Math.ceil(length / Math.min(wide, high)));
    for (let step = 0; step <= steps; step += 1) {
      const x = (fromX + ((toX - fromX) * step) / steps + 0.5) * across;
      const y = (fromY + ((toY - fromY) * step) / steps + 0.5) * down;
      for (let row = Math.max(0, Math.floor(y - high)); row < Math.min(height, Math.ceil(y + high)); row += 1) {
        const reach = 1 - ((row + 0.5 - y) / high) ** 2;
        if (reach < 0) continue;
        const half = wide * Math.sqrt(reach);
        alpha.fill(
          value,
          row * width + Math.max(0, Math.min(width, Math.round(x - half))),
          row * width + Math.max(0, Math.min(width, Math.round(x + half))),
        );
      }
    }
  });
}
