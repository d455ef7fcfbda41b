import { createCaptionMaker } from '@vantora/words/captions/captionMaker.ts';
import type { Host } from '../host.ts';
import { projectsOf } from '../projects/projectService.ts';
import { studioOf } from '../studio/studioService.ts';
import { buildCaptionHandlers } from './captionHandlers.ts';
import { captionPartsOf } from './captionService.ts';
import { wordEditsOf } from './wordEditService.ts';

/** Spoken words in the picture. */
export function installCaptions(host: Host): void {
  const projects = projectsOf(host);
  const { writes, assertProjectWritable } = studioOf(host);
  const parts = captionPartsOf(host);
  host.handlers.add(
    buildCaptionHandlers({
      checkProject: projects.open.check,
      isBusy: projects.isBusy,
      assertProjectWritable,
      looks: parts.styles.list,
      readWebsite: parts.readWebsite,
      apply: createCaptionMaker({ ...parts, write: writes.write }),
      follow: (...asked) => wordEditsOf(host).follow(...asked),
    }),
  );
}
