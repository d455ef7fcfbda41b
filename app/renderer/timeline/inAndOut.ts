/*
 * Key actions that set, clear or seek to the in and out points. Points are kept in the studio
 * store, and each change also hands the player the range that follows from both.
 */
import type { KeyActionId } from '@vantora/kit/keys/keyActions.data.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { Film } from '../studio/film.ts';
import { useStudio } from '../studio/store/studioStore.ts';

/** The stretch of the film that plays: from the in to the out point. Seeking to one of them goes on playing. */
export const inAndOutKeys = {
  inPoint: ({ player }) => setPoints(player, { inPoint: player.playhead.time() }),
  outPoint: ({ player }) => setPoints(player, { outPoint: player.playhead.time() }),
  clearInPoint: ({ player }) => setPoints(player, { inPoint: null }),
  clearOutPoint: ({ player }) => setPoints(player, { outPoint: null }),
  seekToIn: ({ player }) => player.seek(useStudio.getState().inPoint ?? 0, { keepPlaying: true }),
  seekToOut: ({ player }) =>
    player.seek(useStudio.getState().outPoint ?? player.store.getState().duration, { keepPlaying: true }),
} satisfies Partial<Record<KeyActionId, (film: Film) => void>>;

/**
 * Undefined leaves a point as it is, while null clears it.
 */
function setPoints(player: Film['player'], points: { inPoint?: Seconds | null; outPoint?: Seconds | null }): void {
  const { setInPoint, setOutPoint } = useStudio.getState();
  if (points.inPoint !== undefined) setInPoint(points.inPoint);
  if (points.outPoint !== undefined) setOutPoint(points.outPoint);
  // Read again, since the state taken above is from before the setters ran. An out point of 5
  // alone gives 0 to 5, an in point of 5 alone gives 5 to Infinity.
  const { inPoint, outPoint } = useStudio.getState();
  player.setRange(inPoint === null && outPoint === null ? null : { start: inPoint ?? 0, end: outPoint ?? Infinity });
}
