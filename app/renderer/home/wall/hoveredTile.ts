import { create } from 'zustand';
import { track } from '../../frame/reports.ts';

const restMs = 250;

interface HoveredTile {
  tile: string | null;
  /** The pointer has rested on it: its film runs. */
  plays: boolean;
  muted: boolean;
}

const nowhere: HoveredTile = { tile: null, plays: false, muted: true };

/** The tile under the pointer. There is one in the window, so one film at most runs on its tile. */
export const useHoveredTile = create<HoveredTile>(() => nowhere);

let rest: ReturnType<typeof setTimeout> | undefined;

export function enterTile(tile: string): void {
  clearTimeout(rest);
  useHoveredTile.setState({ ...nowhere, tile });
  rest = setTimeout(() => {
    useHoveredTile.setState({ plays: true });
    track('card_previewed:moment');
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
