import { importExample } from '@vantora/making/references/importExample.ts';
import { createReferenceReader } from '@vantora/making/references/readReference.ts';
import { readHandedPaths } from '@vantora/projects/handedPaths.ts';
import type { assetsBridge } from '@vantora/studio-contracts/bridge/areas/assets.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { z } from 'zod';
import { payingOf } from '../account/paying/payingService.ts';
import type { Host } from '../host.ts';
import { mediaOf } from '../media/mediaService.ts';
import { projectsOf } from '../projects/projectService.ts';
import { studioOf } from '../studio/studioService.ts';
import { paidWishes } from './paidWishes.ts';

const secureLink = z.url({ protocol: /^https$/ });

/** What a new film follows: read by a model, or brought in from the examples that the services show just now. */
export function buildReferenceHandlers(
  host: Host,
): Pick<Handlers<typeof assetsBridge>, 'assets:analyzeReference' | 'assets:importViralReference'> {
  const { cleanup, joints, paths } = host;
  const serviceAddress = async () => (await joints.ask('account')?.access())?.address;
  const stop = new AbortController();
  cleanup.add(() => stop.abort());
  const read = createReferenceReader({
    ...{ serviceAddress, records: paths.data, signal: stop.signal },
    payer: () => (joints.ask('account') ? payingOf(host).payer : undefined),
  });
  const wishFor = paidWishes(host);
  return {
    async 'assets:analyzeReference'(event, asked) {
      const again = asked.again === true;
      const source =
        'path' in asked ? { file: readHandedPaths([asked.path], event)[0]! } : { url: secureLink.parse(asked.url) };
      // It belongs to no project yet, so nobody else's work is in it.
      const wish = { ...wishFor(paths.data, event.sender, 'read a reference video'), isReceived: async () => false };
      return payingOf(host).consent.with(wish, async () => read(source, again));
    },
    async 'assets:importViralReference'({ signal }, path, id) {
      const project = await projectsOf(host).open.check(path);
      const offered = joints
        .ask('referenceExamples')?.()
        .find((one) => one.id === id);
      return importExample(project, offered, {
        signal,
        serviceAddress,
        recordReceived: studioOf(host).received.record,
        async importFile(folder, file, name) {
          const step = { label: `Brought in ${name}` };
          const { files } = await mediaOf(host).importInto({ project: folder, files: [{ file, name }], step, signal });
          return files[0]!.relPath;
        },
      });
    },
  };
}
