/*
 * Draws the rows that wait to be sent, and lets a person open, select or remove them. The rows
 * come from the caller and the open one from the draft store; the component itself holds just what
 * is unfolded and what is ticked. From these it works out `shown`, the rows that belong in view,
 * and `useLeavingRows` turns that into `drawn`, which adds those that are fading out. Edits go
 * through `openRow` and `removeRow`, and `focusRow` then finds a new home for the keyboard focus,
 * as the button that had it may be gone.
 */
import { Checkbox } from '@vantora/kit/controls/Checkbox.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useId, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { useFlights } from '../comments/flyToRow.ts';
import { removeRow } from '../comments/stageComment.ts';
import { draftOf } from '../draft/draftStore.ts';
import { focusComposer } from '../draft/inlineComposer.ts';
import { isAboutThings, NoteEditor, useNotePlace } from './NoteEditor.tsx';
import { openRow } from './openRow.ts';
import { RowButton } from './RowButton.tsx';
import { hasOwnWords, kindOfRow, rowKinds, rowName, type RowKind } from './stagedEditRow.ts';
import { useLeavingRows } from './useLeavingRows.ts';

/** More lines than these leave no room for the conversation: then the newest stand for all. */
const MOST = 4;
/**
 * Applies only past `MOST`: four rows all stand, while five fold to these two, or to three if an
 * older one is open.
 */
const NEWEST = 2;

