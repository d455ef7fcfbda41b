import type { Points } from '@vantora/studio-contracts/stage/stageMark.ts';

/** Where the person wants a thing that the hand cannot move: from where it was taken, in pixels of the film. */
export interface Arrow {
  from: Points[number];
  to: Points[number];
}
