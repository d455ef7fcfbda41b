import { create } from 'zustand';
import { persist } from 'zustand/middleware';

/** `folders`: as they lie in the project. `all`: every file as a picture. The same for all films. */
export const useShelfView = create<{ view: 'folders' | 'all' }>()(
  persist((): { view: 'folders' | 'all' } => ({ view: 'all' }), { name: 'vantora.shelf' }),
);