/** What goes with the next message. It stands as one line of the `ComposerBox`, edge to edge. */
export function StagedRows({ project, rows }: { project: Folder; rows: readonly EditRow[] }) {
  // Undefined is the folded list. The choice outlives the rows it was made for, so read `wanted`
  // instead, which checks it against them.
  const [unfolded, setUnfolded] = useState<RowKind | 'all'>();
  const list = useRef<HTMLUListElement>(null);
  // The list takes its name from the heading, which is why the heading stays in the page, for
  // screen readers alone, even when nothing folds.
  const heading = useId();
  // Takes just the id out of the store: a change to the text of the open row then gives the same
  // value and causes no redraw here.
  const openId = useStore(draftOf(project), ({ open }) => open?.id);
  const folds = rows.length > MOST;
  const ofKind = (kind: RowKind | 'all') => rows.filter((row) => kind === 'all' || kindOfRow(row) === kind);
  // A kind whose last row has gone counts as folded. Otherwise the list would be empty, with no
  // pressed button to leave it by.
  const wanted = unfolded && ofKind(unfolded).length > 0 ? unfolded : undefined;
  // `place` is the index in all `rows`, so this must not run on a filtered list. With six rows,
  // places 4 and 5 pass, and so does the open row wherever it stands, for folding must not close
  // its editor.
  const isNewest = ({ id }: EditRow, place: number) => id === openId || place >= rows.length - NEWEST;
  const shown = !folds ? rows : wanted ? ofKind(wanted) : rows.filter(isNewest);
  // `shown` decides on folding and selecting, `drawn` is for the markup alone: it still has rows
  // that are no longer staged.
  const { drawn, isLeaving, leave } = useLeavingRows(shown);
  const onPicture = useNotePlace((place) => place.onPicture);
  const flying = useFlights((flights) => flights.flying);
  // Only in the whole list, and only what is in view: nothing unseen is removed.
  const [ticked, setTicked] = useState<string[]>([]);
  // Four rows or fewer have no checkboxes, so ticks left from a longer list select nothing.
  const selects = folds && wanted !== undefined;
  const selected = selects ? shown.filter(({ id }) => ticked.includes(id)) : [];

  // `selected` was worked out in this render, so it stays the same while the loop takes rows away.
  // These rows go at once, as `leave` is not called for them.
  function removeSelected() {
    for (const row of selected) removeRow(project, row);
    // Also drops the ticks on rows out of view, which have not been removed.
    setTicked([]);
    focusRow(0, 'remove');
  }

  /** The keyboard goes on with what stands there once the list is drawn anew. */
  function focusRow(place: number, action: 'remove' | 'edit') {
    // Waits a frame, because the removed row or the closed editor is still in the page when this
    // is called.
    requestAnimationFrame(() => {
      // Rows that are fading out are inert and must not count, or the focus would aim at one of
      // them.
      const buttons = list.current?.querySelectorAll<HTMLElement>(`li:not([inert]) [data-row-action=${action}]`) ?? [];
      // After the last of three rows is removed, `place` is 2 and two buttons remain, so the index
      // becomes 1. With none left it is -1, which finds nothing, and the composer gets the focus.
      const next = buttons[Math.min(place, buttons.length - 1)];
      if (next) next.focus();
      else focusComposer();
    });
  }

  // The toggle and the buttons for the kinds write the same state, so one view replaces another,
  // and pressing the pressed one folds the list.
  return (
    <div className="-my-1 -mr-2 -ml-3 min-w-0 flex-1">
      <div className={folds ? 'flex flex-col gap-1 border-b border-line py-1.5 pr-3 pl-3 text-tool' : 'sr-only'}>
        <div className="flex items-center gap-1.5">
          <h3 id={heading} className="font-strong">
            For Zibbo
          </h3>
          <span className="figures flex-1 text-ink-3">{rows.length}</span>
          {selected.length > 0 && (
            <TextButton className="mr-1.5" onClick={removeSelected}>
              Remove {selected.length}
            </TextButton>
          )}
          {folds && (
            <TextButton aria-expanded={wanted !== undefined} onClick={() => setUnfolded(wanted ? undefined : 'all')}>
              {wanted ? 'Show fewer' : 'Show all'}
            </TextButton>
          )}
        </div>
        {folds && (
          <div className="-ml-1.5 flex flex-wrap gap-0.5">
            {(Object.keys(rowKinds) as RowKind[])
              .filter((kind) => ofKind(kind).length > 0)
              .map((kind) => (
                <button
                  key={kind}
                  type="button"
                  aria-pressed={kind === wanted}
                  onClick={() => setUnfolded(kind === wanted ? undefined : kind)}
                  className="flex h-tool items-center gap-1 rounded-control px-1.5 text-ink-2 transition-colors hover:bg-hover aria-pressed:bg-chosen aria-pressed:text-ink"
                >
                  <Icon name={rowKinds[kind].icon} size={13} />
                  {rowKinds[kind].word}
                  <span className="figures text-ink-3">{ofKind(kind).length}</span>
                </button>
              ))}
          </div>
        )}
      </div>
      <ul
        ref={list}
        aria-labelledby={heading}
        data-staged-comments
        className="max-h-[36vh] divide-y divide-line overflow-y-auto"
      >
        {drawn.map((row, place) => (
          <li
            key={row.id}
            inert={isLeaving(row.id)}
            data-flight={flying.includes(row.id) || undefined}
            className="group/row transition-opacity data-flight:opacity-30 inert:opacity-0"
          >
            <div className="flex h-[30px] items-center gap-1 pr-2 pl-3">
              {selects && (
                <span className="mr-1 flex">
                  <Checkbox
                    label={`Select ${rowName(row)}`}
                    checked={selected.includes(row)}
                    onChange={(on) => setTicked(on ? [...ticked, row.id] : ticked.filter((id) => id !== row.id))}
                  />
                </span>
              )}
              <RowButton row={row} />
              <IconButton
                size="tool"
                label={`${hasOwnWords(row) ? 'Edit comment' : 'Edit note'}: ${rowName(row)}`}
                hint={false}
                on={row.id === openId}
                data-row-action="edit"
                className="-mr-1 not-group-focus-within/row:not-group-hover/row:sr-only"
                onClick={() => openRow(project, row.id === openId ? null : row.id)}
              >
                <Icon name="edit" size={13} />
              </IconButton>
              <IconButton
                size="tool"
                label={`Remove ${rowName(row)}`}
                hint={false}
                data-row-action="remove"
                onClick={() => {
                  // Notes the index the row has now, so that it can be drawn there, inert, once
                  // `rows` comes without it.
                  leave(row, place);
                  removeRow(project, row);
                  // The row below moves up into this place: with three rows, removing place 1 puts
                  // the focus on what was place 2.
                  focusRow(place, 'remove');
                }}
              >
                <Icon name="close" size={13} />
              </IconButton>
            </div>
            {row.id === openId && !(onPicture && isAboutThings(row)) && (
              <NoteEditor project={project} row={row} onEnd={() => focusRow(place, 'edit')} />
            )}
          </li>
        ))}
      </ul>
    </div>
  );
}
