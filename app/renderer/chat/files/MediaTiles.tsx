/*
 * Lays out a list of files in two columns, sorted by what `typeOf` says of each path. Pages,
 * sounds, pictures and videos become tiles in the order they were given, and whatever is left
 * follows as cards with a name and a type. Sounds, pictures and videos sit inside `MediaMenu`,
 * while a page opens its own dialog. Paths serve as the React keys, so a path should stand only
 * once in a list.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import { CutName } from '@vantora/kit/marks/CutName.tsx';
import { PictureTile } from '@vantora/kit/pieces/PictureTile.tsx';
import { fileSize } from '@vantora/studio-contracts/fileSize.ts';
import { useState } from 'react';
import { beginMediaDrag } from '../../frame/mediaDrag.ts';
import { MediaMenu } from './MediaMenu.tsx';
import { endingOf } from '../../media/mediaNames.ts';
import { SoundWave } from '../../media/SoundWave.tsx';
import { useTileSound } from '../../media/tileSound.ts';
import { fileName } from '../../media/fileWords.ts';
import { useChatPlace } from '../../composer/prompt/ReplyContext.ts';
import { usePress } from '../usePress.ts';
import { labelOf, typeOf, type ChatFile } from '../../media/fileTypes.ts';
import { showFile } from '../../composer/showFile.ts';
import { ChatVideoTile } from './ChatVideoTile.tsx';
import { PageTile } from './PageCard.tsx';

/** Files in the conversation: what can be seen as tiles, the rest by name. */
export function MediaTiles({ files }: { files: readonly ChatFile[] }) {
  const seen = files.filter(({ path }) => typeOf(path) !== 'file');
  // Counts pictures and videos only. One image beside two sounds is still alone and spans both
  // columns; two images take one column each. Pages and sounds span both whatever this says.
  const isAlone = seen.filter(({ path }) => /image|video/.test(typeOf(path))).length === 1;
  return (
    <div data-media-tiles className="grid grid-cols-2 gap-x-2 gap-y-1.5">
      {seen.map((file) => {
        const type = typeOf(file.path);
        return (
          <div key={file.path} className={isAlone || type === 'page' || type === 'audio' ? 'col-span-2' : 'min-w-0'}>
            {type === 'page' && <PageTile file={file} />}
            {type === 'audio' && <SoundTile file={file} />}
            {(type === 'image' || type === 'video') && (
              <MediaMenu path={file.path}>
                {type === 'video' ? <ChatVideoTile file={file} /> : <ImagePreviewTile file={file} set={files} />}
                <CutName name={labelOf(file)} className="pt-1 text-micro text-ink-2" />
              </MediaMenu>
            )}
          </div>
        );
      })}
      {seen.length < files.length && <FileCards files={files.filter((file) => !seen.includes(file))} />}
    </div>
  );
}

/** Its room is kept from the start, so that nothing moves when the picture comes. */
export function ImagePreviewTile({ file, set }: { file: ChatFile; set: readonly ChatFile[] }) {
  const { fileAddress, project } = useChatPlace();
  // Keeps the address that failed, not a plain yes or no. When the version goes from 1 to 2, `src`
  // changes from `?v=1` to `?v=2`, no longer equals what is held here, and the picture is tried
  // again without a reset.
  const [failed, setFailed] = useState<string>();
  const [name, address] = [labelOf(file), fileAddress(file.path)];
  // The version makes a rewritten file a new address, so the browser does not go on showing the
  // picture it has cached. Without a version the plain address is used.
  const src = address && file.version ? `${address}?v=${file.version}` : address;
  // `failed` starts undefined, and `src` can be undefined while there is no address. Without the
  // first test the two would be equal and the tile would say missing before anything had been
  // tried.
  if (src && failed === src)
    return <PictureTile role="img" aria-label={name} state="missing" className="aspect-video" />;
  return (
    <button
      type="button"
      aria-label={`Preview ${name}`}
      draggable
      onDragStart={(event) => beginMediaDrag(event, [{ source: 'project', path: file.path, kind: 'image', name }])}
      onClick={() => void showFile(project.path, file, set)}
      className="block w-full rounded-[8px]"
    >
      <PictureTile className="aspect-video">
        <img
          alt={name}
          loading="lazy"
          decoding="async"
          draggable={false}
          src={src}
          onError={() => setFailed(src)}
          className="absolute inset-0 size-full object-contain"
        />
      </PictureTile>
    </button>
  );
}

