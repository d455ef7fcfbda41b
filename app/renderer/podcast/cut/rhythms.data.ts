import type { CutStyleName } from '@vantora/studio-contracts/podcast/cutStyles.data.ts';

/** A shot as the drawing of a style has it: on which camera's line, where it begins and how long it is, in percent. */
type Shot = readonly [line: number, from: number, width: number];

export const rhythms: Record<CutStyleName, readonly Shot[]> = {
  calm: [
    [0, 0, 38],
    [1, 40, 38],
    [0, 80, 20],
  ],
  'speaker-cuts': [
    [0, 0, 24],
    [1, 26, 22],
    [3, 50, 10],
    [2, 62, 22],
    [1, 86, 14],
  ],
  quick: [
    [0, 0, 14],
    [1, 16, 12],
    [2, 30, 10],
    [0, 42, 13],
    [3, 57, 9],
    [1, 68, 12],
    [2, 82, 9],
    [0, 93, 7],
  ],
  guest: [
    [0, 0, 44],
    [2, 46, 9],
    [0, 57, 43],
  ],
  'one-shot': [[3, 0, 100]],
};
