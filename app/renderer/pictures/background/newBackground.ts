/*
 * Has a new background made for one clip and shows how far it is as a canvas job. The clip is held
 * in a module-wide set from the start until the job has ended, however it ends, so a second wish
 * for it meanwhile gets only a notice. `makeNewBackground` does not throw when the desktop call
 * fails: the job tells of it.
 */
import type { Folder, ProjectPath, Size } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { failureSentence } from '../../frame/reports.ts';
import { beginCanvasJob } from '../../studio/canvasJobs.ts';

export interface BackgroundClip extends Size {
  project: Folder;
  file: ProjectPath;
  target: { vnaId: string; selector?: string; file: ProjectPath };
}

/** The clip for which somebody is asked what shall be behind it. */
export const useBackgroundAsk = create<{ vnaId: string | null }>(() => ({ vnaId: null }));

const { showNotice } = noticeChannel('media');
/** Clips that are getting one. */
const making = new Set<string>();

interface BackgroundWish {
  prompt: string;
  kind: 'video' | 'image';
  /** As it was shown: no more is paid. */
  most: number;
}

/** Puts a new picture or video behind a clip; the person goes on meanwhile. */
export async function makeNewBackground(clip: BackgroundClip, wish: BackgroundWish): Promise<void> {
  const { file, height, project, target, width } = clip;
  const key = `${project}/${file}\0${target.vnaId}`;
  if (making.has(key)) return showNotice('This clip is getting a new background already.');
  // No `await` stands between the check and this, so two quick calls cannot both pass.
  making.add(key);
  // Read only on failure: if the background is finished in spite of the cancelling, the job
  // reports it as added.
  let isCalledOff = false;
  const words = `Making a new background: ${wish.prompt}`;
  const progress = beginCanvasJob(project, `${words}…`, () => {
    isCalledOff = true;
    void desktop.media.cancelReplaceBackground(project, file, target.vnaId);
  });
  const stop = desktop.media.onReplaceBackgroundProgress((event) => {
    // The listener is not tied to one clip, so events of others are passed over.
    if (event.projectPath === project && event.relPath === file && event.vnaId === target.vnaId)
      progress.update(`${words}… ${event.percent}%`);
  });
  try {
    const { doubt } = await desktop.media.replaceBackground(project, file, target, { ...wish, width, height });
    progress.end({
      message: doubt
        ? `New background added under the clip. It may not fit: ${doubt}`
        : 'New background added under the clip',
    });
  } catch (failure) {
    progress.end(
      isCalledOff
        ? { message: 'Cancelled the new background' }
        : { tone: 'error', message: failureSentence(failure, "Couldn't make the new background") },
    );
  } finally {
    stop();
    making.delete(key);
  }
}
