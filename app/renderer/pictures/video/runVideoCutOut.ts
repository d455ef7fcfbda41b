import type { PictureCommit } from '@vantora/studio-contracts/media/pictureCommit.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { failureSentence } from '../../frame/reports.ts';
import { beginCanvasJob, leaveCanvasMessage } from '../../studio/canvasJobs.ts';
import type { PictureRequest } from '../pictureEdit.ts';
import { undoPictureStep } from '../undoPictureStep.ts';
import type { VideoFrame } from './cutOutFrame.ts';
import { cutOutWords, tracksFarther } from './cutOutProgress.ts';

const { showNotice } = noticeChannel('media');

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
  const stop = desktop.video.onCutOutProgress((event) => {
    if (event.projectId !== project.path || event.vnaId !== vnaId) return;
    if (event.stage === 'track') {
      const percent = tracksFarther(event, shown);
      if (percent === null) return;
      shown = percent;
    }
    progress.update(cutOutWords(name, event));
  });
  const end = () => {
    stop();
    progress.end();
  };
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
    end();
    const undo = (dismiss: () => void) => {
      dismiss();
      void undoPictureStep(project.path, historyEntryId);
    };
    showNotice('Cut out replaced the clip', 'info', { label: 'Undo', run: undo }, { distinct: true });
  } catch (failure) {
    end();
    const words = failureSentence(failure, "Couldn't cut that out of the video");
    if (/cancelled/i.test(words)) showNotice('Cut out cancelled');
    else leaveCanvasMessage({ project: project.path, tone: 'error', message: words });
  }
}
