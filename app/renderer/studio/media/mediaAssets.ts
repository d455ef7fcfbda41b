import { useCallback, useSyncExternalStore } from 'react';
import type { Player } from '../../player/player.ts';
import { createMediaAssetLoader, QUEUED, type AssetRequest, type AssetSnapshot } from './assetLoader.ts';

/** The page's one loader. */
export const mediaAssets = createMediaAssetLoader();
const followVisibility = () => mediaAssets.setHidden(document.hidden);
followVisibility();
document.addEventListener('visibilitychange', followVisibility);

/** Leased for as long as the request stays the same one. Without one, nothing ever comes. */
export function useMediaAsset<Value>(request: AssetRequest<Value> | null): AssetSnapshot<Value> {
  const subscribe = useCallback(
    (changed: () => void) => (request ? mediaAssets.acquire(request, changed).release : () => {}),
    [request],
  );
  return useSyncExternalStore(subscribe, () => (request ? mediaAssets.getSnapshot(request) : QUEUED));
}

/** The film comes first: nothing is decoded before its first picture, and no scene is photographed while it plays. */
export function yieldToFilm({ store }: Pick<Player, 'store'>): () => void {
  let isOpening = false;
  const follow = (playing: boolean) => {
    for (const kind of ['video', 'waveform', 'beats'] as const) mediaAssets.hold(kind, isOpening);
    mediaAssets.hold('composition', isOpening || playing);
  };
  const stop = store.subscribe(({ at, playing }, before) => {
    // A changed film is 'ready' for a moment only, behind the picture of the one before: nothing is broken off for that.
    if (at !== 'ready') isOpening = at === 'loading';
    if (at !== before.at || playing !== before.playing) follow(playing);
  });
  return () => {
    stop();
    isOpening = false;
    follow(false);
  };
}
