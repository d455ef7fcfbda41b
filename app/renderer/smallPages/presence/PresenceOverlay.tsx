/*
 * Draws the floating window around Zibbo and holds its state in one component. The bridge pushes a
 * view and a side; two local flags, for nearness and composing, decide with them whether the
 * toolbar, the form, the bubble or the update button is drawn. What the person does goes back
 * through `overlay`, while `useOutline` reports where the drawn parts lie.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { PresenceSide, PresenceView } from '@vantora/studio-contracts/bridge/areas/presenceOverlay.ts';
import { useEffect, useRef, useState } from 'react';
import { Bubble } from './Bubble.tsx';
import { Compose, emptyDraft } from './Compose.tsx';
import { useFilmPictures } from './FilmNow.tsx';
import { Nib } from './Nib.tsx';
import { overlay } from './overlay.ts';
import { useOutline } from './useOutline.ts';

const updateLine = (version: string) => `Vantora ${version} is ready. It only needs a restart.`;

/** Zibbo beside the person's other windows, with what he says and what they ask him for. */
export function PresenceOverlay() {
  const root = useRef<HTMLDivElement>(null);
  // With no line and no update, the Nib stands alone until the first view arrives or the person
  // comes near.
  const [view, setView] = useState<PresenceView>({
    ...{ line: null, running: false, since: null },
    ...{ update: null, target: null },
  });
  const [side, setSide] = useState<PresenceSide>({ x: 'left', y: 'up' });
  // Set when the pointer enters the row or the Nib asks for its menu; cleared when the pointer
  // leaves the row.
  const [isNear, setNear] = useState(false);
  const [isComposing, setComposing] = useState(false);
  // Kept here and not in the form, so that unfinished words outlive its closing, which unmounts
  // it.
  const [draft, setDraft] = useState(emptyDraft);
  const film = useFilmPictures();
  useOutline(root);

  // Both listeners must stand before `ready` is called, or a view sent in answer to it could be
  // missed.
  useEffect(() => {
    const stops = [overlay.onView(setView), overlay.onSide(setSide)];
    overlay.ready();
    return () => stops.forEach((stop) => stop());
  }, []);
  useEffect(() => overlay.setInteractive(isComposing), [isComposing]);
  // Bound anew when `isComposing` changes, as the listener would otherwise go on seeing the old
  // value. The first Escape closes the form; one pressed without a form goes to `overlay.escape`.
  useEffect(() => {
    const leave = (event: KeyboardEvent) => {
      if (event.key !== 'Escape') return;
      if (isComposing) setComposing(false);
      else overlay.escape();
    };
    window.addEventListener('keydown', leave);
    return () => window.removeEventListener('keydown', leave);
  }, [isComposing]);

  const openUpdate = () => overlay.click('update');
  // The layout is mirrored so that the Nib keeps its corner and the rest grows away from it: "left
  // up" puts it at the bottom right, with the toolbar to its left and the bubble above.
  const toLeft = side.x === 'left';
  return (
    <div
      ref={root}
      data-side={`${side.x} ${side.y}`}
      className={classNames(
        'flex h-full gap-2 p-2',
        side.y === 'up' ? 'flex-col-reverse' : 'flex-col',
        toLeft ? 'items-end' : 'items-start',
      )}
    >
      <div
        className={classNames('flex items-center gap-2', toLeft && 'flex-row-reverse')}
        onPointerEnter={() => setNear(true)}
        onPointerLeave={() => setNear(false)}
      >
        <Nib onMenu={() => setNear(true)} />
        {isNear && !isComposing && (
          <div
            role="toolbar"
            aria-label="Zibbo actions"
            data-part
            data-zibbo-control
            className="flex rounded-panel border border-line bg-raised p-1"
          >
            <IconButton label="Compose" hint={false} onClick={() => setComposing(true)}>
              <Icon name="edit" />
            </IconButton>
            {view.update !== null && (
              <IconButton label="Updates" hint={false} onClick={openUpdate}>
                <Icon name="update" />
              </IconButton>
            )}
            <IconButton label="Hide Zibbo" hint={false} onClick={() => overlay.hide()}>
              <Icon name="close" />
            </IconButton>
          </div>
        )}
      </div>
      {isComposing ? (
        <Compose draft={draft} onDraft={setDraft} target={view.target} onClose={() => setComposing(false)} />
      ) : (
        view.line !== null && <Bubble film={film} line={view.line} running={view.running} since={view.since} />
      )}
      {view.line === null && !isComposing && view.update !== null && (
        <button
          type="button"
          data-part
          data-presence-update
          aria-label={`${updateLine(view.update)} Open it in Vantora`}
          onClick={openUpdate}
          className="w-[300px] rounded-panel border border-line bg-raised px-3 py-2.5 text-left text-read text-ink hover:bg-field"
        >
          <span role="status">{updateLine(view.update)}</span>
        </button>
      )}
    </div>
  );
}
