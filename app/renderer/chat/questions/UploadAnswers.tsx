/*
 * Lets a person answer a question with files. Picked, dropped and camera files meet in `add`,
 * which imports them into the project and reports each stored path to the parent as a prefixed
 * answer string. The parent owns the chosen list and passes it back in `chosen`, so the rows shown
 * here come from props; local state covers just the copy in progress, the failure, the drag
 * outline and the open camera. The ways to add more disappear while the camera is open, and also
 * once a single-file question has its answer.
 */
import { chooseFiles } from '@vantora/kit/controls/chooseFiles.ts';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { UPLOAD_PREFIX } from '@vantora/studio-contracts/runs/question.ts';
import { useEffect, useRef, useState, type ComponentProps, type DragEvent } from 'react';
import { pillFace } from '../../composer/prompt/pillFace.ts';
import { TileThumb, type StripItem } from '../../composer/strip/TileThumb.tsx';
import { failureSentence } from '../../frame/reports.ts';
import { carryUpload } from '../../guide/carryUpload.ts';
import { importFiles } from '../../studio/saves/importFiles.ts';
import { useChatPlace } from '../../composer/prompt/ReplyContext.ts';
import { CameraTake, takeKinds, type TakeKind } from './CameraTake.tsx';
import { optionLook } from './QuestionOptions.tsx';

interface UploadAnswersProps {
  many: boolean;
  chosen: readonly string[];
  onAdd: (answers: string[]) => void;
  onRemove: (answer: string) => void;
}

/** Files as an answer: chosen, dropped, or taken with this computer's camera. */
export function UploadAnswers({ chosen, many, onAdd, onRemove }: UploadAnswersProps) {
  const place = useChatPlace();
  const [busy, setBusy] = useState(false);
  // A take that could not be kept is not asked for a second time.
  const [failure, setFailure] = useState<{ why: string; files?: readonly File[] }>();
  const [over, setOver] = useState(false);
  const [take, setTake] = useState<TakeKind>();
  const whole = useRef<HTMLDivElement>(null);
  // The person may choose more while a file is copied.
  const addNow = useRef(onAdd);
  useEffect(() => {
    addNow.current = onAdd;
  });

  // Runs for each of the three ways in and for a retry. An empty list, which the camera sends when
  // it ends without a file, closes the camera and leaves busy and failure as they were.
  async function add(files: readonly File[]) {
    setTake(undefined);
    if (files.length === 0) return;
    setBusy(true);
    try {
      // Where one file is asked for, a drop of three still imports just the first.
      const added = await importFiles(place.project.id, many ? files : files.slice(0, 1));
      // A note from the import has no files with it, so it shows without a Try again button; a
      // thrown error below keeps its files for one. An import without a note clears the earlier
      // failure.
      setFailure(added.note ? { why: added.note } : undefined);
      // The `onAdd` from the render where the copy began could hold an outdated list by now, so
      // the call goes through the ref.
      if (added.files.length > 0) addNow.current(added.files.map((path) => UPLOAD_PREFIX + path));
      // Not awaited, so busy ends without waiting for it. The null check covers an element that is
      // gone by the time the copy is done.
      if (added.files[0] !== undefined && whole.current) void carryUpload(added.files[0], whole.current);
    } catch (problem) {
      setFailure({ why: failureSentence(problem), files });
    } finally {
      setBusy(false);
    }
  }

  function allowDrop(event: DragEvent) {
    // Drags without files, such as selected text, pass through untouched.
    if (!event.dataTransfer.types.includes('Files')) return;
    // Browsers refuse a drop unless dragenter or dragover is cancelled.
    event.preventDefault();
    // They are the answer, and not for the next message.
    event.stopPropagation();
    setOver(true);
  }

  return (
    <div
      ref={whole}
      data-upload-answers
      data-over={over || undefined}
      className="flex flex-col gap-1.5 rounded-control text-tool outline-offset-4 outline-accent-ink data-over:outline-[1.5px] data-over:outline-dashed"
      onDragLeave={() => setOver(false)}
      onDragEnter={allowDrop}
      onDragOver={allowDrop}
      onDrop={(event) => {
        event.preventDefault();
        event.stopPropagation();
        setOver(false);
        void add([...event.dataTransfer.files]);
      }}
    >
      {chosen.map((answer) => {
        // With the prefix cut off, `clips/a.mp4` gives the name `a.mp4`. A path without a slash
        // gives -1 + 1 = 0, so the whole path is the name.
        const path = answer.slice(UPLOAD_PREFIX.length);
        const name = path.slice(path.lastIndexOf('/') + 1);
        return (
          <div key={answer} className="flex items-center gap-2">
            <TileThumb item={pillFace({ t: 'file', path, name, kind: kindOf(path) }, place) as StripItem} size={32} />
            <span className="min-w-0 flex-1 truncate">{name}</span>
            <IconButton size="tool" hint={false} label={`Remove ${name}`} onClick={() => onRemove(answer)}>
              <Icon name="close" size={13} />
            </IconButton>
          </div>
        );
      })}
      {take && <CameraTake kind={take} onEnd={(file) => void add(file ? [file] : [])} />}
      {!take && (many || chosen.length === 0) && (
        <div className="flex flex-col gap-px text-read">
          <UploadWay
            data-option
            icon="upload"
            busy={busy}
            label={busy ? 'Adding…' : many ? 'Choose files' : 'Choose a file'}
            line={many ? 'Or drop them here' : 'Or drop it here'}
            onClick={() => busy || void chooseFiles({ multiple: many }).then(add)}
          />
          {Object.entries(takeKinds).map(([kind, { icon, label, line, mark }]) => (
            <UploadWay
              key={kind}
              {...{ icon, label, line }}
              {...mark}
              onClick={() => busy || setTake(kind as TakeKind)}
            />
          ))}
        </div>
      )}
      {failure && (
        <p role="alert" className="text-failed">
          {failure.why}{' '}
          {failure.files && !busy && <TextButton onClick={() => void add(failure.files!)}>Try again</TextButton>}
        </p>
      )}
    </div>
  );
}

interface UploadWayProps extends ComponentProps<'button'> {
  icon: IconName;
  label: string;
  line: string;
  busy?: boolean;
}

function UploadWay({ busy, icon, label, line, ...button }: UploadWayProps) {
  return (
    <button type="button" {...button} className={optionLook}>
      <span className="mt-px grid size-[18px] flex-none place-items-center text-ink-2">
        {busy ? <Spinner /> : <Icon name={icon} size={15} />}
      </span>
      <span>
        <span className="block font-medium">{label}</span>
        <span className="block text-tool text-ink-3">{line}</span>
      </span>
    </button>
  );
}
