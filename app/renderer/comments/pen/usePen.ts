import { create } from 'zustand';
import type { Ink, Tip } from '../../composer/comments/penStroke.ts';

/** What the next line is drawn with. */
export const usePen = create<{ ink: Ink; tip: Tip }>(() => ({ ink: 'green', tip: 'medium' }));
