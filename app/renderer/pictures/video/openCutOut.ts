import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { pointOnPicture, type ShownPoint } from '../selection/pointOnPicture.ts';
import { openPictureEditor, type PictureRequest } from '../pictureEdit.ts';

interface VideoThing extends Pick<PictureRequest, 'project' | 'assetPath'> {
  target: NonNullable<PictureRequest['target']>;
  /** What the clip plays, in seconds of the recording. */
  range: Span;
  /** The moment that is seen now, in the same. */
  clickTime: Seconds;
  /** A place on its element that shows what is meant. */
  click: ShownPoint | null;
}

/** Opens the picture editor on the frame under the playhead, to mark what is to be cut out of the whole clip. */
export async function openCutOutOnFrame({
  project,
  assetPath,
  target,
  range,
  clickTime,
  click,
}: VideoThing): Promise<void> {
  if (clickTime < range.start || clickTime > range.end)
    throw new Error('Move the playhead over the clip first, to a frame that shows what you want to cut out.');
  const { png, framePath, frameIndex, played, ...size } = await desktop.video.grabFrame(
    project.path,
    assetPath,
    clickTime,
    range,
    target,
  );
  const picture = URL.createObjectURL(new Blob([png as BlobPart], { type: 'image/png' }));
  const point = click && pointOnPicture(click, size);
  openPictureEditor({
    verb: 'cutOut',
    project,
    assetPath: framePath,
    target,
    ...(point && { initial: { prompts: { points: [point], labels: [1], box: null }, pick: 0, label: '' } }),
    video: { assetPath, clickTime, range, frameIndex, played, picture },
  });
}
