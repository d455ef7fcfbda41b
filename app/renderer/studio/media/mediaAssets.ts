import { useMemo, useSyncExternalStore } from 'react';
import type { Player } from '../../player/player.ts';
import { createMediaAssetLoader, type AssetRequest, type AssetSnapshot } from './assetLoader.ts';

/** The page's one loader. */
export const mediaAssets = createMediaAssetLoader();
document.addEventListener('visibilitychange', () => mediaAssets.setHidden(document.hidden));

/** Leased for as long as the request stays the same one. */
export function useMediaAsset<Value>(request: AssetRequest<Value>): AssetSnapshot<Value> {
  const subscribe = useMemo(() => (changed: () => void) => mediaAssets.acquire(request, changed).release, [request]);
  return useSyncExternalStore(subscribe, () => mediaAssets.getSnapshot(request));
}

/** The film comes first: nothing is decoded before its first picture, and no scene is photographed while it plays. */
export function yieldToFilm({ store }: Pick<Player, 'store'>): () => void {
  const follow = (isOpening: boolean, playing: boolean) => {
    mediaAssets.hold('video', isOpening);
    mediaAssets.hold('waveform', isOpening);
    mediaAssets.hold('composition', isOpening || playing);
  };
  const stop = store.subscribe(({ at, playing }, before) => {
    if (at !== before.at || playing !== before.playing) follow(at === 'loading' || at === 'ready', playing);
  });
  return () => {
    stop();
    follow(false, false);
  };
}
