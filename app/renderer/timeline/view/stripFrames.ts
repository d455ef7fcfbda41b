import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { projectAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { projectSwitches } from '../../frame/project/projectSession.ts';
import { keyOf } from '../../studio/clipKey.ts';
import type { Film } from '../../studio/film.ts';
import type { AssetRequest, Loaded } from '../../studio/media/assetLoader.ts';
import { fileAddress } from '../../studio/media/soundWork.ts';
import { createVideoPool } from '../../studio/media/videoPool.ts';

/** What to ask for the frame of a time. */
export type FrameAt = (time: Seconds) => Omit<AssetRequest<ImageBitmap>, 'priority'>;

/** Pixels; a strip is never taller on the screen. */
const FRAME = { width: 128, height: 72 };
const recordings = createVideoPool();

/** Frames of a recording. One that this browser cannot decode is read by the app. */
export function videoFrames(projectId: string, path: ProjectPath, version: number): FrameAt {
  return (time) => ({
    key: `${path} ${version} ${time.toFixed(1)}`,
    projectId,
    sessionEpoch: projectSwitches(),
    kind: 'video',
    load: (signal) =>
      recordings
        .use(`${fileAddress(projectId, path)}#${version}`, (video) => video.pictureAt(time, FRAME))
        .then(
          ({ image }) => loaded(image),
          () => photograph(projectId, path, time, signal),
        ),
  });
}

/** What a scene looks like, without what covers it; the app photographs it. `look` changes with what it shows. */
export function sceneFrames({ id, store }: Film, clip: TimelineElement, look: number): FrameAt {
  const page = store.getState().scene?.path ?? FILM_PAGE;
  const { domId, vnaId } = clip;
  const selector = domId ? `#${CSS.escape(domId)}` : vnaId && `[${names.editId}="${CSS.escape(vnaId)}"]`;
  return (time) => ({
    // Named by the scene's own time: a scene that was moved looks as before.
    key: `${keyOf(clip)} ${(time - clip.start).toFixed(1)} ${look}`,
    projectId: id,
    sessionEpoch: projectSwitches(),
    kind: 'composition',
    load: (signal) => photograph(id, page, time, signal, selector),
  });
}

async function photograph(projectId: string, path: ProjectPath, time: Seconds, signal: AbortSignal, selector?: string) {
  const asked = { t: time.toFixed(2), w: FRAME.width * 2, ...(selector && { selector }) };
  const answer = await fetch(projectAddress(projectId, 'thumbnail', path, asked), { signal, priority: 'low' });
  if (!answer.ok) throw new Error(`No picture of ${path} (${answer.status}).`);
  return loaded(await createImageBitmap(await answer.blob()));
}

function loaded(image: ImageBitmap): Loaded<ImageBitmap> {
  return { value: image, weight: image.width * image.height * 4, dispose: () => image.close() };
}
