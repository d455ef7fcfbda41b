import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Slider } from '@vantora/kit/controls/Slider.tsx';
import { VolumeIcon } from '@vantora/kit/icons/VolumeIcon.tsx';
import { useStore } from 'zustand';
import type { Player } from '../player.ts';

/** The button that silences the film; its level lies in a drawer beside it, or `inline` always in sight. */
export function VolumeControl({ player, inline = false }: { player: Player; inline?: boolean }) {
  const volume = useStore(player.store, (state) => state.volume);
  const muted = useStore(player.store, (state) => state.muted || state.silenced);
  const locked = useStore(player.store, (state) => state.locked);
  const silent = muted || volume === 0;

  function toggle() {
    if (silent && volume === 0) player.setVolume(1);
    player.setMuted(!silent);
  }
  function set(level: number) {
    if (muted && level > 0) player.setMuted(false);
    player.setVolume(level / 100);
  }

  return (
    // The bar ends at the right: a drawer on that side would push the button from under the pointer.
    <div
      data-silent={silent || undefined}
      className={`group/volume flex items-center ${inline ? '' : 'flex-row-reverse'}`}
    >
      <IconButton label={silent ? 'Unmute audio' : 'Mute audio'} on={silent} disabled={locked} onClick={toggle}>
        <VolumeIcon muted={silent} volume={volume} />
      </IconButton>
      <div
        data-inline={inline || undefined}
        // The keys are the film's again once the hand has let go.
        onPointerUp={({ currentTarget }) => currentTarget.querySelector('input')?.blur()}
        className="w-0 overflow-hidden transition-[width] duration-(--time-move) group-hover/volume:w-19 group-has-focus-visible/volume:w-19 has-data-dragging:w-19 data-inline:w-19"
      >
        <Slider
          label="Preview volume"
          value={Math.round(volume * 100)}
          valueText={(level) => `${level}%`}
          min={0}
          max={100}
          disabled={locked}
          onPreview={set}
          onCommit={set}
          className="m-1 w-17"
        />
      </div>
    </div>
  );
}
