/*
 * Lists the files of a kit that are not pictures, and its sounds with a small player each. Both
 * lists leave out removed items and share FileRow, which lays out sign, name, the 'Added by hand'
 * note and the remove control. KitSoundRow fetches its media once it has been seen and copies the
 * state of its audio element into React through the element's own events. A variable shared by the
 * rows holds the element started last, so that one sound plays at a time.
 */
import { PlayPauseIcon } from '@vantora/kit/icons/PlayPauseIcon.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { useRef, useState, type ReactNode } from 'react';
import { useKitMedia } from '../kitMedia.ts';
import { kitFiles, kitSounds, notRemoved, ownerAddedItems, type KitFile } from '../kitRecord.ts';
import { atRowEnd, RemoveOrRestore } from '../page/sectionParts.tsx';
import { useSeen } from '../useSeen.ts';
import { FileSign, isPicture, KitFileThumb } from './KitPictures.tsx';

/** Kept with the kit, and no picture. */
export const otherFiles = (kit: BrandKit): KitFile[] => notRemoved(kit, kitFiles(kit)).filter((row) => !isPicture(row));

export function KitFiles({ editing, kit }: { kit: BrandKit; editing: boolean }) {
  return (
    <ul className="grid gap-1.5">
      {otherFiles(kit).map((row) => (
        <FileRow key={row.itemId} {...{ editing, kit, row }} thumb={<KitFileThumb row={row} />}>
          {row.note && <span className="text-ink-3"> · {row.note}</span>}
        </FileRow>
      ))}
    </ul>
  );
}

export function KitSounds({ editing, kit }: { kit: BrandKit; editing: boolean }) {
  return (
    <ul className="grid gap-1.5">
      {notRemoved(kit, kitSounds(kit)).map((row) => (
        <KitSoundRow key={row.itemId} {...{ editing, kit, row }} />
      ))}
    </ul>
  );
}

interface FileRowProps {
  kit: BrandKit;
  editing: boolean;
  row: KitFile;
  thumb: ReactNode;
  /**
   * Stands after the name in the same truncated line, so it is the first part to be cut off when
   * space is short.
   */
  children: ReactNode;
}

function FileRow({ children, editing, kit, row, thumb }: FileRowProps) {
  return (
    <li className="group/item relative flex items-center gap-2.5 text-read">
      {thumb}
      <span className="min-w-0 flex-1 truncate">
        {row.name}
        {ownerAddedItems(kit).has(row.itemId) && <span className="text-ink-3"> · Added by hand</span>}
        {children}
      </span>
      {editing && (
        <span className={atRowEnd}>
          <RemoveOrRestore kit={kit} id={row.itemId} name={row.name} />
        </span>
      )}
    </li>
  );
}

/** The one that plays; another one ends it. */
let sounding: HTMLAudioElement | undefined;

function KitSoundRow({ editing, kit, row }: Omit<FileRowProps, 'thumb' | 'children'>) {
  const box = useRef<HTMLSpanElement>(null);
  const sound = useRef<HTMLAudioElement>(null);
  // No path is asked for until the row has been seen, so a long list does not load every sound at
  // once. Null means there is no preview; undefined means not yet known.
  const served = useKitMedia(useSeen(box) ? row.path : undefined);
  const [{ at, length, playing }, setState] = useState({ at: 0, length: 0, playing: false });
  const [hasFailed, setFailed] = useState(false);
  // A playback error is treated like a missing address: player and button give way to the file
  // sign.
  const address = hasFailed ? null : served;
  // Reads the element instead of keeping count, so the row stays right even when another row
  // pauses it. The duration is NaN until the metadata is in and can be infinite for a stream; both
  // are shown as 0.
  const follow = () => {
    const { currentTime, duration, paused } = sound.current!;
    setState({ at: currentTime, length: Number.isFinite(duration) ? duration : 0, playing: !paused });
  };
  // Sets no playing state itself; the play and pause events do that through follow.
  function toggle() {
    const own = sound.current!;
    if (!own.paused) return own.pause();
    // Pausing the other element fires its pause event, which turns that row's button back to play.
    if (sounding !== own) sounding?.pause();
    sounding = own;
    // One that was stopped before it began has not failed.
    own.play().catch((failure: Error) => failure.name !== 'AbortError' && setFailed(true));
  }
  // The button and the audio element are drawn together, so the ref is filled whenever toggle can
  // be pressed.
  const thumb = (
    <span ref={box} className="grid h-9 w-16 flex-none place-items-center rounded-clip bg-hover">
      {address ? (
        <>
          <button
            type="button"
            aria-label={`${playing ? 'Pause' : 'Play'} ${row.name}`}
            onClick={toggle}
            className="grid size-6 place-items-center rounded-full bg-raised text-ink shadow-thumb transition-colors hover:bg-field"
          >
            <PlayPauseIcon playing={playing} />
          </button>
          <audio
            ref={sound}
            src={address}
            preload="metadata"
            onLoadedMetadata={follow}
            onTimeUpdate={follow}
            onPlay={follow}
            onPause={follow}
            onError={() => setFailed(true)}
          />
        </>
      ) : (
        <FileSign name="file" />
      )}
    </span>
  );
  return (
    <FileRow {...{ editing, kit, row, thumb }}>
      <span className="figures text-ink-3">
        {address === null ? ' · Preview unavailable' : ` · ${filmTime(at, 0)} / ${filmTime(length, 0)}`}
      </span>
    </FileRow>
  );
}
