import { create } from 'zustand';
import { track } from '../../frame/reports.ts';

const restMs = 250;

interface HoveredTile {
  tile: string | null;
  /** Its stills follow one another. A computer that is short of memory leaves it at the first. */
  leafs: boolean;
  /** The pointer has rested on it. */
  rested: boolean;
  /** Then its film runs, where there is memory for that. */
  plays: boolean;
  muted: boolean;
}

const nowhere: HoveredTile = { tile: null, leafs: false, rested: false, plays: false, muted: true };

/** The tile under the pointer. There is one in the window, so one film at most runs on its tile. */
export const useHoveredTile = create<HoveredTile>(() => nowhere);

let rest: ReturnType<typeof setTimeout> | undefined;

export function enterTile(tile: string): void {
  clearTimeout(rest);
  useHoveredTile.setState({ ...nowhere, tile });
  const tier = desktop.previews.tier().catch(() => 'full' as const);
  const change = async (wanted: (tier: 'still' | 'light' | 'full') => Partial<HoveredTile>) => {
    const state = wanted(await tier);
    if (useHoveredTile.getState().tile === tile) useHoveredTile.setState(state);
  };
  void change((now) => ({ leafs: now !== 'still' }));
  rest = setTimeout(() => {
    useHoveredTile.setState({ rested: true });
    void change((now) => ({ plays: now === 'full' }));
    track(`card_previewed:${tile.startsWith('template:') ? 'template' : 'moment'}`);
  }, restMs);
}

export function leaveTile(tile: string): void {
  if (useHoveredTile.getState().tile !== tile) return;
  clearTimeout(rest);
  useHoveredTile.setState(nowhere);
}

export function toggleTileSound(): void {
  useHoveredTile.setState(({ muted }) => ({ muted: !muted }));
}
