/*
 * Draws one button that plays or pauses whatever steerable player it is given, with its label,
 * icon and action all following the store's `playing`.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { PlayPauseIcon } from '@vantora/kit/icons/PlayPauseIcon.tsx';
import { useStore } from 'zustand';
import type { Steerable } from './steerable.ts';

interface PlayButtonProps {
  player: Steerable;
  shortcut?: string;
  /** Its object, where one button starts more than one film: "both". */
  all?: string;
}

export function PlayButton({ all, player, shortcut }: PlayButtonProps) {
  const playing = useStore(player.store, (state) => state.playing);
  // A film without length can't be started, but one that already plays can still be paused, unless
  // the player is locked.
  const stuck = useStore(player.store, ({ duration, locked }) => locked || (duration === 0 && !playing));
  return (
    <IconButton
      size="row"
      label={[playing ? 'Pause' : 'Play', all].filter(Boolean).join(' ')}
      shortcut={shortcut}
      disabled={stuck}
      onClick={playing ? player.pause : player.play}
      className="rounded-full not-data-disabled:text-ink"
    >
      <PlayPauseIcon playing={playing} />
    </IconButton>
  );
}
