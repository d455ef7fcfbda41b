import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { PlayPauseIcon } from '@vantora/kit/icons/PlayPauseIcon.tsx';
import { useStore } from 'zustand';
import type { Player } from '../player.ts';

export function PlayButton({ player, shortcut }: { player: Player; shortcut?: string }) {
  const playing = useStore(player.store, (state) => state.playing);
  const stuck = useStore(player.store, ({ duration, locked }) => duration === 0 || locked);
  return (
    <IconButton
      size="row"
      label={playing ? 'Pause' : 'Play'}
      shortcut={shortcut}
      disabled={stuck}
      onClick={playing ? player.pause : player.play}
      className="rounded-full not-data-disabled:text-ink"
    >
      <PlayPauseIcon playing={playing} />
    </IconButton>
  );
}
