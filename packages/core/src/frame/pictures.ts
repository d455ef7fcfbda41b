/*
 * Answers requests about pictures in the frame: whether assets are still loading, when a paint has
 * happened, a bitmap of one element, and a trial grade. Loading is judged by the elements on stage
 * at the current time. Handles are resolved anew on each call, and one that finds no element is
 * answered with null.
 */
import { painted } from '../runtime/painted.ts';
import { pendingAssets } from '../runtime/readiness.ts';
import type { Runtime } from '../runtime/runtime.ts';
import type { Handles } from './handles.ts';
import type { Answers } from './reading.ts';

export function pictureRequests({ page, runtime, handles }: { page: Document; runtime: Runtime; handles: Handles }) {
  return {
    'assets-loading'() {
      const { media, images, fontsLoading } = pendingAssets(page, (element) =>
        runtime.stage.isOn(element, runtime.state.currentTime),
      );
      return fontsLoading || media.length > 0 || images.length > 0;
    },
    levels: runtime.levels,
    async presented() {
      await painted();
      return true as const;
    },
    /** The picture of one video, image or canvas. A page cannot photograph itself: whole films are captured from outside. */
    async capture(handle) {
      const element = handle === undefined ? undefined : handles.element(handle);
      const isPicture =
        element instanceof HTMLVideoElement ||
        element instanceof HTMLImageElement ||
        element instanceof HTMLCanvasElement;
      // Any other kind of element, and a call without a handle, gives null.
      return isPicture ? createImageBitmap(element) : null;
    },
    grade(handle, grade, effect) {
      const element = handles.element(handle);
      if (element) runtime.tryGrade(element, grade, effect);
      return element ? (true as const) : null;
    },
  } satisfies Partial<Answers>;
}
