/*
 * Connects pages with the making of media from words and adds the handlers for voices, avatars,
 * presenters, references, links, drafts and revoicing. Each call that names a project has its path
 * checked by `open.check` first, and only the checked value reaches `creations`. Generating takes
 * a longer way: the request is parsed to word and price the question, then `consent.with` receives
 * both the question and the work. One HTTP route, for kept references, joins the project API.
 */
import type { assetCreationBridge } from '@vantora/studio-contracts/bridge/areas/assetCreation.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { creationRequest } from '@vantora/making/creationKinds.ts';
import { type AvatarEngine, avatarEngines, scriptSeconds } from '@vantora/studio-contracts/making/avatarWish.ts';
import type { AvatarRequest } from '@vantora/studio-contracts/making/creations.ts';
import { randomUUID } from 'node:crypto';
import { basename } from 'node:path';
import { payingOf } from '../account/paying/payingService.ts';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { buildAvatarHandlers } from './avatarHandlers.ts';
import { buildCloneHandler } from './cloneHandler.ts';
import { buildDraftFileHandlers } from './draftFileHandlers.ts';
import { buildLinkHandlers } from './linkHandlers.ts';
import { buildPresenterHandlers } from './presenterHandlers.ts';
import { buildReferenceHandlers } from './referenceHandlers.ts';
import { installReferenceRoute } from './referenceRoute.ts';
import { referencesOf } from './referenceService.ts';
import { buildRevoiceHandlers } from './revoiceHandlers.ts';
import { buildVoiceHandlers } from './voiceHandlers.ts';
import { creationsOf } from './creationService.ts';
import { paidWishes } from './paidWishes.ts';

/** Whoever is asked sees what would be said. */
function presenterQuestion({ engine, prompt, speed }: AvatarRequest, project: string) {
  // The length follows from the script and the speaking speed. Where it can't be told, the
  // question shows 0 seconds.
  const seconds = scriptSeconds(prompt, speed);
  // A request that names no engine is described by the label of `orrery_4`.
  const model = avatarEngines[(engine ?? 'orrery_4') as AvatarEngine];
  return {
    title: 'Make a video with Zentrik?',
    action: `make an avatar video with ${model} in “${project}” with Zentrik`,
    more: `The script starts “${prompt.slice(0, 80)}”, about ${seconds ?? 0} seconds.`,
  };
}

/** Media that is made from words. */
export function installMaking(host: Host): void {
  const { open } = projectsOf(host);
  const creations = creationsOf(host);
  const { consent } = payingOf(host);
  const wishFor = paidWishes(host);
  host.handlers.add({
    'assetCreation:kinds': () => creations.kinds(),
    'assetCreation:list': async (_event, project) => creations.list(await open.check(project)),
    // A page may send its own id for the creation; otherwise a random one is made.
    async 'assetCreation:generate'({ sender }, path, request, id = randomUUID(), target) {
      const project = await open.check(path);
      // `safeParse` doesn't throw: a request it can't read leaves `wish` undefined. The question
      // then has no price and only the general wording, while `generate` still receives the
      // request as it came.
      const { data: wish } = creationRequest.safeParse(request);
      // Later spreads win, so the order counts. For an avatar in a project folder named Spring,
      // the action "make media with Zentrik" is replaced by one that names the engine and
      // “Spring”, and a title and the start of the script are added.
      const asked = {
        ...wishFor(project, sender, 'make media with Zentrik'),
        ...(wish && (await creations.creditsFor(project, wish))),
        ...(wish?.kind === 'avatar' && presenterQuestion(wish, basename(project))),
      };
      // The work is passed as a function, so nothing is generated before `consent` calls it.
      return consent.with(asked, async () => creations.generate(project, request, { id, target, via: 'ui' }));
    },
    'assetCreation:takePlace': async (_event, project, id) => creations.takePlace(await open.check(project), id),
    'assetCreation:dismiss': async (_event, project, ids) => creations.dismiss(await open.check(project), ids),
  } satisfies Handlers<typeof assetCreationBridge>);
  host.handlers.add(buildVoiceHandlers(host));
  host.handlers.add(buildCloneHandler(host));
  host.handlers.add(buildAvatarHandlers(host));
  host.handlers.add(buildPresenterHandlers(host));
  host.handlers.add(buildReferenceHandlers(host));
  host.handlers.add(buildLinkHandlers(host));
  host.handlers.add(buildDraftFileHandlers(host));
  host.server.slot('projectApi', (routes) => installReferenceRoute(routes, referencesOf(host).kept));
  host.handlers.add(buildRevoiceHandlers(host));
}