/**
 * Plays and stops in place, with no larger view. The button's label, its icon and the state all
 * follow `playing`, and the menu wraps the name as well as the wave.
 */
function SoundTile({ file }: { file: ChatFile }) {
  const { fileAddress, project } = useChatPlace();
  const { playing, toggle } = useTileSound(fileAddress(file.path));
  const name = labelOf(file);
  return (
    <MediaMenu path={file.path}>
      <button
        type="button"
        aria-label={`${playing ? 'Stop' : 'Play'} ${name}`}
        onClick={toggle}
        className="flex h-9 w-full items-center gap-2 rounded-[8px] bg-clip-sound px-2.5 text-clip-sound-ink"
      >
        <Icon name={playing ? 'stop' : 'play'} size={13} />
        <span className="h-5 min-w-0 flex-1 text-clip-sound-edge">
          <SoundWave projectId={project.id} path={file.path} />
        </span>
      </button>
      <CutName name={name} className="pt-0.5 text-micro text-ink-2" />
    </MediaMenu>
  );
}

/**
 * The first row that matches wins. Each pattern is anchored at both ends and expects the dot, so
 * `.json` matches and `.jsonl` does not. A row without `type` gets its words from the ending:
 * `.css` reads "CSS file".
 */
const fileLooks: { endings: RegExp; icon: IconName; type?: string }[] = [
  { endings: /^\.(?:ttf|otf|woff2?)$/i, icon: 'font', type: 'Font' },
  { endings: /^\.(?:srt|vtt)$/i, icon: 'captions', type: 'Captions' },
  { endings: /^\.(?:md|txt)$/i, icon: 'script', type: 'Text' },
  { endings: /^\.(?:csv|tsv|xlsx)$/i, icon: 'grid', type: 'Table' },
  { endings: /^\.(?:css|m?js|json)$/i, icon: 'code' },
];

/**
 * What a press does depends on the host. Where `desktop.media` has `reveal`, the file goes to
 * `showFile`; elsewhere a link that is never put into the page is clicked, and its `download` name
 * asks the browser to save the file.
 */
function FileCards({ files }: { files: readonly ChatFile[] }) {
  const { fileAddress, project } = useChatPlace();
  const { press } = usePress();
  /** A browser tab shows no folders. */
  const save = (path: string) =>
    Object.assign(document.createElement('a'), { href: fileAddress(path), download: fileName(path) }).click();
  return (
    <div data-file-cards className="col-span-2 -mx-1.5 grid grid-cols-2">
      {files.map((file) => {
        const { label, path, sizeBytes } = file;
        const ending = endingOf(path);
        // With no matching row the empty object lets both defaults apply: `.zip` gets the plain
        // file icon and "ZIP file". An empty ending leaves " file", which the trim turns into
        // "file".
        const { icon = 'file', type = `${ending.slice(1).toUpperCase()} file`.trim() } =
          fileLooks.find(({ endings }) => endings.test(ending)) ?? {};
        // Without a label the name is shown less its ending: `notes.md` loses three characters and
        // reads `notes`. For an empty ending the cut would be at zero and leave nothing, so `||
        // undefined` makes it no cut at all. The size is compared with undefined so that a file of
        // 0 bytes still shows one.
        return (
          <button
            key={path}
            type="button"
            data-file-card={path}
            title={path}
            onClick={() => ('reveal' in desktop.media ? press(() => showFile(project.path, file)) : save(path))}
            className="flex min-w-0 items-center gap-2 rounded-[7px] p-1.5 text-left text-tool transition-colors hover:bg-hover active:bg-press"
          >
            <span className="grid size-8 flex-none place-items-center rounded-control bg-chosen text-ink-2">
              <Icon name={icon} />
            </span>
            <span className="min-w-0">
              <span className="block truncate font-strong">
                {label ?? fileName(path).slice(0, -ending.length || undefined)}
              </span>
              <span className="figures block truncate text-micro text-ink-3">
                {sizeBytes === undefined ? type : `${type} · ${fileSize(sizeBytes)}`}
              </span>
            </span>
          </button>
        );
      })}
    </div>
  );
}
