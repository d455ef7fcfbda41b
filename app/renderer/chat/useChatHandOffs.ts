/*
 * Subscribes a project's chat to the folders and abilities handed to it, and ends both
 * subscriptions on unmount or when the project changes.
 */
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect } from 'react';
import { neighbour } from '../composer/neighbours.ts';
import { failureSentence } from '../frame/reports.ts';

/**
 * Compared word for word with the message that comes back, so a change on one side alone would
 * turn 'not-handed' into a kept error.
 */
const notChosen = 'Vantora only opens files and folders you chose or dropped.';

/** Begins what is handed to the chat while it shows. */
export function useChatHandOffs(project: Folder): void {
  useEffect(() => {
    const handOffs = neighbour('handOffs');
    if (!handOffs) return;
    const stops = [
      handOffs.onFolder(project, async (folder) => {
        const message = await handOffs.cutFootage(project, folder).catch(failureSentence);
        if (message === notChosen) return 'not-handed';
        if (message) handOffs.keepError(project, { message, folder: '' });
        return undefined;
      }),
      handOffs.onAbility(project, (recipe, held) =>
        handOffs.openRecipe(project, recipe, { origin: 'chat', from: 'ability', held }),
      ),
    ];
    return () => stops.forEach((stop) => stop());
  }, [project]);
}
