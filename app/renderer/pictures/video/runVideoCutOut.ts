/*
 * Runs one cut-out of a clip as a canvas job, from the opened progress note to its end as a
 * success with Undo, a cancellation or an error. Progress events are listened for before the cut
 * is asked for, so early ones aren't missed, and the listener is taken off whatever the outcome. A
 * failure of the cut ends in the note and isn't thrown on to the caller.
 */
import type { PictureCommit } from '@vantora/studio-contracts/media/pictureCommit.ts';
import { failureSentence } from '../../frame/reports.ts';
import { beginCanvasJob } from '../../studio/canvasJobs.ts';
import type { PictureRequest } from '../pictureEdit.ts';
import { undoPictureStep } from '../undoPictureStep.ts';
import type { VideoFrame } from './cutOutFrame.ts';
import { cutOutWords, tracksFarther } from './cutOutProgress.ts';

/** Follows the marked thing through its clip, which shows it alone in the end. */
export async function runVideoCutOut(
  { project, target }: PictureRequest,
  { assetPath, clickTime, range, frameIndex, played }: VideoFrame,
  { mask, prompts, label }: Pick<PictureCommit, 'mask' | 'prompts' | 'label'>,
): Promise<void> {
  const name = label?.trim() || 'subject';
  const { vnaId, selector, file } = target!;
  const cancel = () => void desktop.video.cancelCutOut(project.path, vnaId);
  const progress = beginCanvasJob(project.path, `Cutting out ${name}…`, cancel);
  let shown = -5;
  let first: { at: number; done: number } | undefined;
  const stop = desktop.video.onCutOutProgress((event) => {
    // Events of other projects and clips may arrive here too, since several cut-outs can share the
    // one channel.
    if (event.projectId !== project.path || event.vnaId !== vnaId) return;
    if (event.stage === 'track') {
      const percent = tracksFarther(event, shown);
      // Speed is measured from the first tracking event, so the time that earlier stages took
      // doesn't spoil the estimate. With 10 done at first and 30 of 90 done 20 seconds later, one
      // takes a second and 60 seconds are left.
      first ??= { at: Date.now(), done: event.done };
      if (percent === null) return;
      shown = percent;
      const done = event.done - first.done;
      const left = ((Date.now() - first.at) / 1000 / done) * (event.total - event.done);
      return progress.update(cutOutWords(name, event, done > 0 && left > 2 ? left : undefined));
    }
    progress.update(cutOutWords(name, event));
  });
  try {
    const { historyEntryId } = await desktop.video.cutOut({
      projectId: project.path,
      assetPath,
      targetVnaId: vnaId,
      ...(selector && { targetSelector: selector }),
      targetFile: file,
      range,
      clickTime,
      frameIndex,
      played,
      prompts,
      mask,
      object: name,
    });
    const undo = (dismiss: () => void) => {
      dismiss();
      void undoPictureStep(project.path, historyEntryId);
    };
    progress.end({ message: 'Cut out replaced the clip', action: { label: 'Undo', run: undo } });
  } catch (failure) {
    const words = failureSentence(failure, "Couldn't cut that out of the video");
    // A cancelled job also lands here as a failure, and only the wording of its sentence tells it
    // from a real error.
    progress.end(/cancelled/i.test(words) ? { message: 'Cut out cancelled' } : { tone: 'error', message: words });
  } finally {
    stop();
  }
}
