/*
 * Moves one file or folder at a time and remembers the latest move so that it can be reversed.
 * `move` and `undo` both go through `bring`, which checks the target, renames on disk and waits
 * for the list before it answers. An undefined answer means that there is nothing new to remember.
 */
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { failureSentence } from '../../frame/reports.ts';
import { checkMediaMove, renameMediaFile } from '../../media/mediaNames.ts';
import { parentOf } from './mediaTree.ts';

interface Move {
  from: ProjectPath;
  to: ProjectPath;
  isFolder: boolean;
}

interface MovesParts {
  project: Pick<RecentProject, 'id'>;
  below: (folder: ProjectPath) => ProjectPath[];
  tellError: (sentence: string) => void;
  /** Settles when the list shows it. */
  onMoved: (move: Move) => Promise<unknown>;
}

/** Files and folders into other folders, and the last one back. */
export function useMediaMoves({ below, onMoved, project, tellError }: MovesParts) {
  const [last, setLast] = useState<Move | null>(null);
  const [undoing, setUndoing] = useState(false);

  /** Answers what has moved; nothing when it was refused, or lay there already. */
  async function bring(from: ProjectPath, target: ProjectPath, isFolder: boolean, otherwise: string) {
    tellError('');
    try {
      // A folder is checked together with the paths below it; a file has none.
      const checked = checkMediaMove(from, target, isFolder, isFolder ? below(from) : []);
      // The sentence is told and undefined is returned, so the callers leave `last` alone.
      if ('error' in checked) return tellError(checked.error);
      if (checked.path === from) return;
      const answer = await renameMediaFile(project.id, from, checked.path, isFolder, 'move');
      if (!answer.ok) return tellError(answer.message);
      const move = { from, to: checked.path, isFolder };
      await onMoved(move);
      return move;
    } catch (failure) {
      tellError(failureSentence(failure, otherwise));
    }
  }

  return {
    last,
    undoing,
    async move(path: ProjectPath, target: ProjectPath, isFolder: boolean) {
      const moved = await bring(path, target, isFolder, 'Could not move that file.');
      if (moved) setLast(moved);
    },
    async undo() {
      if (!last || undoing) return;
      setUndoing(true);
      // After a move from a/x.mp4 to b/x.mp4 this brings b/x.mp4 into the parent of a/x.mp4. If
      // that is refused, `last` stays and can be tried again.
      if (await bring(last.to, parentOf(last.from), last.isFolder, 'Could not undo that move.')) setLast(null);
      setUndoing(false);
    },
  };
}
