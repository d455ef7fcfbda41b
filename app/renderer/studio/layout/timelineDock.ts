import { create } from 'zustand';

interface DockState {
  /** Off: only the tools are in sight. */
  open: boolean;
  /** The height that the person has chosen; null: the usual one. Pixels. */
  height: number | null;
  /** The levels stand beside the rows. */
  meters: boolean;
  /** Clips show their pictures. */
  thumbnails: boolean;
}

const place = 'vantora.timeline';
const LEAST = 160;
/** What header, stage tools and a film that can still be seen need. */
const ABOVE = 400;

export const useTimelineDock = create<DockState>(() => ({
  open: true,
  height: null,
  meters: false,
  thumbnails: true,
  ...readKept(),
}));
useTimelineDock.subscribe((state) => localStorage.setItem(place, JSON.stringify(state)));

function readKept(): Partial<DockState> {
  try {
    const kept = JSON.parse(localStorage.getItem(place) ?? '{}') as Partial<Record<keyof DockState, unknown>>;
    return {
      ...(typeof kept.open === 'boolean' && { open: kept.open }),
      ...(typeof kept.meters === 'boolean' && { meters: kept.meters }),
      ...(typeof kept.thumbnails === 'boolean' && { thumbnails: kept.thumbnails }),
      ...(typeof kept.height === 'number' && { height: kept.height }),
    };
  } catch {
    return {};
  }
}

const usualHeight = (windowHeight: number) => (windowHeight < 780 ? 232 : 284);

export const dockLimits = (windowHeight: number) => ({ least: LEAST, most: Math.max(LEAST, windowHeight - ABOVE) });

/** Never taller than leaves room for the film, whatever window the height was chosen in. */
export function dockHeight({ height }: Pick<DockState, 'height'>, windowHeight: number): number {
  const { least, most } = dockLimits(windowHeight);
  return Math.min(Math.max(height ?? usualHeight(windowHeight), least), most);
}

/** Null returns to the usual height. */
export function setDockHeight(height: number | null): void {
  const shown = dockHeight(useTimelineDock.getState(), innerHeight);
  if (height === null) return useTimelineDock.setState({ height });
  const wanted = dockHeight({ height }, innerHeight);
  if (wanted !== shown) useTimelineDock.setState({ height: wanted });
}
