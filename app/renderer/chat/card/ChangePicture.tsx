/*
 * Picks the small picture that stands before a change. Sound gets its wave, an image file its own
 * address, and the rest the pictures of the film handed in; when no candidate is left, an icon
 * tells the kind of change. Addresses that fail to load are remembered in state, which makes the
 * next drawing try the one after.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { useState } from 'react';
import { SoundWave } from '../../media/SoundWave.tsx';
import { typeOf } from '../../media/fileTypes.ts';
import type { EditKind } from '../model/fileEditWords.ts';
import type { RunChange } from '../model/runChanges.ts';
import { useChatPlace } from '../../composer/prompt/ReplyContext.ts';

/**
 * Typed as a full Record, so a new EditKind does not compile until it has an icon here.
 */
const kindIcons: Record<EditKind, IconName> = {
  added: 'plus',
  image: 'image',
  removed: 'trash',
  typed: 'font',
  recoloured: 'palette',
  moved: 'move',
  resized: 'crop',
  animated: 'keyframe',
  length: 'scissors',
  changed: 'edit',
};

/**
 * An undefined kind, as from a change without lines, takes the default and shows the 'changed'
 * icon.
 */
export function EditKindIcon({ kind = 'changed', size = 16 }: { kind: EditKind | undefined; size?: number }) {
  return (
    <span data-edit-kind={kind} className="flex flex-none text-ink-3">
      <Icon name={kindIcons[kind]} size={size} />
    </span>
  );
}

/** Width by height from which a picture is seen whole. */
const WIDE = 2.2;

const thumb = 'grid h-[29px] w-12 flex-none place-items-center overflow-hidden rounded-[3.5px]';

/** The small picture before a change. `film`: pictures of the film there, the best first. */
export function ChangePicture({ change, film }: { change: RunChange; film: readonly (string | null | undefined)[] }) {
  const { isGone, lines, path, writes } = change;
  const { fileAddress, project } = useChatPlace();
  const [broken, setBroken] = useState<string[]>([]);
  const type = isGone ? 'file' : typeOf(path);
  if (type === 'audio') {
    return (
      <span className={`${thumb} block! bg-clip-sound px-1 py-1.5 text-clip-sound-edge`}>
        <SoundWave projectId={project.id} path={path} />
      </span>
    );
  }
  const address = type === 'image' && fileAddress(path);
  // The write count in the address makes the browser load the file anew after another write. An
  // existing image has this one candidate; if it fails, the icon follows and not a picture of the
  // film.
  const src = (address ? [`${address}?v=${writes}`] : film).find((one) => one && !broken.includes(one));
  return (
    <span className={`${thumb} bg-sunk`}>
      {src ? (
        <img
          alt=""
          src={src}
          draggable={false}
          onError={() => setBroken([...broken, src])}
          // Of a line of words the middle alone would say nothing.
          onLoad={({ currentTarget: { dataset, naturalHeight, naturalWidth } }) => {
            // 660 by 200 is over 2.2 × 200 = 440 and is shown whole; 400 by 200 is cropped to
            // fill. The mark is set on the element itself, without another drawing.
            if (naturalWidth > WIDE * naturalHeight) dataset.wide = '';
          }}
          className="h-[29px] w-12 object-cover data-wide:object-contain"
        />
      ) : type === 'page' && lines.length !== 1 ? (
        <Icon name="film" size={15} className="text-ink-3" />
      ) : (
        <EditKindIcon
          kind={isGone ? 'removed' : kindOf(path) === 'font' ? 'typed' : type === 'image' ? 'image' : lines[0]?.kind}
          size={15}
        />
      )}
    </span>
  );
}

/**
 * Keeps no list of failed addresses: the caller hears of the error and decides which src comes
 * next. The colours of isMissing apply even while a picture is shown.
 */
export function VideoPicture({
  isMissing,
  onError,
  src,
}: {
  src: string | undefined;
  isMissing: boolean;
  onError: () => void;
}) {
  return (
    <span className={`${thumb} ${isMissing ? 'bg-waiting-soft text-waiting' : 'bg-sunk text-ink-3'}`}>
      {src ? (
        <img alt="" src={src} onError={onError} className="h-[29px] w-12 object-cover" />
      ) : (
        <Icon name={isMissing ? 'imageMissing' : 'film'} size={15} />
      )}
    </span>
  );
}
