import type { Size } from '@vantora/studio-contracts/units.ts';
import { changesColors, normalizeVnaColorGrading, spatialStagesOf } from '../../grading/normalizeGrading.ts';
import { createCardPainter, type CardPainter } from './cardPainter.ts';
import { colorTable, TABLE_SIZE, type Look } from './look.ts';
import type { Picture } from './overlay.ts';
import { applySoftTable, softTable, type SoftTable } from './softTable.ts';

/**
 * Draws graded pictures: with the graphics card; on a computer without one, colours and vignettes by arithmetic of our own,
 * and only what else there is through the browser's slow stand-in.
 */
export function createPainter() {
  const card = createCardPainter({ orSlowly: false });
  let standIn: CardPainter | null | undefined;
  // Keyed by the object: a look that gains its colour table must be a new object, or the old table
  // would be used again.
  const tables = new WeakMap<Look, SoftTable>();
  const vignettes = new Map<string, Uint8ClampedArray>();

  const slowly = (): CardPainter => {
    // A null result is not kept as an answer: `??=` asks again at the next call, which throws anew
    // if that fails too.
    standIn ??= createCardPainter({ orSlowly: true });
    if (!standIn) throw new Error('This browser has no WebGL.');
    return standIn;
  };

  /** How much light it leaves each pixel, drawn once for a size. */
  const vignetteFor = ({ width, height }: Size, { details }: Look['grade']) => {
    const { vignette, vignetteMidpoint, vignetteRoundness, vignetteFeather } = details;
    const key = [width, height, vignette, vignetteMidpoint, vignetteRoundness, vignetteFeather].join();
    let light = vignettes.get(key);
    if (light) return light;
    const [paper, drawn] = [1, 2].map(() => Object.assign(document.createElement('canvas'), { width, height }));
    const context = paper!.getContext('2d')!;
    context.fillStyle = 'white';
    context.fillRect(0, 0, width, height);
    // Grain is off here, so the key can leave it out.
    const grade = normalizeVnaColorGrading({ details: { ...details, grain: 0 } })!;
    slowly().paint(paper!, drawn!, { grade, lut: null }, 0);
    light = drawn!.getContext('2d')!.getImageData(0, 0, width, height).data;
    // Nine maps at most: a tenth empties the store before it is added.
    if (vignettes.size > 8) vignettes.clear();
    vignettes.set(key, light);
    return light;
  };

  // A look without spatial stages passes too, since `every` is true for an empty list.
  const isSimple = ({ grade }: Look) => spatialStagesOf(grade).every((name) => name === 'vignette');
  const gradeSoftly = ({ data, width, height }: ImageData, look: Look) => {
    if (changesColors(look.grade)) {
      const table = tables.get(look) ?? softTable(colorTable(look));
      tables.set(look, table);
      applySoftTable(data, table, TABLE_SIZE);
    }
    if (look.grade.details.vignette === 0) return;
    const light = vignetteFor({ width, height }, look.grade);
    for (let at = 0; at < data.length; at += 4) {
      // Light of 128 gives a share of about 0.502, so a channel of 200 becomes 100; the array
      // rounds, and alpha is left alone.
      const share = light[at]! / 255;
      data[at]! *= share;
      data[at + 1]! *= share;
      data[at + 2]! *= share;
    }
  };
  const paintSoftly = (picture: Picture, canvas: HTMLCanvasElement, look: Look) => {
    const { width, height } = canvas;
    const context = canvas.getContext('2d', { willReadFrequently: true })!;
    // Replaces what the canvas held; otherwise the last frame would show through transparent parts
    // of the new one.
    context.globalCompositeOperation = 'copy';
    context.imageSmoothingQuality = picture instanceof HTMLImageElement ? 'high' : 'low';
    context.drawImage(picture, 0, 0, width, height);
    const image = context.getImageData(0, 0, width, height);
    gradeSoftly(image, look);
    context.putImageData(image, 0, 0);
  };

  return {
    isLost: () => card?.isLost() === true || standIn?.isLost() === true,
    /** Fills the canvas with the picture. Throws for one that the page may not read. */
    paint(picture: Picture, canvas: HTMLCanvasElement, look: Look, seed: number) {
      if (card) card.paint(picture, canvas, look, seed);
      else if (isSimple(look)) paintSoftly(picture, canvas, look);
      else slowly().paint(picture, canvas, look, seed);
    },
    /** Changes pixels that are in memory anyway. */
    paintPixels(image: ImageData, look: Look, seed: number) {
      if (isSimple(look)) return gradeSoftly(image, look);
      const { width, height } = image;
      const [plain, drawn] = [1, 2].map(() => Object.assign(document.createElement('canvas'), { width, height }));
      plain!.getContext('2d')!.putImageData(image, 0, 0);
      (card ?? slowly()).paint(plain!, drawn!, look, seed);
      image.data.set(drawn!.getContext('2d')!.getImageData(0, 0, width, height).data);
    },
    stop() {
      card?.stop();
      standIn?.stop();
    },
  };
}

export type Painter = ReturnType<typeof createPainter>;
