import type { Span } from '@vantora/studio-contracts/units.ts';
import { track } from '../frame/reports.ts';
import type { Player } from '../player/player.ts';

/** Plays what the chosen words say, and stops after it, unless the person goes elsewhere. */
export function playWords(player: Player, { end, start }: Span): void {
  track('script_played:selection');
  player.seek(start);
  player.play();
  const stops: (() => void)[] = [];
  const over = () => {
    for (const stop of stops) stop();
  };
  stops.push(
    player.store.subscribe(({ playing }) => playing || over()),
    player.onSeek((byPerson) => byPerson && over()),
    player.playhead.follow((time) => {
      if (time < end) return;
      over();
      player.pause();
    }),
  );
}
