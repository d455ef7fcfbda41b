/*
 * Collects the frames that the overlay sends and lays each new one over the last, so that it fades
 * in without a gap. Frames of a single colour count as no picture.
 */
import { useEffect, useState } from 'react';
import { overlay } from './overlay.ts';

export interface FilmPictures {
  now: string | null;
  before: string | null;
  /**
   * Goes up with each frame and is the key of the image, so every frame gets a new element and
   * fades in afresh.
   */
  serial: number;
}

/** The pictures of the film, as they come. A film in which there is nothing yet has none. */
export function useFilmPictures(): FilmPictures {
  const [pictures, setPictures] = useState<FilmPictures>({ now: null, before: null, serial: 0 });
  useEffect(() => {
    // After A and then B, `now` is B and `before` is A. A null that follows clears both, so no old
    // picture is left beneath.
    const show = (now: string | null) =>
      setPictures((last) => ({ now, before: now && last.now, serial: last.serial + 1 }));
    return overlay.onFrame(
      (picture) => void isPlain(picture).then((plain) => show(plain ? null : picture), console.warn),
    );
  }, []);
  return pictures;
}

/** Each comes over the one before. */
export function FilmNow({ before, now, serial }: FilmPictures) {
  return (
    <span className="relative block overflow-hidden bg-film">
      {before !== null && <img alt="" src={before} className="absolute inset-0 size-full object-contain" />}
      <img
        key={serial}
        alt="Current preview"
        src={now ?? undefined}
        className="relative block max-h-56 w-full object-contain transition-opacity duration-(--time-panel) starting:opacity-0"
      />
    </span>
  );
}

/** Of one colour all over. */
async function isPlain(picture: string | null): Promise<boolean> {
  if (picture === null) return true;
  const image = new Image();
  image.src = picture;
  // The size and pixels are there only after decoding. If it fails, a warning is logged and the
  // last pictures stay.
  await image.decode();
  // Scaled down to 1,024 pixels, which keeps the comparison small.
  const [width, height] = [32, 32];
  const canvas = new OffscreenCanvas(width, height).getContext('2d')!;
  canvas.drawImage(image, 0, 0, width, height);
  const { data } = canvas.getImageData(0, 0, width, height);
  // Compares each channel with the same channel of the first pixel. Against 200, a 202 still
  // passes and a 203 does not.
  return data.every((value, index) => Math.abs(value - data[index % 4]!) < 3);
}
