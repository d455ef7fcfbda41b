/*
 * Turns an error from placing the film into a `RenderFailed` with a sentence that says what to do
 * next. The system's error code picks the problem and the problem picks the words, except that a
 * vanished film outranks the code and `NotAnswering` brings its own message. The original error
 * stays attached as the cause.
 */
import { codeOf } from '@vantora/system/files/retryWhileBusy.ts';
import { NotAnswering } from '@vantora/system/files/notAnswering.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { RenderFailed } from './renderFailed.ts';

type SaveProblem = 'permission-denied' | 'disk-full' | 'folder-missing' | 'video-missing' | 'other';

const problems: Record<string, SaveProblem> = {
  EACCES: 'permission-denied',
  EPERM: 'permission-denied',
  EROFS: 'permission-denied',
  ENOSPC: 'disk-full',
  EDQUOT: 'disk-full',
  ENOENT: 'folder-missing',
  ENOTDIR: 'folder-missing',
  ENODEV: 'folder-missing',
  ENXIO: 'folder-missing',
};

export interface SaveFacts {
  folder: Folder;
  /** Where in the project the film lies now, if it was kept. */
  kept?: ProjectPath;
  /** The rendered file itself is gone. */
  videoGone?: boolean;
  /**
   * Left out, it falls back to the running platform through the default in `saveFailureWords`.
   */
  platform?: NodeJS.Platform;
}

/** The film is made, but the export folder did not take it. */
export function saveFailure(failure: unknown, { folder, kept, videoGone, platform }: SaveFacts): RenderFailed {
  const code = codeOf(failure);
  // EROFS with the film still there gives 'permission-denied', which also sets `folderRefused`
  // below. An error with no code, or one that the table lacks, becomes 'other'.
  const problem = videoGone ? 'video-missing' : (problems[code ?? ''] ?? 'other');
  const sentence =
    failure instanceof NotAnswering
      ? failure.message + (kept ? ` Your video is in ${kept}.` : '')
      : saveFailureWords(folder, problem, kept, platform);
  return new RenderFailed(
    sentence,
    {
      kind: 'save',
      ...(code && { cliCode: code }),
      ...(kept && { kept }),
      ...(problem === 'permission-denied' && { folderRefused: true }),
      more: { save_syscall: (failure as NodeJS.ErrnoException | undefined)?.syscall },
    },
    { cause: failure },
  );
}

function saveFailureWords(
  folder: string,
  problem: SaveProblem,
  place: string | undefined,
  platform: NodeJS.Platform = process.platform,
): string {
  // Starts with a space because it is appended to a finished sentence.
  const kept = place ? ` Your video is in ${place}.` : '';
  switch (problem) {
    case 'permission-denied':
      return platform === 'win32'
        ? `Windows won't let Vantora save to ${folder}. Choose another folder in Export.${kept}`
        : `Vantora isn't allowed to save to ${folder}. Allow it in your privacy settings or choose another folder in Export.${kept}`;
    case 'disk-full':
      return `There isn't room to save to ${folder}. Free some space or choose another folder in Export.${kept}`;
    case 'folder-missing':
      return `${folder} isn't there anymore. Plug its drive back in or choose another folder in Export.${kept}`;
    // The one case that leaves `kept` out: with the film itself gone, there was nothing to place
    // in the project.
    case 'video-missing':
      return `Couldn't find the finished video to save to ${folder}. If you moved or renamed the project, it's in its renders folder; otherwise export again.`;
    // Names either the kept film or the advice to choose another folder, not both.
    case 'other':
      return `Couldn't save to ${folder}.${kept || ' Choose another folder in Export.'}`;
  }
}
