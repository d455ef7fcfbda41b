/** Fits the colours of an episode's cameras, in a process of its own: it looks at every pixel of their stills. */
import { parseCubeLut, sampleCube } from '@vantora/core/grading/cubeLut.ts';
import type { GradeControls } from '@vantora/studio-contracts/podcast/grade.ts';
import type { Box } from '@vantora/studio-contracts/units.ts';
import { answerQuestions } from '@vantora/system/process/askedHelper.ts';
import { type CameraStill, fitCameras, type FittedCamera } from './fit/fitCameras.ts';
import { joined, mapped, readStill } from './fit/pictures.ts';
import { suggestControls, triedPixels } from './fit/suggest.ts';

export interface GradeQuestion {
  cameras: {
    /** Files, and the faces in each as shares of the picture. */
    stills: { file: string; faces: Box[] }[];
    /** Asks for controls that would go over what is fitted. */
    present?: GradeControls;
  }[];
  /** Off: the cameras are brought together, and get no look. */
  tone: boolean;
}

export type CameraFit = FittedCamera & { suggested?: GradeControls };

answerQuestions(async ({ cameras, tone }: GradeQuestion, { onProgress, signal }): Promise<CameraFit[]> => {
  const all = cameras.flatMap(({ stills }) => stills).length;
  let read = 0;
  const pictures: CameraStill[][] = [];
  for (const { stills } of cameras) {
    const own: CameraStill[] = [];
    for (const { faces, file } of stills) {
      signal.throwIfAborted();
      own.push({ faces, picture: await readStill(file, signal) });
      onProgress(++read, all);
    }
    pictures.push(own);
  }
  return fitCameras(pictures, { tone }).map((fitted, at) => {
    const { present } = cameras[at]!;
    if (!present || !pictures[at]!.length) return fitted;
    const lut = fitted.cube === null ? undefined : parseCubeLut(fitted.cube);
    const pixels = joined(
      pictures[at]!.map(({ picture }) => picture),
      triedPixels,
    );
    const shown = lut ? mapped({ width: 0, height: 0, pixels }, (color) => sampleCube(lut, color)).pixels : pixels;
    return { ...fitted, suggested: suggestControls(shown, present) };
  });
});
