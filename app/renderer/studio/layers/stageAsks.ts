import { createListeners } from '../../player/listeners.ts';

/** What other panels ask the picture to begin with the chosen thing. */
export const stageAsks = createListeners<[ask: 'retype' | 'crop']>();
