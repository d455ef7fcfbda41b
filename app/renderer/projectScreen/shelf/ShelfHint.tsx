import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { projectChat } from '../../composer/projectChat.ts';
import { kindLabels, type Arrangement } from './arrangeMedia.ts';

/** How media come here: by hand, or from the agent, who is asked in words that the person can change first. */
export function ShelfHint({ kind, project }: { project: Folder; kind: Arrangement['kind'] }) {
  function ask() {
    const { draft } = projectChat(project);
    const words = `Find ${kind === 'all' ? 'media' : kindLabels[kind].toLowerCase()} that fit this film: `;
    // What the person has begun to write stays.
    if (!draft.ask(words, undefined)) draft.add(words);
  }
  return (
    <p data-shelf-hint className="mx-2.5 flex-none border-t border-line px-0.5 py-2 text-tool text-ink-2">
      Drop files, or <TextButton onClick={ask}>ask Zibbo</TextButton>
    </p>
  );
}
