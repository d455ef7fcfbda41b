import type { Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import type { scrubberBridge } from '@vantora/studio-contracts/bridge/areas/scrubber.ts';
import type { Folder, Seconds } from '@vantora/studio-contracts/units.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import { projectIdOf } from '@vantora/projects/projectId.ts';
import type { FilmPictures } from '@vantora/studio-server/captures/filmPictures.ts';

const widths = { small: 240, large: 640 };
/** Frames between two of these are not worth another picture. */
const step: Seconds = 0.1;

export interface HoverFrameParts {
  pictures: Pick<FilmPictures, 'pictureOf'>;
  /** Refuses a folder that is none of the person's projects; answers its one spelling. */
  check: (project: Folder) => Promise<Folder>;
}

/** What the film shows where the pointer is. Only the newest question is answered: the pointer has moved on. */
export function buildHoverFrameHandlers({ pictures, check }: HoverFrameParts): Handlers<typeof scrubberBridge> {
  let newest = new AbortController();
  return {
    async 'scrubber:hoverFrame'(_event, project, at, size) {
      const dir = await check(project);
      newest.abort();
      const { signal } = (newest = new AbortController());
      const request = {
        project: { id: projectIdOf(dir), dir },
        at: Math.max(0, Math.round((Number(at) || 0) / step) * step),
        within: { width: widths[size === 'large' ? size : 'small'] },
      };
      try {
        const picture = await pictures.pictureOf({ ...request, purpose: 'scrubber', first: true, signal });
        return picture && `data:image/jpeg;base64,${Buffer.from(picture).toString('base64')}`;
      } catch (failure) {
        if (!signal.aborted) noteError(failure, 'hoverFrame');
        return null;
      }
    },
  };
}
