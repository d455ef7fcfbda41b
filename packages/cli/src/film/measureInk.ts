import { openPicture } from '@vantora/system/pictures/openPicture.ts';

import type { Word } from '../page/readWords.ts';
import type { Ink } from './judgeWords.ts';

/** The least change of a colour channel that counts, of 255. Less is the noise of drawing. */
const leastChange = 10;

interface Pixels {
  data: Buffer;
  width: number;
  height: number;
}

export async function readPixels(picture: Buffer): Promise<Pixels> {
  const { data, info } = await (await openPicture(picture)).removeAlpha().raw().toBuffer({ resolveWithObject: true });
  return { data, width: info.width, height: info.height };
}

/** Two pictures of one moment, with the words' ink and without it, tell what of a word reaches the eye. */
export function measureInk(word: Word, inked: Pixels, bare: Pixels): Ink | undefined {
  const [left, top] = [Math.max(0, Math.floor(word.left)), Math.max(0, Math.floor(word.top))];
  const right = Math.min(inked.width, Math.ceil(word.left + word.width));
  const bottom = Math.min(inked.height, Math.ceil(word.top + word.height));
  if (right <= left || bottom <= top) return undefined;
  const contrasts: number[] = [];
  let purest = { change: 0, at: 0 };
  for (let y = top; y < bottom; y++)
    for (let x = left; x < right; x++) {
      const at = (y * inked.width + x) * 3;
      const [red, green, blue] = [0, 1, 2].map((part) => Math.abs(inked.data[at + part]! - bare.data[at + part]!));
      const change = Math.max(red!, green!, blue!);
      // Red on green of one lightness is told apart by its colour; yellow on white is not.
      const byColour = 1 + Math.max(red!, green!, blue! / 4) / 128;
      const told = Math.max(contrastOf(lightAt(inked.data, at), lightAt(bare.data, at)), byColour);
      if (change >= leastChange) contrasts.push(told);
      if (change > purest.change) purest = { change, at };
    }
  // The edges of letters are soft: what counts is their inside.
  const inside = contrasts.toSorted((a, b) => b - a)[Math.floor(contrasts.length * 0.2)] ?? 1;
  return {
    share: contrasts.length / ((right - left) * (bottom - top)),
    contrast: inside,
    lostIn: lostIn(purest.at),
  };

  /** What lies behind the letters in nearly their own colour, as a part of all. A line under them does no harm. */
  function lostIn(ink: number): number {
    const band = { from: Math.ceil(top + (bottom - top) * 0.36), to: Math.floor(top + (bottom - top) * 0.74) };
    let alike = 0;
    for (let y = band.from; y < band.to; y++)
      for (let x = left; x < right; x++) {
        const at = (y * bare.width + x) * 3;
        const differs = [0, 1, 2].some((part) => Math.abs(bare.data[at + part]! - inked.data[ink + part]!) > 100);
        if (!differs && contrastOf(lightAt(bare.data, at), lightAt(inked.data, ink)) < 1.35) alike += 1;
      }
    return alike / Math.max(1, (band.to - band.from) * (right - left));
  }
}

const linear = Array.from({ length: 256 }, (_, value) => {
  const part = value / 255;
  return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
});
const lightAt = (data: Buffer, at: number) =>
  0.2126 * linear[data[at]!]! + 0.7152 * linear[data[at + 1]!]! + 0.0722 * linear[data[at + 2]!]!;
const contrastOf = (one: number, other: number) => (Math.max(one, other) + 0.05) / (Math.min(one, other) + 0.05);
