import {
  parseSlideshowManifest,
  writeSlideshow,
  type Slide,
  type SlideshowManifest,
} from '@vantora/core/slideshow/slideshowManifest.ts';
import type { Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { createStore } from 'zustand/vanilla';
import type { SaveQueue } from '../saves/saveQueue.ts';
import type { EditParts } from './editParts.ts';

/** One of a page's slides. A scene may be shown by several. */
export interface SlidePlace {
  path: ProjectPath;
  at: number;
  sceneId: string;
}

interface TypedNotes {
  of: SlidePlace;
  notes: string;
}

/** Notes are written once the hand has rested for so long. Milliseconds. */
const REST = 500;

export const slideKey = ({ path, at, sceneId }: SlidePlace): string => `${path} ${at} ${sceneId}`;

/** The slides that a composition is presented by, and what is said to each. */
export function createSlideEdits({
  edit,
  queue,
  read,
}: Pick<EditParts, 'edit' | 'read'> & { queue: Pick<SaveQueue, 'beforeSettling'> }) {
  /** What is typed and not in its file yet, by `slideKey`. What could not be saved stays here until it can. */
  const typed = createStore<Readonly<Record<string, TypedNotes>>>(() => ({}));
  let resting: ReturnType<typeof setTimeout> | undefined;
  let forget: (() => void) | undefined;

  /** The film in the frame is not presented: it shows the same with any slides. */
  const change = (path: ProjectPath, work: (slides: readonly Slide[]) => Slide[], coalesceKey?: string): Saved =>
    edit({
      label: 'Edit slideshow',
      shown: true,
      hasCaptions: true,
      ...(coalesceKey && { coalesceKey }),
      files: new Map([[path, (html) => changeSlides(html, work)]]),
    });

  async function saveNotes(): Saved {
    clearTimeout(resting);
    const waiting = Object.entries(typed.getState());
    const saves = waiting.map(async ([key, { notes, of }]) => {
      const saved = await change(of.path, (slides) => withNotes(slides, of, notes), `slide notes: ${key}`);
      const { [key]: now, ...others } = typed.getState();
      if (saved.status === 'saved' && now?.notes === notes) typed.setState(others, true);
      return saved;
    });
    const failed = (await Promise.all(saves)).find(({ status }) => status !== 'saved');
    if (Object.keys(typed.getState()).length === 0) {
      forget?.();
      forget = undefined;
    }
    return failed ?? { status: 'saved' };
  }

  return {
    typed,
    saveNotes,
    /** Null: the page is no slideshow. Fails where its slides cannot be read. */
    read: async (path: ProjectPath): Promise<SlideshowManifest | null> => parseSlideshowManifest(await read(path)),
    type(of: SlidePlace, notes: string): void {
      typed.setState({ [slideKey(of)]: { of, notes } });
      forget ??= queue.beforeSettling(saveNotes);
      clearTimeout(resting);
      resting = setTimeout(() => void saveNotes(), REST);
    },
    /** Notes go first, while each slide is still where they were typed. */
    async arrange(path: ProjectPath, work: (slides: readonly Slide[]) => Slide[]): Saved {
      const saved = await saveNotes();
      return saved.status === 'saved' ? change(path, work) : saved;
    },
  };
}

function changeSlides(html: string, work: (slides: readonly Slide[]) => Slide[]): string {
  const manifest = parseSlideshowManifest(html);
  // Somebody has just made a plain film of it.
  return manifest ? writeSlideshow(html, { ...manifest, slides: work(manifest.slides) }) : html;
}

function withNotes(slides: readonly Slide[], { at, sceneId }: SlidePlace, notes: string): Slide[] {
  // Somebody else may have moved it meanwhile.
  const place = slides[at]?.sceneId === sceneId ? at : slides.findIndex((slide) => slide.sceneId === sceneId);
  return slides.map((slide, index) => (index === place ? { ...slide, notes } : slide));
}
