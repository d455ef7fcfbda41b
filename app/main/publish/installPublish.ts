/*
 * Joins the publish service to the app: its handlers, a question at quit while a film uploads, and
 * a clean end of connecting and runs.
 */
import { ProjectHeld } from '@vantora/projects/projectHolds.ts';
import type { Host } from '../host.ts';
import { buildPublishHandlers } from './publishHandlers.ts';
import { publishOf } from './publishService.ts';

/** Finished films go out to the person's channels. */
export function installPublish(host: Host): void {
  const service = publishOf(host);
  host.handlers.add(buildPublishHandlers(host, service));
  host.quit.hold({
    name: 'publishing',
    holds: service.runs.isUploading,
    question: 'Quit and stop the upload? Your settings are saved.',
    keep: 'Keep uploading',
    stop: service.runs.stopAll,
  });
  // A move is refused while a run holds the folder. Otherwise the answer is called with the new
  // place, and does nothing where there is none.
  host.joints.hear('projectMove', async (from) => {
    if (service.runs.holds(from))
      throw new ProjectHeld('This project is being published. Try again when its film is uploaded.');
    return (at) => at !== undefined && service.runs.moved(from, at);
  });
  host.cleanup.add(() => {
    service.connecting.cancel();
    service.runs.stopAll();
  });
}
