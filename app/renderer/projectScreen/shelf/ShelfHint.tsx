import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Zibbo } from '@vantora/kit/marks/Zibbo.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { askInChat } from '../../composer/projectChat.ts';
import { kindLabels, type Arrangement } from './arrangeMedia.ts';

/** One Zibbo on a screen: he leaves this place when he is needed at another. The guide's hand is drawn all the time. */
const unlessElsewhere =
  'transition-opacity [:root:has([data-zibbo]:not([data-shelf-hint]_*,[data-guide]:not([data-out])_*))_&]:opacity-0';

/** How media come here: by hand, or from the agent, who is asked in words that the person can change first. */
export function ShelfHint({ kind, project }: { project: Folder; kind: Arrangement['kind'] }) {
  const words = `Find ${kind === 'all' ? 'media' : kindLabels[kind].toLowerCase()} that fit this film: `;
  return (
    <p
      data-shelf-hint
      className="mx-2.5 flex flex-none items-center gap-2 border-t border-line px-0.5 py-2 text-tool text-ink-2"
    >
      <span className={unlessElsewhere}>
        <Zibbo size={18} />
      </span>
      <span>
        Drop files, or <TextButton onClick={() => askInChat(project, words)}>ask Zibbo</TextButton>
      </span>
    </p>
  );
}
