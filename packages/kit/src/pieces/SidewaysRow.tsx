import { useEffect, useRef, useState, type MouseEvent, type ReactNode } from 'react';
import { Icon } from '../icons/Icon.tsx';
import { useReducedMotion } from '../surfaces/useReducedMotion.ts';

interface SidewaysRowProps {
  label: string;
  /** Names of the two arrows. Without them they are for the pointer alone: the keyboard goes from item to item. */
  earlier?: string;
  later?: string;
  /** List items. */
  children: ReactNode;
}

/** How much of the visible width each press of an arrow moves. */
const PAGE = 0.8;

/** One row of tiles that scrolls. Where there is more, its edge fades and an arrow leads on. */
export function SidewaysRow({ children, earlier, label, later }: SidewaysRowProps) {
  const row = useRef<HTMLDivElement>(null);
  const [back, setBack] = useState(false);
  const [forward, setForward] = useState(false);
  const still = useReducedMotion();

  function measure() {
    const { clientWidth, scrollLeft, scrollWidth } = row.current!;
    setBack(scrollLeft > 1);
    setForward(scrollWidth - clientWidth - scrollLeft > 1);
  }
  useEffect(() => {
    const observer = new ResizeObserver(() => row.current && measure());
    observer.observe(row.current!);
    observer.observe(row.current!.firstElementChild!);
    return () => observer.disconnect();
  }, []);

  function page({ detail }: MouseEvent, direction: 1 | -1) {
    const element = row.current!;
    // The arrow may be gone by then, and the keyboard must not lose its place.
    if (detail === 0) element.addEventListener('scrollend', () => firstInView(element)?.focus(), { once: true });
    element.scrollBy({ left: direction * PAGE * element.clientWidth, behavior: still ? 'instant' : 'smooth' });
  }

  const arrow = (side: 'left' | 'right') => (
    <button
      type="button"
      data-row-arrow={side}
      {...(earlier === undefined
        ? { 'aria-hidden': true, tabIndex: -1, onMouseDown: (event) => event.preventDefault() }
        : { 'aria-label': side === 'left' ? earlier : later })}
      onClick={(event) => page(event, side === 'left' ? -1 : 1)}
      className={`absolute top-1/2 grid size-tool -translate-y-1/2 place-items-center rounded-full bg-raised text-ink-2 shadow-pop hover:text-ink ${side === 'left' ? 'left-0' : 'right-0'}`}
    >
      <Icon name={side === 'left' ? 'chevronLeft' : 'chevronRight'} />
    </button>
  );
  const [left, right] = [back, forward].map((more) => (more ? 28 : 0));
  return (
    <div className="relative">
      <div
        ref={row}
        onScroll={measure}
        className="scroll-px-8 overflow-x-auto [scrollbar-width:none]"
        style={{ maskImage: `linear-gradient(90deg,transparent,#000 ${left}px calc(100% - ${right}px),transparent)` }}
      >
        <ul aria-label={label} className="flex w-max gap-1.5">
          {children}
        </ul>
      </div>
      {back && arrow('left')}
      {forward && arrow('right')}
    </div>
  );
}

function firstInView(row: HTMLElement): HTMLElement | undefined {
  const edge = row.getBoundingClientRect().left + (row.scrollLeft > 1 ? 28 : 0);
  return [...row.querySelectorAll<HTMLElement>('li[tabindex]')].find(
    (tile) => tile.getBoundingClientRect().left >= edge,
  );
}
