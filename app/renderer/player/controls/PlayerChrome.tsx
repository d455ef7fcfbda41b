/*
 * Mounts a React root of its own inside a player element and draws the loading sign and the
 * control bar there. The host's attributes are read while drawing and nothing here watches them,
 * so the owner has to call `draw` after a change. The control bar joins the seek bar, clock,
 * speed, volume and full screen controls, all working on the host's one player.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { ChromeIsland } from '@vantora/kit/popups/ChromeIsland.tsx';
import { useRef } from 'react';
import { createRoot } from 'react-dom/client';
import type { Player } from '../player.ts';
import { FilmClock } from './FilmClock.tsx';
import { LoadingSign } from './LoadingSign.tsx';
import { PlayButton } from './PlayButton.tsx';
import { SeekBar } from './SeekBar.tsx';
import { SpeedMenu } from './SpeedMenu.tsx';
import { useFullscreen } from './useFullscreen.ts';
import { useRestingControls } from './useRestingControls.ts';
import { VolumeControl } from './VolumeControl.tsx';

type Host = HTMLElement & { player: Player };

/** Draws what a player element's attributes ask for over its picture. */
export function mountChrome(host: Host) {
  // Nothing is drawn yet: the box stays empty until the first `draw`.
  const box = host.appendChild(document.createElement('div'));
  const root = createRoot(box);
  return {
    draw: () =>
      root.render(
        <ChromeIsland chrome="night" className="text-ink">
          {host.getAttribute('assets-loading-ui') !== 'none' && <LoadingSign player={host.player} />}
          {host.hasAttribute('controls') && <ControlBar host={host} />}
        </ChromeIsland>,
      ),
    remove() {
      box.remove();
      // The host may be taken away by React itself, which ends no root while it draws.
      queueMicrotask(() => root.unmount());
    },
  };
}

function ControlBar({ host }: { host: Host }) {
  const { player } = host;
  // Starts out with the host itself, as no element rendered here takes this ref. Resting and full
  // screen thus concern the whole player, picture included, and not just the bar.
  const room = useRef<HTMLElement>(host);
  const resting = useRestingControls(player, room);
  const [full, toggleFull] = useFullscreen(room);
  // "0.5, 1 fast 2" gives 0.5, 1 and 2: a word becomes NaN and fails the comparison, as does the 0
  // that a missing attribute yields. If no speed is left, the menu falls back on its own list.
  const speeds = (host.getAttribute('speed-presets') ?? '')
    .split(/[\s,]+/)
    .map(Number)
    .filter((speed) => speed > 0);
  return (
    // It lies over the whole picture: a pointer above the sealed frame would go unheard.
    <div className="absolute inset-0 z-3 flex flex-col justify-end">
      <div
        role="toolbar"
        aria-label="Playback"
        data-hidden={resting || undefined}
        className="@container bg-scrim-film px-3 pt-1.5 pb-1 transition-opacity duration-150 data-hidden:opacity-0"
      >
        <SeekBar player={player} />
        <div className="-mx-1.5 flex h-9 items-center gap-1">
          <PlayButton player={player} />
          <FilmClock player={player} />
          <span className="flex-1" />
          <SpeedMenu player={player} speeds={speeds.length > 0 ? speeds : undefined} />
          {!host.hasAttribute('audio-locked') && <VolumeControl player={player} />}
          {document.fullscreenEnabled && (
            <IconButton
              label={full ? 'Exit full screen' : 'Full screen'}
              className="vnap-fullscreen-btn"
              onClick={(event) => {
                // Keeps the click from handlers further up, on the host or around it, which would
                // otherwise hear it as well.
                event.stopPropagation();
                toggleFull();
              }}
            >
              <Icon name={full ? 'fullscreenExit' : 'fullscreen'} />
            </IconButton>
          )}
        </div>
      </div>
    </div>
  );
}
