/*
 * Turns a film from one picture shape into another and back. The size that the page declares
 * decides the present shape, and a change rewrites that size in the film's files through one edit.
 * A saved change answers with the texts before and after, and these are what the way back needs.
 */
import { readFilmSize, rewriteCompositionSize } from '@vantora/core/source/filmSize.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { ProjectPath, Size } from '@vantora/studio-contracts/units.ts';
import { filesOfFilm } from '../saves/filmFiles.ts';
import { refuse, type EditParts } from './editParts.ts';

export const ASPECTS = {
  '16:9': { width: 1920, height: 1080 },
  '9:16': { width: 1080, height: 1920 },
  '1:1': { width: 1080, height: 1080 },
  '4:5': { width: 1080, height: 1350 },
} satisfies Record<string, Size>;
export type Aspect = keyof typeof ASPECTS;

type AspectChange = ReadonlyMap<ProjectPath, { before: string; after: string }>;

/**
 * Ratios are compared, not pixels: 1280 by 720 gives 1.778 and so counts as 16:9, though the table
 * says 1920 by 1080. A height of zero comes near no entry and ends as 'other'.
 */
export function aspectOf({ width, height }: Size): Aspect | 'other' {
  const fits = (aspect: Aspect) => Math.abs(width / height - ASPECTS[aspect].width / ASPECTS[aspect].height) < 0.01;
  return (Object.keys(ASPECTS) as Aspect[]).find(fits) ?? 'other';
}

/** The shape of a film, with the scenes that fill it. */
export function createAspectEdits({ edit, read, tell }: Pick<EditParts, 'edit' | 'read' | 'tell'>) {
  return {
    /** Null for a page that declares no size. */
    async read(page: ProjectPath) {
      const size = readFilmSize(await read(page));
      return size && aspectOf(size);
    },

    /** Null where nothing was changed. */
    async change(page: ProjectPath, aspect: Aspect): Promise<AspectChange | null> {
      const was = readFilmSize(await read(page));
      if (!was) refuse(tell, 'This film has no size to change.');
      if (!was || aspectOf(was) === aspect) return null;
      const changed = new Map<ProjectPath, { before: string; after: string }>();
      const resize = (path: ProjectPath) => (before: string) => {
        const after = rewriteCompositionSize(before, was, ASPECTS[aspect]);
        // Filled while the edit runs the writers, so the map may be read after `edit` has
        // answered, not before. A file whose text stays the same is left out, and `restore` then
        // does not touch it.
        if (after !== before) changed.set(path, { before, after });
        return after;
      };
      const files = new Map([...(await filesOfFilm(page, read))].map((path) => [path, resize(path)]));
      return (await edit({ label: 'Change aspect ratio', files })).status === 'saved' ? changed : null;
    },

    /** Only over the very texts that the change has left: whole old texts would erase every edit since. */
    restore(change: AspectChange) {
      const back = [...change].map(([path, { before, after }]) => {
        const restore = (html: string) => {
          if (html !== after) throw new Refusal('The film was edited since, so its shape was left as it is.');
          return before;
        };
        return [path, restore] as const;
      });
      return edit({ label: 'Undo aspect ratio change', files: new Map(back) });
    },
  };
}
