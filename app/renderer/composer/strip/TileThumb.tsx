/*
 * Draws the square tile of a file and finds out what the file did not bring along: a still for a
 * video without a picture, and the length of a video or sound. The tile tries the brand, the
 * swatch, the picture or still, the video's own frame and at last the icon of the kind, and adds a
 * corner label from 44 pixels up. Lengths go through a shared map of pending reads, so that tiles
 * asking for one address at once cause a single read.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { clockDuration } from '@vantora/kit/marks/filmTime.ts';
import { useEffect, useState } from 'react';
import { useVideoStill } from '../../media/playableVideo.ts';
import { kindIcons, type PillFace, type PillFile } from '../prompt/pillFace.ts';
import { BrandThumb } from './BrandThumb.tsx';
import { applyContentCrop } from './contentCrop.ts';

export type StripItem = PillFace & { file: PillFile };

/** "PDF"; a name without an ending has "FILE". */
export function fileEnding(name: string): string {
  const dot = name.lastIndexOf('.');
  // A dot in first place starts a hidden name and no ending, so ".gitignore" gives "FILE". Four
  // characters are kept at most: "page.markdown" gives "MARK".
  return dot > 0 ? name.slice(dot + 1, dot + 5).toUpperCase() : 'FILE';
}

/** A square that stands for a file: its picture, or the sign of its kind. `size` in pixels. */
export function TileThumb({ item: { file, name, picture, swatch }, size }: { item: StripItem; size: number }) {
  // The address that failed, so that a later picture is tried afresh.
  const [failed, setFailed] = useState<string>();
  const seconds = useSeconds(file);
  const still = useVideoStill(picture || file.kind !== 'video' ? undefined : file.src);
  const small = picture ?? still;
  // `false` once this address has failed; a video with an address then shows its own frame,
  // another kind its icon.
  const shown = small !== failed && small;
  const isVideo = !shown && file.kind === 'video' && file.src;
  const corner = clockDuration(seconds) ?? (file.kind === 'other' || file.kind === 'font' ? fileEnding(name) : '');
  return (
    <span
      className="relative grid flex-none place-items-center overflow-hidden rounded-[8px] bg-chosen text-ink-2"
      style={{ width: size, height: size }}
    >
      {file.brand ? (
        <BrandThumb brand={file.brand} className="size-full text-title" />
      ) : swatch ? (
        <b
          className={`grid size-full place-items-center text-title font-title ${swatch.colour ? 'text-film' : 'text-ink'}`}
          style={{ backgroundColor: swatch.colour }}
        >
          {swatch.letters}
        </b>
      ) : shown ? (
        <img
          alt=""
          src={shown}
          draggable={false}
          onLoad={({ currentTarget }) => file.kind === 'image' && void applyContentCrop(currentTarget)}
          onError={() => setFailed(shown)}
          className="absolute inset-0 size-full object-cover"
        />
      ) : isVideo ? (
        <video muted preload="metadata" src={`${file.src}#t=0.5`} className="absolute inset-0 size-full object-cover" />
      ) : (
        <Icon name={kindIcons[file.kind]} size={Math.min(20, Math.round(size * (size >= 44 && corner ? 0.31 : 0.4)))} />
      )}
      {size >= 44 && corner && (
        <span
          className={`figures absolute right-[3px] bottom-[3px] rounded-[4px] px-[3px] text-micro leading-[13px] font-medium ${shown || isVideo ? 'bg-scrim-film text-film' : ''}`}
        >
          {corner}
        </span>
      )}
    </span>
  );
}

/** By address: several places show the same file at once, and its head is read for all of them. */
const lengths = new Map<string, Promise<number | undefined>>();

function lengthOf(src: string) {
  const known = lengths.get(src);
  if (known) return known;
  // What stands at the address may be another file later.
  const reading = readLength(src).finally(() => lengths.delete(src));
  // `finally` runs its callback later, never during the call, so the entry is stored before it can
  // be deleted.
  lengths.set(src, reading);
  return reading;
}

/**
 * Resolves on failure too, with `undefined`, as it does for an endless stream whose duration is
 * not finite. Callers need no error path.
 */
function readLength(src: string) {
  const media = Object.assign(document.createElement('video'), { preload: 'metadata', src });
  return new Promise<number | undefined>((resolve) => {
    const end = () => {
      resolve(Number.isFinite(media.duration) ? media.duration : undefined);
      // Without an address, `load` makes the element let go of what it was fetching.
      media.removeAttribute('src');
      media.load();
    };
    media.addEventListener('loadedmetadata', end, { once: true });
    media.addEventListener('error', end, { once: true });
  });
}

/** Nobody has told yet how long a file is that was just dropped: its head is read. */
export function useSeconds({ kind, seconds, src }: Pick<PillFile, 'seconds' | 'src'> & { kind?: string | undefined }) {
  // The address is kept beside the length, so that after a change of file the old length is not
  // shown for the new one.
  const [read, setRead] = useState<{ src: string; seconds: number | undefined }>();
  const isUntold = seconds === undefined && (kind === 'video' || kind === 'audio');
  useEffect(() => {
    if (!isUntold || !src) return;
    let isOver = false;
    void lengthOf(src).then((length) => isOver || setRead({ src, seconds: length }));
    return () => {
      isOver = true;
    };
  }, [isUntold, src]);
  return seconds ?? (read?.src === src ? read?.seconds : undefined);
}
