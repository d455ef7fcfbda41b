/*
 * Offers the pictures made for one place in a popover above that place and swaps the film's clip
 * to the one pressed. The clip is looked up in the studio store by start time and file, so the
 * pressed state follows the film and not a choice kept here. An otherwise empty box on the rows is
 * measured first, and its rectangle anchors the popover. Without a matching clip there is no
 * popover.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { PictureTile } from '@vantora/kit/pieces/PictureTile.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { DropPlace } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useCallback, useState } from 'react';
import { targetOf } from '../../studio/clipKey.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { pathOfFile, useFileAddress } from '../../studio/frameToken.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import type { TrackLayout } from '../../studio/tracks/rowGeometry.ts';
import { slotBox } from './slotBox.ts';

/** Pictures that were made for one place; the first one stands there. */
export interface Several {
  place: DropPlace;
  files: readonly ProjectPath[];
}

interface TakesProps extends Several {
  layout: TrackLayout;
  onClose: () => void;
}

/** Lets the person choose which of several pictures stands in the film. The others stay with their media. */
export function Takes({ files, layout, onClose, place }: TakesProps) {
  const film = useFilm();
  const addressOf = useFileAddress(film.id);
  // Gone when the person takes it back.
  const clip = useStudio(({ elements }) =>
    elements.find(({ src, start }) => Math.abs(start - place.start) < 0.01 && src && files.includes(pathOfFile(src)!)),
  );
  // The lookup above accepts only clips with a src, so a clip that was found has one.
  const shown = clip && pathOfFile(clip.src!);
  const [anchor, setAnchor] = useState<DOMRect>();
  // The callback has to stay the same between renders. React calls a new ref callback again, and
  // since each measurement is a new DOMRect, that would set state and render without end.
  const measure = useCallback((box: HTMLElement | null) => {
    if (box) setAnchor(box.getBoundingClientRect());
  }, []);

  async function show(path: ProjectPath) {
    const target = clip && targetOf(clip);
    // Nothing is applied when the clip has gone or can't be targeted, or when the pressed picture
    // already stands there.
    if (!target || !shown || path === shown) return;
    const changed = `${clip.label} shows another file by now.`;
    // The path shown at the time of the press goes along with the sentence for the case that the
    // clip shows another file by then.
    await film.replace.apply({ ...target, label: clip.label }, path, { path: shown, changed });
  }
  // A place without a length gets a box of no width, which still has a position to anchor to.
  const { seconds = 0, start, track } = place;
  return (
    <>
      <div ref={measure} className="absolute" style={slotBox(layout, { start, row: track }, seconds)} />
      {anchor && clip && (
        <Popover
          open
          onOpenChange={(open) => !open && onClose()}
          anchor={{ getBoundingClientRect: () => anchor }}
          side="top"
          aria-label="Which picture stands here"
          className="w-auto p-2.5!"
        >
          <div data-takes className="flex gap-2">
            {files.map((path, at) => (
              <button
                key={path}
                type="button"
                aria-label={`Picture ${at + 1}`}
                aria-pressed={path === shown}
                onClick={() => void show(path)}
                className="rounded-[8px]"
              >
                <PictureTile
                  src={addressOf(path)}
                  chosen={path === shown}
                  className="aspect-16/10 w-[120px]"
                  topLeft={<Badge tone="picture">{at + 1}</Badge>}
                />
              </button>
            ))}
          </div>
          <div className="mt-2.5 flex items-center gap-3 text-tool">
            <span className="flex-1 text-ink-2">Press one to see it in the film</span>
            <Button kind="solid" size="tool" onClick={onClose}>
              Keep this one
            </Button>
          </div>
        </Popover>
      )}
    </>
  );
}
