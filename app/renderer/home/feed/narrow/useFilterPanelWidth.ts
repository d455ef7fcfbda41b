import { useLayoutEffect, useRef, useState } from 'react';

/** Pixels. */
const LEAST = 216;
const ROOM_FOR_WALL = 430;
/** Share of the container, until the person has chosen. */
const USUAL = 0.2;

/** How wide the panel of filters is beside its wall. */
export function useFilterPanelWidth() {
  const container = useRef<HTMLDivElement>(null);
  const [room, setRoom] = useState(0);
  const [chosen, setChosen] = useState<number | null>(null);
  /** It follows the hand, without its easing. */
  const [still, setStill] = useState(false);
  useLayoutEffect(() => {
    const observer = new ResizeObserver(([entry]) => setRoom(entry!.contentRect.width));
    observer.observe(container.current!);
    return () => observer.disconnect();
  }, []);
  const max = Math.max(LEAST, Math.round(room - ROOM_FOR_WALL - 1));
  return {
    container,
    least: LEAST,
    max,
    width: Math.round(Math.min(max, Math.max(LEAST, chosen ?? room * USUAL))),
    still,
    resize(width: number) {
      setChosen(Math.min(max, Math.max(LEAST, width)));
      setStill(true);
    },
    reset() {
      setChosen(null);
      setStill(false);
    },
    animate: () => setStill(false),
  };
}

export type FilterPanelWidth = ReturnType<typeof useFilterPanelWidth>;
