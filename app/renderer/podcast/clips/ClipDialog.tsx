/*
 * Edits a clip's title, description, title style and stretch in a form whose fields are filled
 * once from the clip. The times are kept as the text that was typed and read into numbers at each
 * render, which decides whether saving is blocked. Saving sends the words in any case, but times
 * and style only when they were changed. Afterwards the clips are read anew and the dialog closes.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { TextArea } from '@vantora/kit/controls/TextArea.tsx';
import { filmTime, readFilmTime } from '@vantora/kit/marks/filmTime.ts';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import type { PodcastClip } from '@vantora/studio-contracts/podcast/episode.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { Problem } from '../Told.tsx';
import { useAct } from '../useAct.ts';
import { readClips } from './clipStore.ts';
import { TitleStylePicker } from './TitleStylePicker.tsx';

interface ClipDialogProps {
  project: Folder;
  clip: PodcastClip;
  onClose: () => void;
}

/** The clip's words, how its title looks, and where it begins and ends. */
export function ClipDialog({ clip, onClose, project }: ClipDialogProps) {
  const [title, setTitle] = useState(clip.title);
  const [description, setDescription] = useState(clip.description ?? '');
  // A clip without a title style counts as 'plain'. `save` compares with the same fallback, so
  // leaving it alone sends no style.
  const [style, setStyle] = useState(clip.titleStyle ?? 'plain');
  const [from, setFrom] = useState(filmTime(clip.start));
  const [to, setTo] = useState(filmTime(clip.end));
  const { act, busy, problem } = useAct();
  const [start, end] = [readFilmTime(from), readFilmTime(to)];
  // Both times must be readable and the end must come later: 1:04 to 1:04 is no stretch and blocks
  // saving.
  const isStretch = start !== null && end !== null && end > start;
  // Compares texts and not numbers. The text may be coarser than the clip's own times, and reading
  // it back would then shift a clip whose times nobody touched; such a clip sends null.
  const isMoved = from !== filmTime(clip.start) || to !== filmTime(clip.end);

  const save = () =>
    desktop.podcast.trimClip(project, clip.id, isMoved && isStretch ? { start, end } : null, {
      copy: { title: title.trim(), description: description.trim() },
      ...(style !== (clip.titleStyle ?? 'plain') && { titleStyle: style }),
    });
  return (
    <Dialog
      open
      onOpenChange={(isOpen) => isOpen || onClose()}
      title="Change the clip"
      actions={
        <>
          <Button size="home" onClick={onClose}>
            Cancel
          </Button>
          <Button
            size="home"
            kind="solid"
            busy={busy !== null}
            blocked={isStretch ? null : 'Write times as 1:04, the first before the second.'}
            onClick={() =>
              void act('save', save, {
                // The dialog does not wait for the clips to be read before it closes.
                after: () => {
                  void readClips(project);
                  onClose();
                },
              })
            }
          >
            Save
          </Button>
        </>
      }
    >
      <div className="mt-4 flex flex-col gap-3.5">
        <Field label="Title" value={title} onChange={({ currentTarget }) => setTitle(currentTarget.value)} />
        <TextArea
          label="Description"
          value={description}
          onChange={({ currentTarget }) => setDescription(currentTarget.value)}
        />
        <div className="grid grid-cols-2 gap-3">
          <Field label="From" value={from} onChange={({ currentTarget }) => setFrom(currentTarget.value)} />
          <Field label="To" value={to} onChange={({ currentTarget }) => setTo(currentTarget.value)} />
        </div>
        <TitleStylePicker value={style} onPick={setStyle} />
        <Problem>{problem}</Problem>
      </div>
    </Dialog>
  );
}
