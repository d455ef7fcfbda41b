import { Loader } from '@vantora/kit/marks/Loader.tsx';
import { useEffect, useState } from 'react';
import type { Player } from '../player.ts';
import { followWaits, type Wait } from '../waits.ts';

const titles: Record<Wait, string> = { opening: 'Opening the film', buffering: 'Buffering' };

/** Says that the film is on its way, or stands still for its files. It lies on a picture of any colour. */
export function LoadingSign({ player }: { player: Player }) {
  const [wait, setWait] = useState<Wait | null>(null);
  useEffect(() => followWaits(player, setWait), [player]);
  if (!wait) return null;
  return (
    <div data-wait={wait} className="pointer-events-none absolute inset-0 z-2 grid place-content-center">
      <div className="animate-late rounded-panel bg-scrim-film text-film">
        <Loader title={titles[wait]} size={40} />
      </div>
    </div>
  );
}
