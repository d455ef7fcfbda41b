/*
 * Draws one slide as a row: a button that seeks the player to its start, a menu that moves or
 * removes it, and a field for its notes. The row changes no list itself. It hands `onArrange` a
 * function from the old slides to the new ones, together with the index that should have the focus
 * afterwards. Notes go to the film's store with each change and are saved when the field loses the
 * focus.
 */
import type { Slide } from '@vantora/core/slideshow/slideshowManifest.ts';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { TextArea } from '@vantora/kit/controls/TextArea.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { projectAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import { useStore } from 'zustand';
import { slideKey, type SlidePlace } from '../studio/edits/slideEdits.ts';
import { useFilm } from '../studio/FilmContext.ts';
import type { Scene } from './useSlides.ts';

interface SlideRowProps {
  slide: Slide;
  /**
   * Path, index and scene id together. They find the notes that were typed, and the path also goes
   * into the address of the thumbnail.
   */
  of: SlidePlace;
  /** Absent: the film has none of that name. */
  scene: Scene | undefined;
  /**
   * Switches off "Move down", as index 0 switches off "Move up", so a move stays within the list.
   */
  isLast: boolean;
  /**
   * Why nothing may be changed now, or null. A reason blocks the menu and makes the notes
   * read-only; the jump to the slide still works.
   */
  refused: string | null;
  /** `at`: where the person goes on. */
  onArrange: (work: (slides: readonly Slide[]) => Slide[], at: number) => void;
}

/** Screen pixels of the picture, twice for sharp screens. */
const WIDTH = 192;

export function SlideRow({ isLast, of, onArrange, refused, scene, slide }: SlideRowProps) {
  const { id, player, slides } = useFilm();
  // Undefined until something was typed here, and then the notes of the manifest show. An emptied
  // field is '' and not undefined, so the old notes do not come back.
  const typed = useStore(slides.typed, (notes) => notes[slideKey(of)]?.notes);
  const { at, path, sceneId } = of;
  // A time of the slide's own goes before that of its scene. With neither, the row cannot seek,
  // has no picture, and says that it is not in the film.
  const start = slide.startTime ?? scene?.start;
  // A scene from 4 that lasts 6 ends at 10, so its still is taken at 7. If the slide itself starts
  // at 8, the still is at 9. Without an end, the start is used.
  const end = slide.endTime ?? (scene && scene.start + scene.duration);
  const name = `Slide ${at + 1}, ${scene?.label ?? sceneId}`;
  // What comes in moves first: in the middle a scene looks like itself.
  const still = start === undefined ? undefined : (start + (end ?? start)) / 2;

  const moveTo = (place: number) =>
    onArrange((all) => {
      // The slide is taken out first, so `place` is its index in the finished list. Moving A in
      // [A, B, C] to 1 leaves [B, C] and gives [B, A, C].
      const others = all.filter((_, index) => index !== at);
      return others.toSpliced(place, 0, all[at]!);
    }, place);

  return (
    <li className="flex flex-none flex-col gap-1.5">
      <div className="flex items-center gap-1">
        <button
          type="button"
          aria-label={`Show ${name}`}
          disabled={start === undefined}
          onClick={() => player.seek(start!)}
          className="-ml-1 flex min-w-0 flex-1 items-center gap-2.5 rounded-control p-1 text-left text-tool transition-colors hover:bg-hover active:bg-press disabled:bg-transparent"
        >
          <span className="grid h-[34px] w-15 flex-none place-items-center overflow-hidden rounded-[5px] bg-sunk">
            {still !== undefined && (
              <img
                src={projectAddress(id, 'thumbnail', path, { t: still.toFixed(2), w: WIDTH })}
                alt=""
                draggable={false}
                onError={({ currentTarget }) => (currentTarget.hidden = true)}
                className="size-full object-cover"
              />
            )}
          </span>
          <span className="flex min-w-0 flex-col">
            <span className="truncate font-strong text-ink">{scene?.label ?? sceneId}</span>
            <span className={start === undefined ? 'text-failed' : 'figures text-ink-3'}>
              Slide {at + 1} · {start === undefined ? 'not in the film' : filmTime(start, 0)}
            </span>
          </span>
        </button>
        <DropdownMenu
          align="end"
          aria-label={name}
          trigger={
            <IconButton size="tool" label={`More for ${name}`} blocked={refused}>
              <Icon name="more" size={15} />
            </IconButton>
          }
        >
          <MenuItem disabled={at === 0} onClick={() => moveTo(at - 1)}>
            Move up
          </MenuItem>
          <MenuItem disabled={isLast} onClick={() => moveTo(at + 1)}>
            Move down
          </MenuItem>
          <MenuItem onClick={() => onArrange((all) => all.filter((_, index) => index !== at), at)}>
            Remove slide
          </MenuItem>
        </DropdownMenu>
      </div>
      <TextArea
        aria-label={`Notes for ${name}`}
        placeholder="What you say here"
        value={typed ?? slide.notes ?? ''}
        readOnly={refused !== null}
        onChange={({ target }) => slides.type(of, target.value)}
        onBlur={() => void slides.saveNotes()}
      />
    </li>
  );
}
