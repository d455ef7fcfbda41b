import { importExample } from '@vantora/making/references/importExample.ts';
import type { assetsBridge } from '@vantora/studio-contracts/bridge/areas/assets.ts';
import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { Host } from '../host.ts';
import { mediaOf } from '../media/mediaService.ts';
import { projectsOf } from '../projects/projectService.ts';
import { studioOf } from '../studio/studioService.ts';

/** What a new film follows comes from the examples that the services show just now. */
export function buildReferenceHandlers(host: Host): Pick<Handlers<typeof assetsBridge>, 'assets:importViralReference'> {
  const { joints } = host;
  return {
    async 'assets:importViralReference'({ signal }, path, id) {
      const project = await projectsOf(host).open.check(path);
      const offered = joints
        .ask('referenceExamples')?.()
        .find((one) => one.id === id);
      return importExample(project, offered, {
        signal,
        serviceAddress: async () => (await joints.ask('account')?.access())?.address,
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
