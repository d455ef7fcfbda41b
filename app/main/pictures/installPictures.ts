import type { mediaBridge } from '@vantora/studio-contracts/bridge/areas/media.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { studioOf } from '../studio/studioService.ts';
import { buildCommitHandlers } from './commitHandlers.ts';
import { picturesOf } from './pictureService.ts';
import { buildSelectionHandlers } from './selectionHandlers.ts';

/** Things are cut out of pictures and recordings, or taken off them, on this computer. */
export function installPictures(host: Host): void {
  const { emit, handlers } = host;
  const parts = { projects: projectsOf(host), ...picturesOf(host) };
  handlers.add(buildSelectionHandlers({ ...parts, emit }));
  handlers.add(buildCommitHandlers({ ...parts, studio: studioOf(host) }));
  handlers.add({
    'media:removeBackgroundPlan': () => ({ local: null, cloud: false, cutOut: false }),
  } satisfies Partial<Handlers<typeof mediaBridge>>);
}
