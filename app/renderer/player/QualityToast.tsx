/*
 * Shows a notice while the player's store says that the app itself, not the person, holds the
 * quality below full. "Use Full" sets quality 1 through the player, while "Dismiss" only remembers
 * the present level in this component.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useState } from 'react';
import { useStore } from 'zustand';
import type { Player } from './player.ts';
import { PREVIEW_QUALITY_LEVELS } from './previewQuality.ts';

/** Tells that the preview has been made lighter, and lets the person have it back. Subtitles stay free. */
export function QualityToast({ player }: { player: Player }) {
  const quality = useStore(player.store, (state) => state.quality);
  const qualityBy = useStore(player.store, (state) => state.qualityBy);
  // Infinity means never dismissed, as no quality reaches it.
  const [dismissedAt, setDismissedAt] = useState<number>(Infinity);
  // A dismissal holds for that level and better ones: dismissed at 0.5, the notice stays away at
  // 0.5 but returns if the app goes down to 0.25.
  if (qualityBy !== 'app' || quality === 1 || quality >= dismissedAt) return null;
  return (
    <div
      role="status"
      className="absolute top-2.5 left-1/2 z-4 flex -translate-x-1/2 items-center gap-1 rounded-pill bg-raised py-1 pr-1 pl-3.5 text-tool whitespace-nowrap text-ink shadow-pop in-[:fullscreen]:hidden"
    >
      <span className="mr-1.5">
        Quality {PREVIEW_QUALITY_LEVELS.find(({ level }) => level === quality)?.label}
        <span className="text-ink-2"> for smooth playback</span>
      </span>
      <Button size="tool" onClick={() => player.setQuality(1)}>
        Use Full
      </Button>
      <IconButton size="tool" label="Dismiss" onClick={() => setDismissedAt(quality)} className="rounded-full">
        <Icon name="close" />
      </IconButton>
    </div>
  );
}
