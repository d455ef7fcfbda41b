import type { PictureVerb } from '@vantora/studio-contracts/media/pictureCommit.ts';
import type { LogEntry } from '@vantora/studio-contracts/runs/logEntry.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { currentProject } from '../frame/project/projectSession.ts';
import { openPictureEditor, usePictureEdit, type PictureRequest } from './pictureEdit.ts';

/**
 * The person goes on from what an agent has chosen in a picture, and the result takes the place of the agent's. Answers
 * what came of it, and nothing when they leave it as it was.
 */
export function refinePicture(
  path: Folder,
  { asset, from, selection, shownBy, verb }: Extract<LogEntry, { kind: 'picture' }>,
): Promise<string | undefined> {
  const project = currentProject();
  if (from === undefined || project?.path !== path) return Promise.resolve(undefined);
  return new Promise((resolve) => {
    const request: PictureRequest = {
      ...{ verb: (verb === 'removeObject' ? verb : 'cutOut') satisfies PictureVerb, project, assetPath: from },
      ...(selection && { initial: selection }),
      ...(shownBy && { target: shownBy }),
      corrects: asset,
      onDone: () => resolve('Refined'),
    };
    openPictureEditor(request);
    const stop = usePictureEdit.subscribe(({ open }) => {
      if (open?.request === request) return;
      stop();
      resolve(undefined);
    });
  });
}
