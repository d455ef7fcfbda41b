/*
 * Lists the slides of the page that is shown and lets the person order, remove, add and annotate
 * them. `useSlideshow` gives the slides and `useScenes` the names and times that each row looks up
 * by scene id. Every change of the list goes through `arrange`, which waits for the edit and then
 * sets the focus. Notes are kept by the film's slide edits, and the panel sees to it that they are
 * saved when it opens and closes.
 */
import type { Slide } from '@vantora/core/slideshow/slideshowManifest.ts';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { EmptyPlace } from '@vantora/kit/pieces/EmptyPlace.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { useEffect, useRef } from 'react';
import { useFilm, useFilmState } from '../studio/FilmContext.ts';
import { useOpenedByKey } from '../studio/layout/sideColumn.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { SlideRow } from './SlideRow.tsx';
import { useScenes, useSlideshow } from './useSlides.ts';

/** The slides by which a film is presented: their order, and what is said to each. */
export function SlidesPanel({ onClose }: { onClose: () => void }) {
  const { slides: edits } = useFilm();
  const refused = useFilmState(({ locks }) => locks.refused);
  const { path, slideshow } = useSlideshow();
  const scenes = useScenes();
  const openedByKey = useOpenedByKey('slides');
  // Undefined while the file is read, when it is unreadable, and when it has no manifest; then
  // neither list nor footer shows. An empty array is a slideshow without slides, to which a scene
  // can be added.
  const slides = slideshow && 'manifest' in slideshow ? slideshow.manifest?.slides : undefined;
  // Elements that could still get a slide: they have an id, are no audio, and no slide is about
  // them yet. While `slides` is undefined nothing is filtered by it, but the footer does not show
  // then either.
  const left = useStudio(({ elements }) => elements).filter(
    ({ domId, tag }) => domId && tag !== 'audio' && !slides?.some(({ sceneId }) => sceneId === domId),
  );
  // Its children are the rows in the order of the slides, so an index of a slide finds its row.
  const list = useRef<HTMLOListElement>(null);

  /** `at`: the slide that has the focus then, wherever its row was before. */
  async function arrange(work: (slides: readonly Slide[]) => Slide[], at: number) {
    // `work` gets the slides from the edits when it is run and not from this render, so it must
    // not rely on the list that is on the screen.
    await edits.arrange(path, work);
    // Waits for the next frame, so that the rows can be drawn in their new order first. A row's
    // key holds its index, so a moved slide gets a new row and would lose the focus.
    requestAnimationFrame(() => {
      // After the last of three slides is removed, `at` is 2 and there is no such row, so the new
      // last one is taken. In an empty list nothing gets the focus.
      const row = list.current?.children[at] ?? list.current?.lastElementChild;
      // The button that opens the row's menu, so that a slide can be moved several times by
      // keyboard.
      row?.querySelector<HTMLElement>('[aria-haspopup]')?.focus();
    });
  }

  useEffect(() => {
    const save = () => void edits.saveNotes();
    // What could not be saved when the panel was last open.
    save();
    // Comes when the window is hidden as well as when it is shown again, and saves both times.
    document.addEventListener('visibilitychange', save);
    return () => {
      document.removeEventListener('visibilitychange', save);
      // Notes that are still unsaved when the panel closes, or when another film's `edits` take
      // over, go out through the old `edits`.
      save();
    };
  }, [edits]);

  return (
    <section aria-label="Slides" className="flex min-h-0 flex-1 flex-col">
      <header className="flex h-[38px] flex-none items-center gap-1 pr-2.5 pl-1.5">
        <IconButton label="Close slides" autoFocus={openedByKey} onClick={onClose}>
          <Icon name="chevronLeft" />
        </IconButton>
        <h2 className="cut-wide flex-1 truncate text-title font-title">Slides</h2>
      </header>
      {slideshow && 'unreadable' in slideshow && (
        <p role="alert" className="px-3.5 py-1 text-tool text-failed">
          {slideshow.unreadable}
        </p>
      )}
      {slideshow && 'manifest' in slideshow && !slides?.length && (
        <EmptyPlace title="No slides here" className="mx-2.5">
          {slides ? 'Add a scene to begin with.' : 'What is shown now is not presented by slides.'}
        </EmptyPlace>
      )}
      {slides && (
        <>
          <ol ref={list} className="flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto px-3.5 pt-1 pb-3">
            {slides.map((slide, at) => (
              <SlideRow
                key={`${at} ${slide.sceneId}`}
                slide={slide}
                of={{ path, at, sceneId: slide.sceneId }}
                scene={scenes.find(({ id }) => id === slide.sceneId)}
                isLast={at === slides.length - 1}
                refused={refused}
                onArrange={(work, to) => void arrange(work, to)}
              />
            ))}
          </ol>
          {left.length > 0 && (
            <footer className="flex flex-none px-3.5 py-2.5">
              <DropdownMenu
                side="top"
                aria-label="Scenes without a slide"
                trigger={
                  <Button kind="line" icon={<Icon name="plus" size={14} />} blocked={refused}>
                    Add a scene
                  </Button>
                }
              >
                {left.map(({ domId, key, label }) => (
                  <MenuItem
                    key={key}
                    onClick={() => void arrange((now) => [...now, { sceneId: domId! }], slides.length)}
                  >
                    {label}
                  </MenuItem>
                ))}
              </DropdownMenu>
            </footer>
          )}
        </>
      )}
    </section>
  );
}
