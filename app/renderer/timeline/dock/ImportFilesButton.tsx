/*
 * A toolbar button that opens the system's file picker through a hidden input and hands the chosen
 * files to the same edit that takes dropped files.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { useRef } from 'react';
import { useFilm, useFilmState } from '../../studio/FilmContext.ts';

/** Makes clips of files, from the film's start on. */
export function ImportFilesButton() {
  const { edits } = useFilm();
  const refused = useFilmState(({ locks }) => locks.refused);
  const picker = useRef<HTMLInputElement>(null);
  return (
    <>
      <Button kind="line" blocked={refused} onClick={() => picker.current!.click()}>
        Import files…
      </Button>
      <input
        ref={picker}
        type="file"
        multiple
        hidden
        data-import-files
        onChange={({ currentTarget }) => {
          // Copied into an array first, since clearing the input below also empties its file list.
          const files = [...(currentTarget.files ?? [])];
          // The same file can be chosen again.
          currentTarget.value = '';
          // With nothing chosen, no edit is made.
          if (files.length > 0) void edits.onFileDrop(files, { start: 0, track: 0 });
        }}
      />
    </>
  );
}
