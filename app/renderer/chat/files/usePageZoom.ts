import { useRef, useState } from 'react';
import { useSide } from '../../frame/useWidth.ts';

/** Pixels that a page is laid out for, whatever room it is shown in. */
export const PAGE_WIDTH = 1280;
const ZOOMS = [0.5, 0.67, 0.8, 1, 1.25, 1.5, 2, 3];

const stepZoom = (zoom: number, way: 1 | -1): number => ZOOMS[ZOOMS.indexOf(zoom) + way] ?? zoom;

/** How large a page is drawn in its box; at 1 it is as wide as that. */
export function usePageZoom() {
  const box = useRef<HTMLDivElement>(null);
  const [width, height] = [useSide(box, 'width'), useSide(box, 'height')];
  const [zoom, setZoom] = useState(1);
  const scale = (width / PAGE_WIDTH) * zoom;
  return {
    box,
    zoom,
    scale,
    /** Of the page's own pixels, in sight at once. */
    height: scale > 0 ? height / scale : 0,
    fitWidth: () => setZoom(1),
    step: (way: 1 | -1) => setZoom((now) => stepZoom(now, way)),
  };
}

export type PageZoom = ReturnType<typeof usePageZoom>;
