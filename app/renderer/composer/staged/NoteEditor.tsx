/*
 * Edits the note of one staged row in a small composer. The text being typed is kept in the draft
 * store under `open`, not in the component, and each change writes it there with the row's id.
 * Saving, or moving focus into the message, closes the row through openRow.
 */
import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect } from 'react';
import { create, useStore } from 'zustand';
import { draftOf } from '../draft/draftStore.ts';
import { claimComposer } from '../draft/inlineComposer.ts';
import { SmallComposer } from '../SmallComposer.tsx';
import { selectorsOf } from './chosenThing.ts';
import { openRow } from './openRow.ts';
import { kindOfRow, rowKinds } from './stagedEditRow.ts';

/** Whether the film is in view: notes about its things are written beside them. */
export const useNotePlace = create<{ onPicture: boolean }>(() => ({ onPicture: false }));

/**
 * A row picked without selectors, such as a bare stretch of time, does not count.
 */
export const isAboutThings = (row: EditRow): boolean =>
  kindOfRow(row) === 'picked' && selectorsOf(row.target).length > 0;

interface NoteEditorProps {
  project: Folder;
  row: EditRow;
  onEnd: () => void;
}

export function NoteEditor({ onEnd, project, row }: NoteEditorProps) {
  const store = draftOf(project);
  const text = useStore(store, ({ open }) => open?.text ?? '');
  // What claimComposer returns becomes the effect's cleanup, so the claim is made anew when the
  // project changes.
  useEffect(() => claimComposer('row', () => openRow(project, null)), [project]);
  return (
    <div
      data-editing
      className="px-1.5 pb-1.5"
      // Whoever turns to the message has said what they wanted to say here.
      onBlur={({ relatedTarget }) => relatedTarget?.closest('[data-message]') && openRow(project, null)}
    >
      <SmallComposer
        autoFocus
        label={`Note for ${row.label}`}
        placeholder={rowKinds[kindOfRow(row)].ask}
        value={text}
        onChange={(next) => store.setState({ open: { id: row.id, text: next } })}
        action="Save"
        onSend={() => {
          openRow(project, null);
          onEnd();
        }}
        onCancel={() => {
          // Clears `open` directly, text included, without the openRow call that saving makes.
          store.setState({ open: undefined });
          onEnd();
        }}
      />
    </div>
  );
}
