/*
 * Shows what is chosen in the film above the message, and lets the person write a note on it or
 * let it go. One thing is named in a line, while several become Picks that can be taken out one by
 * one. The choice itself lives outside these components: adding a note copies it into a row of the
 * project's draft, and the close buttons change the selection.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { draftOf } from '../draft/draftStore.ts';
import { focusComposer } from '../draft/inlineComposer.ts';
import { chosenRow, letGoOf, thingsOf, type ChosenThing } from './chosenThing.ts';
import { openRow } from './openRow.ts';
import { rowPictureLook } from './RequestPicture.tsx';

/** What is chosen in the film goes with the message as long as it is chosen. With a note it becomes a row, and stays. */
export function ChosenLine({ project, thing }: { project: Folder; thing: ChosenThing }) {
  const things = thingsOf(thing);
  function addNote() {
    // The row goes into the draft, ahead of the others, before it is opened, so openRow gets the
    // id of a row that is already there.
    const row = chosenRow(thing);
    draftOf(project).setState(({ rows }) => ({ rows: [row, ...rows] }));
    openRow(project, row.id);
  }
  function letGo() {
    // Clears the range as a whole, unlike the buttons in Picks. Focus moves to the composer since
    // the pressed button can vanish with the line.
    useStudio.getState().selectRange(null);
    focusComposer();
  }
  return (
    <div data-chosen-line className="group/row -my-1 flex min-w-0 flex-1 items-center gap-1">
      <span className={`${rowPictureLook} mr-1 bg-chosen text-ink-2`}>
        <Icon name="select" size={12} />
      </span>
      {things.length > 1 ? (
        <Picks things={things} />
      ) : (
        <span className="min-w-0 flex-1 truncate font-medium">
          <span className="font-normal text-ink-2">About</span> {thing.label}
        </span>
      )}
      <IconButton
        size="tool"
        label={`Add a note: ${thing.label}`}
        hint={false}
        className="-mr-1 not-group-focus-within/row:not-group-hover/row:sr-only"
        onClick={addNote}
      >
        <Icon name="edit" size={13} />
      </IconButton>
      <IconButton size="tool" label={`Not about ${thing.label}`} onClick={letGo}>
        <Icon name="close" size={13} />
      </IconButton>
    </div>
  );
}

/** Several things, each to be taken out by itself. */
function Picks({ things }: { things: ReturnType<typeof thingsOf> }) {
  return (
    <div
      role="group"
      aria-label="Picks"
      data-chat-picks
      className="flex min-w-0 flex-1 flex-wrap items-center gap-x-2 py-0.5 font-medium"
    >
      {things.map(({ label, selector }) => (
        <span key={selector} title={label} className="flex min-w-0 items-center">
          <span className="truncate">{label}</span>
          <IconButton
            size="tool"
            label={`Remove ${label}`}
            hint={false}
            onClick={() => {
              // The selector names the one thing to drop; the label is just for reading and need
              // not be unique.
              letGoOf(selector);
              focusComposer();
            }}
          >
            <Icon name="close" size={11} />
          </IconButton>
        </span>
      ))}
    </div>
  );
}
