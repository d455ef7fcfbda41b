/** One frame's pixels. Still stretches of a film show one picture many times. */
export interface Picture {
  bytes: Uint8Array;
  /** Who still needs it. The last one to let go gives the memory to a later picture. */
  holders: number;
}

/** Fresh memory costs more than all that is done to a picture, so it is used again and again. */
export function createPictures(size: number) {
  const spare: Uint8Array[] = [];
  return {
    take: (): Picture => ({ bytes: spare.pop() ?? new Uint8Array(size), holders: 1 }),
    release(picture: Picture | undefined) {
      if (!picture) return;
      picture.holders -= 1;
      if (picture.holders === 0) spare.push(picture.bytes);
    },
  };
}

export type Pictures = ReturnType<typeof createPictures>;
