/*
 * Asks whether a speaker bears the name an agent suggests, and passes the answer to its callbacks
 * without changing anything itself. The words heard and their time stand only in the title of Yes,
 * which keeps the question short.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { SpeakerHint } from '@vantora/studio-contracts/words/speakerNames.ts';

/** An agent has heard who speaks; the person knows. */
export function NameHint({ hint, onYes, onNo }: { hint: SpeakerHint; onYes: () => void; onNo: () => void }) {
  const { name, heard, at } = hint;
  return (
    <div role="group" aria-label="Suggested name" className="flex items-center gap-1.5 text-tool text-ink-2">
      Is this {name}?
      <TextButton title={`Your agent heard “${heard}” at ${filmTime(at, 0)}`} onClick={onYes}>
        Yes
      </TextButton>
      <IconButton size="mini" label={`Not ${name}`} onClick={onNo}>
        <Icon name="close" size={12} />
      </IconButton>
    </div>
  );
}
