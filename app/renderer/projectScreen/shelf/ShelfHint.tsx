import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { askInChat } from '../../composer/projectChat.ts';
import { kindLabels, type Arrangement } from './arrangeMedia.ts';

/** How media come here: by hand, or from the agent, who is asked in words that the person can change first. */
export function ShelfHint({ kind, project }: { project: Folder; kind: Arrangement['kind'] }) {
  const words = `Find ${kind === 'all' ? 'media' : kindLabels[kind].toLowerCase()} that fit this film: `;
  return (
    <p data-shelf-hint className="mx-2.5 flex-none border-t border-line px-0.5 py-2 text-tool text-ink-2">
      Drop files, or <TextButton onClick={() => askInChat(project, words)}>ask Zibbo</TextButton>
    </p>
  );
}
