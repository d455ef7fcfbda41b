import { Button } from '@vantora/kit/controls/Button.tsx';
import { chooseFiles } from '@vantora/kit/controls/chooseFiles.ts';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { UPLOAD_PREFIX } from '@vantora/studio-contracts/questions/question.ts';
import { useEffect, useRef, useState } from 'react';
import { pillFace } from '../../composer/prompt/pillFace.ts';
import { TileThumb, type StripItem } from '../../composer/strip/TileThumb.tsx';
import { failureSentence } from '../../frame/reports.ts';
import { importFiles } from '../../studio/saves/importFiles.ts';
import { useChatPlace } from '../reply/ReplyContext.ts';
import { CameraTake, takeKinds, type TakeKind } from './CameraTake.tsx';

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
  const [failure, setFailure] = useState('');
  const [take, setTake] = useState<TakeKind>();
  // The person may choose more while a file is copied.
  const addNow = useRef(onAdd);
  useEffect(() => {
    addNow.current = onAdd;
  });

  async function add(files: readonly File[]) {
    setTake(undefined);
    if (files.length === 0) return;
    setBusy(true);
    try {
      const added = await importFiles(place.project.id, many ? files : files.slice(0, 1));
      setFailure(added.note);
      if (added.files.length > 0) addNow.current(added.files.map((path) => UPLOAD_PREFIX + path));
    } catch (problem) {
      setFailure(failureSentence(problem));
    } finally {
      setBusy(false);
    }
  }

  return (
    <div
      className="flex flex-col gap-1.5 py-1 text-tool"
      onDragOver={(event) => event.dataTransfer.types.includes('Files') && event.preventDefault()}
      onDrop={(event) => {
        event.preventDefault();
        event.stopPropagation();
        void add([...event.dataTransfer.files]);
      }}
    >
      {chosen.map((answer) => {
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
        <div className="flex flex-wrap gap-1.5">
          <Button
            kind="line"
            size="tool"
            data-option
            busy={busy}
            icon={<Icon name="upload" size={13} />}
            onClick={() => void chooseFiles({ multiple: many }).then(add)}
          >
            {busy ? 'Adding' : many ? 'Choose or drop files' : 'Choose or drop a file'}
          </Button>
          {Object.entries(takeKinds).map(([kind, { icon, label, line }]) => (
            <Button
              key={kind}
              kind="line"
              size="tool"
              title={line}
              disabled={busy}
              icon={<Icon name={icon} size={13} />}
              onClick={() => setTake(kind as TakeKind)}
            >
              {label}
            </Button>
          ))}
        </div>
      )}
      {failure && (
        <p role="alert" className="text-failed">
          {failure}
        </p>
      )}
    </div>
  );
}
