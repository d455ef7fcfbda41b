import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect } from 'react';
import { neighbour } from '../composer/neighbours.ts';
import { failureSentence } from '../frame/reports.ts';

declare module '../frame/hosts/hosts.ts' {
  interface ChatHost {
    /** What other parts of the page hand to a project's chat, and the recipes that take it from there. */
    handOffs: {
      onFolder: (project: Folder, take: (folder: Folder) => Promise<'not-handed' | undefined>) => () => void;
      onAbility: (project: Folder, take: (recipe: string, held?: unknown) => void) => () => void;
      cutFootage: (project: Folder, folder: Folder) => Promise<void>;
      keepError: (project: Folder, error: { message: string; folder: '' }) => void;
      openRecipe: (project: Folder, recipe: string, how: { origin: 'chat'; from: 'ability'; held?: unknown }) => void;
    };
  }
}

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
