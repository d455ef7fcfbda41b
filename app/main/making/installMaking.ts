import type { assetCreationBridge } from '@vantora/studio-contracts/bridge/areas/assetCreation.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { randomUUID } from 'node:crypto';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { creationsOf } from './creationService.ts';

/** Media that is made from words. */
export function installMaking(host: Host): void {
  const { open } = projectsOf(host);
  const creations = creationsOf(host);
  host.handlers.add({
    'assetCreation:kinds': () => creations.kinds(),
    'assetCreation:list': async (_event, project) => creations.list(await open.check(project)),
    'assetCreation:generate': async (_event, project, request, id = randomUUID()) =>
      creations.generate(await open.check(project), request, { id, via: 'ui' }),
    'assetCreation:dismiss': async (_event, project, ids) => creations.dismiss(await open.check(project), ids),
  } satisfies Handlers<typeof assetCreationBridge>);
}
