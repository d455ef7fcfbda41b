/*
 * Lists what has been said about a film as threads, with a filter menu above them and, under each
 * note, a way to reply, delete or jump to its moment. Notes splits the flat state.notes by
 * parentId: entries without a parent become rows, and the others go to the row whose id they name.
 * The filter and each row's open reply box are local state. The lit note and the version on the
 * screen come from the caller, so pressing a time chip calls actions.show and the highlight
 * follows when litId comes back down.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { TimeChip } from '@vantora/kit/marks/TimeChip.tsx';
import { EmptyPlace } from '@vantora/kit/pieces/EmptyPlace.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import { useState } from 'react';
import { Avatar } from './Avatar.tsx';
import { NoteBox } from './NoteBox.tsx';
import { momentOf } from './initials.ts';
import type { PageNote, PageState } from './pageState.ts';

export interface NoteActions {
  show: (note: PageNote) => void;
  reply: (note: PageNote, words: string, operationId: string) => Promise<void>;
  remove: (note: PageNote) => Promise<void>;
}

interface NotesProps {
  state: PageState;
  /** The version on the screen. */
  versionId: string | undefined;
  litId: string | undefined;
  actions: NoteActions;
}

/**
 * The keys serve as menu values, as the Filter type and as the lookup for label and test, so a new
 * entry here shows up in the menu without further edits.
 */
const filters = {
  all: { label: 'All', holds: () => true },
  open: { label: 'Open', holds: (note: PageNote) => !note.isResolved },
  yours: { label: 'Yours', holds: (note: PageNote) => note.isYours },
};
type Filter = keyof typeof filters;

export function Notes({ actions, litId, state, versionId }: NotesProps) {
  const [filter, setFilter] = useState<Filter>('all');
  const roots = state.notes.filter(({ parentId }) => parentId === null);
  // The test runs on root notes alone, so a reply follows its root in or out of the list whatever
  // its own state. With three roots, one of them resolved, "open" shows 2 on the button. The menu
  // depends on roots.length instead, so it stays reachable when the filter leaves no rows.
  const shown = roots.filter(filters[filter].holds);
  const options = (Object.keys(filters) as Filter[]).map((value) => ({ value, label: filters[value].label }));
  return (
    <>
      <header className="flex h-11 flex-none items-center gap-1 pr-2.5 pl-4 phone:hidden">
        <h2 className="flex-1 cut-wide text-title">Notes</h2>
        {roots.length > 0 && (
          <DropdownMenu
            align="end"
            aria-label="Which notes"
            trigger={
              <Button size="tool">
                {filters[filter].label} {shown.length}
                <Icon name="chevronDown" size={12} />
              </Button>
            }
          >
            <MenuRadioGroup value={filter} options={options} onChange={setFilter} />
          </DropdownMenu>
        )}
      </header>
      {roots.length === 0 ? (
        <EmptyPlace title="No notes yet" className="mx-4">
          {state.canComment
            ? 'Press the picture to say something about it.'
            : 'Here is what others say about the film.'}
        </EmptyPlace>
      ) : (
        <ol
          aria-label="Notes"
          className="min-h-0 flex-1 overflow-y-auto px-2 py-1 text-read phone:flex-none phone:overflow-visible phone:pb-4"
        >
          {shown.map((note) => (
            <li key={note.id}>
              <Note
                note={note}
                replies={state.notes.filter(({ parentId }) => parentId === note.id)}
                earlier={
                  note.versionId === versionId
                    ? undefined
                    : state.versions.find(({ id }) => id === note.versionId)?.number
                }
                isLit={note.id === litId}
                canReply={state.canComment}
                actions={actions}
              />
            </li>
          ))}
        </ol>
      )}
    </>
  );
}

interface NoteProps {
  note: PageNote;
  replies: PageNote[];
  /** The number of another version, which it was made on. */
  earlier: number | undefined;
  isLit: boolean;
  canReply: boolean;
  actions: NoteActions;
}

/**
 * The reply box and the footer with its buttons take each other's place. Outside the phone layout
 * the footer has no height until the note is hovered or holds the focus.
 */
function Note({ actions, canReply, earlier, isLit, note, replies }: NoteProps) {
  const [isReplying, setReplying] = useState(false);
  // Undefined for a note without an anchor or a region without a time, and then no chip is drawn.
  // The test below is against undefined because 0, the very start of the film, is a valid moment.
  const moment = momentOf(note.anchor);
  return (
    <article className={classNames('group flex gap-2.5 rounded-panel px-2 pt-[9px] pb-[11px]', isLit && 'bg-hover')}>
      <Avatar name={note.author} />
      <div className="min-w-0 flex-1">
        <header className="flex h-6 items-center gap-1.5 whitespace-nowrap">
          <b className="truncate font-strong">{note.author}</b>
          <span className="text-tool text-ink-3">{ago(note.createdAt)}</span>
          {earlier !== undefined && <span className="truncate text-tool text-ink-3">· Version {earlier}</span>}
          <span className="flex-1" />
          {moment !== undefined && <TimeChip seconds={moment} current={isLit} onSeek={() => actions.show(note)} />}
        </header>
        <p className={classNames('wrap-anywhere whitespace-pre-wrap', note.isResolved && 'text-ink-3')}>{note.body}</p>
        {replies.map((reply) => (
          <p key={reply.id} className="mt-1.5 wrap-anywhere whitespace-pre-wrap text-ink-2">
            <b className="font-strong">{reply.author}</b> {reply.body}
          </p>
        ))}
        {note.isResolved && (
          <p className="mt-1.5 flex items-center gap-1.5 text-tool text-ink-3">
            <Icon name="check" size={13} /> Done
          </p>
        )}
        {isReplying ? (
          <div className="mt-2 rounded-control bg-field px-2.5 py-2 inset-ring inset-ring-line-strong">
            <NoteBox
              autoFocus
              label={`Reply to ${note.author}`}
              placeholder="Reply"
              onCancel={() => setReplying(false)}
              onSend={async (words, operationId) => {
                await actions.reply(note, words, operationId);
                // Reached when the reply has gone through. If the promise rejects, this is skipped
                // and the box stays open.
                setReplying(false);
              }}
            />
          </div>
        ) : (
          <footer className="-ml-2.5 flex gap-0.5 not-phone:h-0 not-phone:overflow-hidden not-phone:group-focus-within:h-auto not-phone:group-hover:h-auto">
            {canReply && (
              <Button size="tool" className="text-ink-2" onClick={() => setReplying(true)}>
                Reply
              </Button>
            )}
            {note.isYours && (
              <Button size="tool" className="text-ink-2" onClick={() => void actions.remove(note)}>
                Delete
              </Button>
            )}
          </footer>
        )}
      </div>
    </article>
  );
}

const units = [
  ['min', 60],
  ['h', 24],
  ['d', 30],
] as const;

/** "now", "40 min", "2 h", "3 d"; after a month the day. */
function ago(time: string): string {
  let past = (Date.now() - Date.parse(time)) / 60_000;
  // A time slightly ahead of this machine's clock gives a negative number and also reads as "now".
  if (past < 1) return 'now';
  // Each number is both the limit of its unit and the divisor that leads to the next. For 150
  // minutes, 150 is not below 60, so it becomes 2.5 hours; that is below 24 and gives "2 h".
  for (const [unit, most] of units) {
    if (past < most) return `${Math.floor(past)} ${unit}`;
    past /= most;
  }
  // From 30 days on no unit is left, and the date is written without its year.
  return new Intl.DateTimeFormat('en', { day: 'numeric', month: 'short' }).format(new Date(time));
}
