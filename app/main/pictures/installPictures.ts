import type { imageBridge } from '@vantora/studio-contracts/bridge/areas/image.ts';
import type { mediaBridge } from '@vantora/studio-contracts/bridge/areas/media.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { Host } from '../host.ts';

/** Things are cut out of pictures and recordings, or taken off them, on this computer. */
export function installPictures({ handlers }: Host): void {
  handlers.add({
    'image:status': () => ({ supported: false, models: {}, runtimeBytes: 0, video: false }),
    'media:removeBackgroundPlan': () => ({ local: null, cloud: false, cutOut: false }),
  } satisfies Partial<Handlers<typeof imageBridge> & Handlers<typeof mediaBridge>>);
}
