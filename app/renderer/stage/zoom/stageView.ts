import type { Box, Point, Size } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';

/** 100 per cent is the picture as it fits its room. The pan is in screen pixels, from the middle. */
export interface StageView {
  zoomPercent: number;
  panX: number;
  panY: number;
}

const ZOOM = { least: 25, most: 800 };
export const wholeView: StageView = { zoomPercent: 100, panX: 0, panY: 0 };
export const useStageView = create<StageView>(() => wholeView);

/** `picture` is its size at 100 per cent. No edge of it comes farther into the room than the room's own. */
export function panned({ zoomPercent, panX, panY }: StageView, room: Size, picture: Size): StageView {
  const within = (pan: number, side: 'width' | 'height') => {
    const most = Math.max(0, ((picture[side] * zoomPercent) / 100 - room[side]) / 2);
    return Math.min(most, Math.max(-most, pan)) + 0;
  };
  return { zoomPercent, panX: within(panX, 'width'), panY: within(panY, 'height') };
}

/** What lies under `pointer`, counted from the room's middle, stays there. */
export function zoomed(view: StageView, percent: number, pointer: Point = { x: 0, y: 0 }): StageView {
  const zoomPercent = Math.min(ZOOM.most, Math.max(ZOOM.least, percent));
  const ratio = zoomPercent / view.zoomPercent;
  return {
    zoomPercent,
    panX: pointer.x * (1 - ratio) + view.panX * ratio,
    panY: pointer.y * (1 - ratio) + view.panY * ratio,
  };
}

/** The part of the picture that is in sight, in screen pixels from its corner. */
export function sightOf({ zoomPercent, panX, panY }: StageView, room: Size, picture: Size): Box {
  const along = (pan: number, side: 'width' | 'height') => {
    const whole = (picture[side] * zoomPercent) / 100;
    const length = Math.min(whole, room[side]);
    return [(whole - length) / 2 - pan, length] as const;
  };
  const [[x, width], [y, height]] = [along(panX, 'width'), along(panY, 'height')];
  return { x, y, width, height };
}

/** What floats over the picture stays in here. */
export const useSight = create<Box>(() => ({ x: 0, y: 0, width: 0, height: 0 }));
