import type { Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { EditParts } from './editParts.ts';

/** Files whose text the person writes themselves. */
export function createCodeEdits({ edit }: Pick<EditParts, 'edit'>) {
  return {
    /** `known`: what the person has written on. What somebody else has written since is not written over. */
    rewrite: (path: ProjectPath, known: string, text: string): Saved =>
      edit({
        label: `Edit the code of ${path}`,
        coalesceKey: `code:${path}`,
        failing: 'Could not save the code',
        files: new Map([
          [
            path,
            (now) => {
              if (now === known) return text;
              throw new Refusal(`${path} was changed elsewhere. Copy what you have written, and open its code anew.`);
            },
          ],
        ]),
      }),
  };
}
