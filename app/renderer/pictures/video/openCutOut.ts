import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { openPictureEditor, type PictureRequest } from '../pictureEdit.ts';

interface VideoThing extends Pick<PictureRequest, 'project' | 'assetPath'> {
  target: NonNullable<PictureRequest['target']>;
  /** What the clip plays, in seconds of the recording. */
  range: Span;
  /** The moment that is seen now, in the same. */
  clickTime: Seconds;
}

/** Opens the picture editor on the frame under the playhead, to mark what is to be cut out of the whole clip. */
export async function openCutOutOnFrame({ project, assetPath, target, range, clickTime }: VideoThing): Promise<void> {
  if (clickTime < range.start || clickTime > range.end)
    throw new Error('Move the playhead over the clip first, to a frame that shows what you want to cut out.');
  const { png, framePath, frameIndex, played } = await desktop.video.grabFrame(
    project.path,
    assetPath,
    clickTime,
    range,
    target,
  );
  const picture = URL.createObjectURL(new Blob([png as BlobPart], { type: 'image/png' }));
  openPictureEditor({
    verb: 'cutOut',
    project,
    assetPath: framePath,
    target,
    video: { assetPath, clickTime, range, frameIndex, played, picture },
  });
}
