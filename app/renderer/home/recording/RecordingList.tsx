/*
 * Draws the recordings chosen for a film, each with its thumb, name, length and a button to remove
 * it. It keeps no list of its own: the tokens come from the parent, and removing one changes the
 * recording store.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { clockDuration } from '@vantora/kit/marks/filmTime.ts';
import { homePlace } from '../../composer/prompt/promptPlace.ts';
import { pillFace } from '../../composer/prompt/pillFace.ts';
import { readPillToken } from '../../composer/references/promptReference.ts';
import { TileThumb, useSeconds, type StripItem } from '../../composer/strip/TileThumb.tsx';
import { removeRecording } from './recordingStart.ts';

/** What the film is made from. */
export function RecordingList({ recordings }: { recordings: readonly string[] }) {
  // The token is both the key and what `removeRecording` looks for; two equal ones would go
  // together. Without recordings the `ul` has no children and `empty:hidden` hides it.
  return (
    <ul aria-label="Recordings" className="-mx-1 max-h-[45%] flex-none overflow-y-auto px-1 empty:hidden">
      {recordings.map((token) => (
        <Recording
          key={token}
          item={pillFace(readPillToken(token)!, homePlace) as StripItem}
          onRemove={() => removeRecording(token)}
        />
      ))}
    </ul>
  );
}

/**
 * A component for each entry, because `useSeconds` is a hook and may not run in a loop whose
 * length changes.
 */
function Recording({ item, onRemove }: { item: StripItem; onRemove: () => void }) {
  const seconds = useSeconds(item.file);
  return (
    <li className="group flex items-center gap-3 py-1 text-read">
      <TileThumb item={item} size={40} />
      <span title={item.name} className="min-w-0 flex-1 truncate font-strong">
        {item.name}
      </span>
      <span className="figures text-ink-3">{clockDuration(seconds)}</span>
      <IconButton label={`Remove ${item.name}`} hint={false} onClick={onRemove}>
        <Icon name="close" size={14} />
      </IconButton>
    </li>
  );
}
