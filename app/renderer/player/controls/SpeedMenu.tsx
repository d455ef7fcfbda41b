/*
 * Offers playback speeds in a menu whose button shows the present rate. The rate lives in the
 * player's store: a choice goes out through `setRate`, and the button and the marked option change
 * once the store does.
 */
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import { useStore } from 'zustand';
import type { Player } from '../player.ts';

const SPEEDS = [0.25, 0.5, 0.75, 1, 1.25, 1.5, 2];

/**
 * The radio group works with strings, so speeds become strings on the way in and numbers on the
 * way out. A rate that isn't among `speeds` still shows on the button, but no option matches it.
 */
export function SpeedMenu({ player, speeds = SPEEDS }: { player: Player; speeds?: number[] | undefined }) {
  const rate = useStore(player.store, (state) => state.rate);
  const locked = useStore(player.store, (state) => state.locked);
  return (
    <DropdownMenu
      side="top"
      align="end"
      aria-label="Playback speed options"
      className="min-w-24!"
      trigger={
        <button
          type="button"
          aria-label="Playback speed"
          disabled={locked}
          className="figures h-control rounded-control px-2 text-tool text-ink-2 transition-colors enabled:hover:bg-hover enabled:hover:text-ink enabled:active:bg-press disabled:text-ink-off"
        >
          {rate}×
        </button>
      }
    >
      <MenuRadioGroup
        value={String(rate)}
        onChange={(value) => player.setRate(Number(value))}
        options={speeds.map((speed) => ({ value: String(speed), label: `${speed}×` }))}
      />
    </DropdownMenu>
  );
}
