/*
 * Listens to the pointer on a bar it is handed and moves a small chip along it by writing to the
 * DOM, without a render for each movement. The time under the pointer is kept in a ref, where the
 * chip's button finds it when pressed. React renews the listeners when the bar, the length or the
 * offer changes.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { useEffect, useRef, type RefObject } from 'react';
import { useFilm, usePlayer } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { commentAtTime } from './pointAt.ts';

/**
 * Above the film's length: the time under a pointer that is pressed, and under one that is not, the offer of a comment
 * there. It follows the pointer past React.
 */
export function BarHint({ bar }: { bar: RefObject<HTMLElement | null> }) {
  const film = useFilm();
  const hint = useRef<HTMLDivElement>(null);
  const time = useRef(0);
  // A locked player counts as one without length, so the effect returns before it listens.
  const duration = usePlayer((player) => (player.locked ? 0 : player.duration));
  const offers = useStudio(({ previewTool, toolsOff }) => previewTool !== 'draw' && !toolsOff.comment);

  useEffect(() => {
    if (!(duration > 0)) return;
    const [line, chip] = [bar.current!, hint.current!];
    let frame = 0;
    const draw = ({ buttons, clientX }: PointerEvent) => {
      const { left, width } = line.getBoundingClientRect();
      // Held within the film: on a bar 400 wide that starts at 100, with a duration of 20, 300
      // gives 10, and 600 gives 20 instead of 25.
      time.current = Math.min(Math.max((clientX - left) / width, 0), 1) * duration;
      const stretch =
        buttons !== 0 && useStudio.getState().previewTool === 'comment' && useStudio.getState().rangeSelection;
      const words = stretch ? `${filmTime(stretch.start)} to ${filmTime(stretch.end)}` : filmTime(time.current);
      const at = stretch ? (stretch.start + stretch.end) / 2 : time.current;
      chip.hidden = buttons === 0 && !offers;
      chip.toggleAttribute('data-pressed', buttons !== 0);
      chip.querySelector('time')!.textContent = words;
      // Measured after the chip is shown and its words are set, as a hidden element has no width.
      // `left` is the chip's middle: a chip 80 wide on a bar of 400 stays between 40 and 360.
      const half = chip.offsetWidth / 2;
      chip.style.left = `${Math.max(half, Math.min((at / duration) * width, width - half))}px`;
    };
    // Drawn with the next frame: the stretch under the pointer hears of the same movement and changes first.
    const follow = (event: PointerEvent) => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(() => draw(event));
    };
    const leave = ({ relatedTarget }: PointerEvent) => {
      cancelAnimationFrame(frame);
      // Going from the bar to the chip must not hide it, or its button could not be reached.
      if (!chip.contains(relatedTarget as Node | null)) chip.hidden = true;
    };
    // One signal takes all five listeners off again.
    const ended = new AbortController();
    const { signal } = ended;
    line.addEventListener('pointermove', follow, { signal });
    line.addEventListener('pointerdown', follow, { signal });
    line.addEventListener('pointerup', leave, { signal });
    line.addEventListener('pointerleave', leave, { signal });
    chip.addEventListener('pointerleave', leave, { signal });
    return () => ended.abort();
  }, [bar, duration, offers]);

  return (
    // The key C does the same.
    <div
      ref={hint}
      hidden
      aria-hidden
      className="group absolute bottom-full z-4 -translate-x-1/2 pb-0.5 data-pressed:pointer-events-none"
    >
      <button
        type="button"
        tabIndex={-1}
        data-bar-chip
        className="figures flex h-mini items-center gap-1 rounded-pill bg-solid px-2 text-micro font-strong whitespace-nowrap text-on-solid group-data-pressed:bg-raised group-data-pressed:text-ink"
        onClick={() => {
          hint.current!.hidden = true;
          useStudio.getState().takeTool('comment');
          commentAtTime(film, time.current);
        }}
      >
        <span className="flex items-center gap-1 group-data-pressed:hidden">
          <Icon name="comment" size={12} />
          Comment at
        </span>
        <time />
      </button>
    </div>
  );
}
