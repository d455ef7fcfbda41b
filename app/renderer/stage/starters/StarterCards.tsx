/*
 * Lays up to three moments, and a card for generating media if that is possible, over an empty
 * film. starterCells places and sizes the cards for the picture, and SketchCard draws each as a
 * button with a hand-drawn edge from sketchOutline. A moment's clip plays while its card is
 * pointed at or focused, and its data-playing attribute fades it in over the still picture.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { Moment } from '@vantora/studio-contracts/bridge/areas/moments.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';
import type { ComponentProps, ReactNode, SyntheticEvent } from 'react';
import { FirstMedia } from '../../making/FirstMedia.tsx';
import { BrushRevealLoop } from './BrushRevealLoop.tsx';
import { sketchOutline, starterCells } from './sketch.ts';

interface StarterCardsProps {
  /** Screen pixels. */
  picture: Size;
  moments: readonly Moment[];
  onMoment: (moment: Moment) => void;
  /** Pictures and clips can be generated. */
  canMake: boolean;
}

/** What generated media can look like: scenes of the film that ships with the app. */
const SAMPLES = ['harbour', 'lighthouse', 'fjord'].map((name) => `samples/${name}`);

/**
 * The handlers sit on the card's button, so currentTarget is the button and the video is found
 * inside it. They belong only on cards that hold a video.
 */
const clipOf = ({ currentTarget }: SyntheticEvent) => currentTarget.querySelector('video')!;
/** A clip that cannot be played leaves its picture. */
const play = (event: SyntheticEvent) =>
  void clipOf(event)
    .play()
    .catch(() => {});
/**
 * Pausing keeps the place in the clip, so the next visit goes on from there; the pause event then
 * lets the still picture show again.
 */
const rest = (event: SyntheticEvent) => clipOf(event).pause();

/** Ways to begin, drawn by hand onto an empty film. */
export function StarterCards({ picture, moments, onMoment, canMake }: StarterCardsProps) {
  // Written so that NaN is turned away as well as zero. A card side of no length would make
  // sketchOutline divide by zero.
  if (!(picture.width > 0 && picture.height > 0)) return null;
  // Three at most, because starterCells has turns for four cards and the fourth place is for
  // generating.
  const shown = moments.slice(0, 3);
  // The rest, gap and pen, is the same for every card. Three moments and the generate card make
  // four, laid out two by two.
  const { cells, ...hand } = starterCells(picture, shown.length + (canMake ? 1 : 0));
  // Undefined when there are no cards, but it is read only with canMake, which adds a cell of its
  // own.
  const last = cells.at(-1)!;
  return (
    <div data-sketch className="pointer-events-none absolute inset-0 z-3">
      {shown.map((moment, at) => (
        <SketchCard
          key={moment.id}
          {...hand}
          cell={cells[at]!}
          label={`Start from ${moment.name}`}
          data-clip-card={moment.id}
          onClick={() => onMoment(moment)}
          onPointerEnter={play}
          onFocus={play}
          onPointerLeave={rest}
          onBlur={rest}
        >
          <img src={(moment.tile as string | undefined) ?? moment.still} alt="" className="size-full object-cover" />
          <video
            src={moment.clip}
            muted
            loop
            playsInline
            preload="metadata"
            onPlaying={({ currentTarget }) => currentTarget.toggleAttribute('data-playing', true)}
            onPause={({ currentTarget }) => currentTarget.toggleAttribute('data-playing', false)}
            className="absolute inset-0 size-full object-cover opacity-0 transition-opacity duration-150 data-playing:opacity-100"
          />
        </SketchCard>
      ))}
      {canMake && (
        <FirstMedia
          trigger={
            <SketchCard {...hand} cell={last} label="Generate media">
              <BrushRevealLoop w={last.w} h={last.h} samples={SAMPLES} />
              <span className="absolute bottom-1.5 left-1.5 flex items-center gap-1 rounded-pill bg-scrim-film px-2 py-1 text-micro text-film">
                <Icon name="image" size={13} className="text-(--agent)" />
                {last.w >= 160 && 'Generate media'}
              </span>
            </SketchCard>
          }
        />
      )}
    </div>
  );
}

/**
 * Whatever else a button takes, such as handlers and data attributes, is passed on to it.
 */
interface SketchCardProps extends ComponentProps<'button'> {
  cell: ReturnType<typeof starterCells>['cells'][number];
  /**
   * Sets how far the strokes overshoot the corners: 30% of it, held between 2 and 4 pixels.
   */
  gap: number;
  /**
   * Stroke width in pixels, set as the font size of the drawing so that the styles can use 1em and
   * add to it on hover.
   */
  pen: number;
  label: string;
  children: ReactNode;
}

/**
 * The button's props are spread first, so a caller cannot replace type, label or style. The clip
 * path is in pixels of the same w and h that size the button; changing one alone would cut the
 * content wrongly.
 */
function SketchCard({ cell: { x, y, w, h, turn }, gap, pen, label, children, ...button }: SketchCardProps) {
  const { sides, clip } = sketchOutline(w, h, gap);
  return (
    <button
      {...button}
      type="button"
      aria-label={label}
      title={label}
      className="group/card pointer-events-auto absolute outline-offset-7 transition-[scale] duration-150 motion-safe:active:scale-97"
      style={{ left: x, top: y, width: w, height: h, rotate: `${turn}deg` }}
    >
      <span
        className="absolute inset-0 bg-sunk transition-[filter] duration-150 group-hover/card:brightness-106"
        style={{ clipPath: `path("${clip}")` }}
      >
        {children}
      </span>
      <svg aria-hidden className="absolute inset-0 size-full overflow-visible" style={{ fontSize: pen }}>
        <path
          d={sides.join('')}
          strokeLinecap="round"
          strokeLinejoin="round"
          className="fill-none stroke-(--agent) [stroke-width:1em] transition-[stroke-width] duration-150 group-hover/card:[stroke-width:calc(1em+0.75px)]"
        />
      </svg>
    </button>
  );
}
