/*
 * Puts the editor of an open note on the picture, under the things the note is about. The draft
 * store says which row is open, and the boxes of that row's targets give the place. For as long as
 * it is mounted it also reports in the shared note place that notes are on the picture.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { EditRow } from '@vantora/studio-contracts/chat/editRow.ts';
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { focusComposer } from '../../composer/draft/inlineComposer.ts';
import { draftOf } from '../../composer/draft/draftStore.ts';
import { selectorsOf } from '../../composer/staged/chosenThing.ts';
import { isAboutThings, NoteEditor, useNotePlace } from '../../composer/staged/NoteEditor.tsx';
import { useFilm } from '../../studio/FilmContext.ts';
import { boundsOf } from '../turnedBox.ts';
import { useThingBoxes } from '../useThingBoxes.ts';

/** Screen pixels. */
const INSET = 12;
const GAP = 8;

/** The line whose note the person writes, where it is about something of the picture. */
export const useOpenNote = (): EditRow | undefined =>
  useStore(draftOf(useFilm().path), ({ open, rows }) => rows.find((one) => one.id === open?.id && isAboutThings(one)));

/** That note stands under what it is about. */
export function PickNote({ scale }: { scale: number }) {
  const row = useOpenNote();
  // Set even while no note is open: it tells where a note would stand, not that there is one. The
  // cleanup takes it back when the picture is covered or leaves.
  useEffect(() => {
    useNotePlace.setState({ onPicture: true });
    return () => useNotePlace.setState({ onPicture: false });
  }, []);
  return row ? <Note key={row.id} row={row} scale={scale} /> : null;
}

function Note({ row, scale }: { row: EditRow; scale: number }) {
  const { path } = useFilm();
  // Taken at the first render, before anything in the note can take the focus. The key on the
  // row's id makes each note remember its own.
  const [opener] = useState(() => document.activeElement);
  const about = boundsOf(Object.values(useThingBoxes(selectorsOf(row.target))));
  // With a lower edge at 150 film pixels and a scale of 0.5 the note starts at 150 * 0.5 + 8 = 83
  // screen pixels. If none of the things has a box, it stands in the upper left corner.
  const at = about ? { x: about.x * scale, y: (about.y + about.height) * scale + GAP } : { x: INSET, y: INSET };
  const { instruction, label } = row;
  return (
    // The room before it gives way where the picture ends.
    <div className="absolute inset-0 flex flex-col">
      <i style={{ flex: `0 1 ${Math.max(0, at.y)}px` }} />
      <div className="flex flex-none">
        <i style={{ flex: `0 1 ${Math.max(0, at.x)}px` }} />
        <section
          aria-label={`Note for ${label}`}
          data-pick-edit={row.id}
          className="pointer-events-auto w-[320px] flex-none rounded-panel bg-raised text-tool text-ink shadow-pop"
          onPointerDown={(event) => event.stopPropagation()}
        >
          <h3 className="flex h-row items-center gap-1.5 px-3 text-ink-2">
            <Icon name="select" size={12} />
            <span className="truncate">
              {label}
              {instruction && instruction !== label && ` · ${instruction}`}
            </span>
          </h3>
          <NoteEditor
            project={path}
            row={row}
            onEnd={() => {
              // The browser names the body when nothing has the focus, so that is no place to
              // return to. In that case, or if the element has left the page, the composer gets
              // the focus.
              if (opener instanceof HTMLElement && opener.isConnected && opener !== document.body) opener.focus();
              else focusComposer();
            }}
          />
        </section>
      </div>
    </div>
  );
}
