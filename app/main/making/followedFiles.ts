import type { ExampleParts } from '@vantora/making/references/importExample.ts';
import type { Host } from '../host.ts';
import { mediaOf } from '../media/mediaService.ts';

/** Brings videos in that films follow, each as a step of its project. */
export const followedFiles = (host: Host, signal: AbortSignal): Pick<ExampleParts, 'importFile' | 'signal'> => ({
  signal,
  async importFile(project, file, name) {
    const step = { label: `Brought in ${name}` };
    const { files } = await mediaOf(host).importInto({ project, files: [{ file, name }], step, signal });
    return files[0]?.relPath;
  },
});
