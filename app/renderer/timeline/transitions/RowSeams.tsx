import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { useMemo, useRef, type ComponentPropsWithRef } from 'react';
import { useFlag } from '../../frame/flags.ts';
import { keyOf } from '../../studio/clipKey.ts';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { seamsOf, type Seam } from '../../studio/tracks/seams.ts';
import type { TrackRow } from '../../studio/tracks/trackRows.ts';
import { pressClip } from '../view/clipGestures.ts';
import { useDragPreview } from '../view/dragPreview.ts';
import { closePicker, openPicker, usePicker } from './openPicker.ts';
import { TransitionMark } from './TransitionMark.tsx';
import { TransitionPicker } from './TransitionPicker.tsx';
import { useSeamHover } from './useSeamHover.ts';

/** Rows lower than this have no room for a badge that leaves the ends of their clips free. Pixels. */
const LEAST_HEIGHT = 40;
/** Pixels that a press may move and still be a press. */
const SLACK = 4;

/**
 * Where the clips of a row meet: how one gives way to the next, and the offer of a transition. It stays in sight where an
 * agent has built one, which no mark can draw out.
 */
export function RowSeams({ row, height }: { row: TrackRow; height: number }) {
  const marker = useRef<HTMLElement>(null);
  const isOn = useFlag('desktop-transitions');
  const seams = useMemo(() => (row.sound || !isOn ? [] : seamsOf(row.clips)), [row, isOn]);
  const hovered = useSeamHover(marker, seams);
  const open = usePicker(({ seam }) => seam);
  const refused = useFilmState(({ locks }) => locks.refused);
  const isDragging = useDragPreview(({ clips }) => clips.size > 0);
  const hasRazor = useStudio(({ activeTool }) => activeTool === 'razor');
  const isQuiet = hasRazor || refused !== null;
  return (
    <>
      <i ref={marker} className="hidden" />
      {seams.map((seam) => {
        const key = keyOf(seam.right);
        const isOpen = open === key && refused === null;
        const isBuilt = seam.right.transitionLabel !== undefined;
        const isOffered = isOpen || ((isBuilt || (hovered === key && !isQuiet)) && height >= LEAST_HEIGHT);
        if (!seam.transition && !isOffered) return null;
        return (
          <Popover
            key={key}
            aria-label={`Transition from ${seam.left.label} to ${seam.right.label}`}
            side="top"
            open={isOpen}
            onOpenChange={(wanted) => (wanted ? openPicker(key, 'badge') : closePicker())}
            trigger={
              seam.transition ? (
                <TransitionMark seam={seam} transition={seam.transition} blocked={refused} faded={isDragging} />
              ) : (
                <SeamBadge
                  seam={seam}
                  label={isBuilt ? 'Change this transition' : 'Add a transition'}
                  faded={isDragging}
                />
              )
            }
          >
            <TransitionPicker seam={seam} />
          </Popover>
        );
      })}
    </>
  );
}

interface SeamBadgeProps {
  seam: Seam;
  label: string;
  /** Clips are on their way. It must stay, as it may be what has been taken hold of. */
  faded: boolean;
}

/** Lies over the ends of two clips, so a pull on it trims the one on whose side it was taken. */
function SeamBadge({ seam, label, faded, onClick, ...trigger }: ComponentPropsWithRef<'button'> & SeamBadgeProps) {
  const film = useFilm();
  const pressed = useRef(0);
  return (
    <button
      {...trigger}
      type="button"
      tabIndex={-1}
      data-seam-badge
      aria-label={label}
      title={label}
      className="absolute top-1/2 z-4 grid size-[22px] -translate-1/2 place-items-center rounded-full bg-ink text-ground shadow-pop data-faded:opacity-0"
      data-faded={faded ? '' : undefined}
      style={{ left: `calc(var(--pps) * ${seam.time} * 1px)` }}
      onPointerDown={(press) => {
        press.stopPropagation();
        pressed.current = press.clientX;
        const { left, width } = press.currentTarget.getBoundingClientRect();
        const isLeft = press.clientX < left + width / 2;
        pressClip(press, isLeft ? seam.left : seam.right, film, isLeft ? 'end' : 'start');
      }}
      onClick={(event) => {
        if (Math.abs(event.clientX - pressed.current) < SLACK || event.detail === 0) onClick?.(event);
      }}
    >
      <Icon name="transition" size={14} />
    </button>
  );
}
