import type { Folder } from '@vantora/studio-contracts/units.ts';
import { idleCores, processorTimes } from '@vantora/system/process/processorTimes.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { cpus, freemem } from 'node:os';
import type { Host } from '../host.ts';
import type { RenderService } from './renderService.ts';

/** The film's own opening has had its time by then. */
const restFirstMs = 5000;
/** Another edit would have come by then. */
const editedMs = 1500;
const roomBytes = 3e9;

/**
 * Makes a renderer ready for what the person is likely to export: the film that was just opened, once the computer has
 * nothing better to do, and at once the one whose export is being set up. Answers the latter.
 */
export function installReadyRenderer(
  { cleanup, joints }: Pick<Host, 'cleanup' | 'joints'>,
  { ready, renders }: RenderService,
): (project: Folder) => void {
  let timer: NodeJS.Timeout | undefined;
  const prepare = async (project: Folder) => {
    // It would only take time from the one that runs.
    if (renders.running() === 0) await ready.prepare(project);
  };
  const onError = (failure: unknown) => noteError(failure, 'readyRenderer');

  joints.hear('projectOpening', async (project) => {
    clearTimeout(timer);
    const before = processorTimes();
    timer = setTimeout(() => {
      const isQuiet = idleCores(before, processorTimes()) > cpus().length / 2 && freemem() > roomBytes;
      const isThere = joints.ask('projects')?.isWatched(project) && !joints.ask('jobs')?.hasActive(project);
      if (isQuiet && isThere) prepare(project).catch(onError);
    }, restFirstMs).unref();
  });
  let changedAt = -Infinity;
  joints.hear('historyChanged', (project) => {
    changedAt = performance.now();
    ready.changed(project);
  });
  cleanup.add(() => clearTimeout(timer));
  return (project) => {
    clearTimeout(timer);
    // The panel asks anew after each edit beside it, which loading the film would slow down.
    const restsFor = performance.now() - changedAt;
    timer = setTimeout(() => void prepare(project).catch(onError), Math.max(0, editedMs - restsFor)).unref();
  };
}
