/*
 * Gathers footage or photos of whoever is on camera into the setup store. The file dialog, a drop
 * and the camera all end in `add`, which sifts the files by kind, settles the choice of presenter
 * and hands them to the store. The list is drawn from the store again, so nothing about the files
 * themselves is held here. Local state covers only the drag highlight and whether the camera is
 * open.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { chooseFiles } from '@vantora/kit/controls/chooseFiles.ts';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { useEffect, useRef, useState, type DragEvent } from 'react';
import { CameraTake, takeKinds } from '../../chat/questions/CameraTake.tsx';
import { takeDroppedFiles } from '../../composer/draft/droppedFiles.ts';
import { track } from '../../frame/reports.ts';
import { FileThumb } from './AddedFiles.tsx';
import { nameOfFile } from './setup.ts';
import { setupActions, useSetup } from './setupStore.ts';

/**
 * Each key is also the name of a list in the setup, since `setup[field]` is read with it. `accept`
 * goes to the dialog, `kind` is what `add` compares with, and `take` selects the camera's mode.
 */
const fields = {
  takes: { kind: 'video', accept: 'video/*', title: 'Upload footage', line: 'Or drop it here', take: 'video' },
  avatarImages: {
    kind: 'image',
    accept: 'image/*',
    title: 'Add a photo',
    line: 'One face, seen from the front',
    take: 'photo',
  },
} as const;

/** Files of one kind that show who is on camera: chosen, dropped, or taken with this computer's camera. */
export function TakesSide({ field }: { field: keyof typeof fields }) {
  const { accept, kind, line, take, title } = fields[field];
  const files = useSetup((setup) => setup[field]);
  // The names differ here: what is lacking for `avatarImages` is listed as `avatar`.
  const lacks = useSetup((setup) => setup.missing.has(field === 'takes' ? 'takes' : 'avatar'));
  const nudge = useSetup((setup) => setup.nudge);
  const box = useRef<HTMLButtonElement>(null);
  // `nudge` is among the dependencies so that the box gets the focus again when the same thing is
  // still lacking. While the camera is open there is no box, and nothing is focused.
  useEffect(() => {
    if (lacks) box.current?.focus();
  }, [lacks, nudge]);
  const [isOver, setOver] = useState(false);
  const [isTaking, setTaking] = useState(false);

  function add(added: readonly File[]) {
    // A drop is not bound by `accept`, so the kind is checked here, by the file's name alone. Of a
    // mixed drop only the fitting files go on.
    const wanted = added.filter(({ name }) => kindOf(name) === kind);
    // Leaving here keeps the choice of presenter as it was when nothing fits.
    if (wanted.length === 0) return;
    // Whoever drops a take has said who is on camera.
    setupActions.choose(field === 'takes' ? 'copy' : 'avatar', field === 'takes' ? null : 'photo');
    void setupActions.add(field, wanted);
  }
  function took(file?: File) {
    // The camera view closes in either case, also when it ends without a file.
    setTaking(false);
    if (!file) return;
    track(take === 'video' ? 'reference_video_camera_video_recorded' : 'reference_video_camera_photo_taken');
    // UTC to the second, with no colons, which some systems refuse in file names: `T09:15:30`
    // becomes `-09-15-30`.
    const stamp = new Date().toISOString().slice(0, 19).replaceAll(/[T:]/g, '-');
    // The stamp goes before the extension, so `kindOf` still finds it and takes from different
    // seconds get different names. A name without an extension stays as it is.
    add([new File([file], file.name.replace(/(\.\w+)$/, ` ${stamp}$1`), { type: file.type })]);
  }
  const drop = {
    onDragOver(event: DragEvent) {
      // Browsers allow a drop only where the default of `dragover` is prevented.
      event.preventDefault();
      setOver(true);
    },
    // This also fires when the pointer moves onto a child; the next `dragover` sets the highlight
    // again.
    onDragLeave: () => setOver(false),
    onDrop(event: DragEvent) {
      event.preventDefault();
      // Keeps a drop handler further up from taking the same files a second time.
      event.stopPropagation();
      // No `dragleave` follows a drop, so the highlight has to be ended here.
      setOver(false);
      takeDroppedFiles(event.dataTransfer, add);
    },
  };

  // The drop handlers sit on the outermost element, so files can also be dropped on the list or
  // while the camera is open.
  return (
    <div {...drop} className="flex min-h-0 flex-1 flex-col gap-3 overflow-y-auto p-1 -m-1">
      {isTaking ? (
        <div className="max-w-[480px]">
          <CameraTake kind={take} onEnd={took} />
        </div>
      ) : (
        <div className="flex flex-none items-stretch gap-2">
          <button
            ref={box}
            type="button"
            data-upload-box={field}
            onClick={() => void chooseFiles({ accept }).then(add)}
            className={`flex min-h-[88px] flex-1 flex-col items-center justify-center gap-0.5 rounded-panel border-[1.5px] border-dashed text-read transition-colors hover:bg-hover ${isOver ? 'border-accent-ink bg-accent-soft' : lacks ? 'border-waiting' : 'border-line-strong'}`}
          >
            <b className="font-strong">{title}</b>
            <span className="text-ink-2">{line}</span>
          </button>
          <Button
            {...takeKinds[take].mark}
            kind="line"
            className="h-auto! rounded-panel! px-5!"
            icon={<Icon name={takeKinds[take].icon} />}
            onClick={() => setTaking(true)}
          >
            {takeKinds[take].label}
          </Button>
        </div>
      )}
      <ul
        aria-label={field === 'takes' ? 'Your takes' : 'Your photos'}
        className="grid grid-cols-[repeat(auto-fill,minmax(120px,1fr))] gap-3 empty:hidden"
      >
        {files.map(({ path }) => (
          <li key={path} className="group relative min-w-0 text-read">
            <FileThumb path={path} size={120} />
            <span className="mt-1 block truncate text-tool text-ink-2">{nameOfFile(path)}</span>
            <IconButton
              size="tool"
              label={`Remove ${nameOfFile(path)}`}
              className="absolute! top-1 left-1 bg-raised! opacity-0 group-hover:opacity-100 focus-visible:opacity-100"
              onClick={() => setupActions.remove(field, path)}
            >
              <Icon name="close" size={13} />
            </IconButton>
          </li>
        ))}
      </ul>
    </div>
  );
}
