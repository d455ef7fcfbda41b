import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { useEffect, useRef, type RefObject } from 'react';
import { usePlayer } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';

/** With the comment tool, what a press on the film's length would be about. It follows the pointer past React. */
export function BarHint({ bar }: { bar: RefObject<HTMLElement | null> }) {
  const hint = useRef<HTMLSpanElement>(null);
  const duration = usePlayer((player) => player.duration);
  const isOn = useStudio(({ activeTool }) => activeTool === 'comment') && duration > 0;

  useEffect(() => {
    if (!isOn) return;
    const [line, words] = [bar.current!, hint.current!];
    const follow = ({ buttons, clientX }: PointerEvent) => {
      const { left, width } = line.getBoundingClientRect();
      const along = Math.min(Math.max((clientX - left) / width, 0), 1);
      words.hidden = buttons !== 0;
      words.textContent = `Comment at ${filmTime(along * duration)}`;
      words.style.left = `${along * 100}%`;
    };
    const leave = () => (words.hidden = true);
    line.addEventListener('pointermove', follow);
    line.addEventListener('pointerdown', leave);
    line.addEventListener('pointerleave', leave);
    return () => {
      line.removeEventListener('pointermove', follow);
      line.removeEventListener('pointerdown', leave);
      line.removeEventListener('pointerleave', leave);
    };
  }, [bar, duration, isOn]);

  if (!isOn) return null;
  return (
    <span
      ref={hint}
      hidden
      aria-hidden
      data-bar-chip
      className="figures pointer-events-none absolute bottom-full z-4 mb-1 -translate-x-1/2 rounded-pill bg-solid px-2 py-0.5 text-micro font-strong whitespace-nowrap text-on-solid"
    />
  );
}
