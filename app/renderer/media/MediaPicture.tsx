/*
 * Draws one media file as a tile, choosing between a picture, a running video, a sound wave,
 * letters and an icon. Pictures are tried in order: one that fails to load is noted in `failed`,
 * and the next render takes the following one. For a video, the first failure also starts a watch
 * on the file, and the tile shows as being made until the file is steady. A missing file shows
 * none of these, only its state and badge.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Badge } from '@vantora/kit/marks/Badge.tsx';
import { clockDuration } from '@vantora/kit/marks/filmTime.ts';
import { PictureTile } from '@vantora/kit/pieces/PictureTile.tsx';
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import { useState, type ReactNode } from 'react';
import { useFileAddress } from '../studio/frameToken.ts';
import { SoundWave } from './SoundWave.tsx';
import { mediaIcons, smallPicturesOf } from './mediaPicture.ts';
import { usePlayableVideo } from './playableVideo.ts';
import { useSteadyFile } from './steadyFile.ts';

/**
 * `missing` outranks these: such a tile neither runs its video nor shows its corner. `bare` drops
 * both badges and makes the icon smaller.
 */
interface MediaPictureProps {
  item: ListedMedia;
  projectId: string;
  chosen?: boolean;
  /** A video runs in the place of its picture, without sound. */
  plays?: boolean;
  /** In the place of its length. */
  corner?: ReactNode;
  /** Too small for badges. */
  bare?: boolean;
  className?: string;
}

/** Badges on a picture of this size. */
const small = '-m-0.5 h-[15px]! rounded-[4px]! px-1! text-[10px]!';

/** A project's file as its picture, wave or letters, with its length and whether the film uses it. */
export function MediaPicture({ item, projectId, chosen, plays, corner, bare, className }: MediaPictureProps) {
  const { path, kind, usedCount, missing } = item;
  const address = useFileAddress(projectId)(path);
  const pictures = smallPicturesOf(projectId, item);
  // The full file goes last, so an image falls back on it only when its small pictures have
  // failed.
  if (kind === 'image' && address) pictures.push(address);
  // Addresses that did not load. They are only ever added, so none is tried twice while the tile
  // stays mounted.
  const [failed, setFailed] = useState<string[]>([]);
  // A video whose picture could not be made may still be growing: no other is asked for until that has ended.
  const isSteady = useSteadyFile(
    address && `${address}?v=${item.modifiedAtMs}`,
    kind === 'video' && failed.length > 0,
    true,
  );
  // Without an address there is nothing to wait for, so the tile does not count as growing.
  const isGrowing = address !== undefined && !isSteady;
  // With pictures a and b and a in `failed`, this gives b; with both in it, undefined, and the
  // icon takes over.
  const picture = isGrowing ? undefined : pictures.find((one) => !failed.includes(one));
  // The first that is there wins: the corner, the length, then 'Still' for an image. A video
  // without a known length gets no badge here.
  const ending = corner ?? clockDuration(item.durationSeconds ?? undefined) ?? (kind === 'image' && 'Still');
  // Used 3 times gives 'In video ×3', once gives 'In video', and 0 gives false and so no badge. A
  // font is never counted: 3 uses still read 'In video'.
  const badge = missing
    ? 'Missing'
    : usedCount > 0 && (usedCount > 1 && kind !== 'font' ? `In video ×${usedCount}` : 'In video');
  return (
    <PictureTile
      state={missing ? 'missing' : isGrowing ? 'making' : 'there'}
      chosen={chosen}
      className={className}
      topLeft={
        badge &&
        !bare && (
          <Badge tone={missing ? 'waiting' : 'picture'} className={small}>
            {badge}
          </Badge>
        )
      }
      bottomRight={
        ending &&
        !missing &&
        !bare && (
          <Badge
            tone="picture"
            className={`${small} transition-opacity group-focus-within/media:opacity-0 group-hover/media:opacity-0`}
          >
            {ending}
          </Badge>
        )
      }
    >
      {picture && !missing && (
        <img
          alt=""
          loading="lazy"
          decoding="async"
          draggable={false}
          src={picture}
          className={`size-full ${/\.svg$/i.test(path) ? 'object-contain' : 'object-cover'}`}
          onError={() => setFailed([...failed, picture])}
        />
      )}
      {plays && kind === 'video' && !isGrowing && !missing && (
        <RunningVideo address={address && `${address}?v=${item.modifiedAtMs}`} />
      )}
      {kind === 'audio' && !missing && (
        <span className="absolute inset-0 bg-clip-sound px-[8%] py-[18%] text-clip-sound-edge">
          <SoundWave projectId={projectId} path={path} />
        </span>
      )}
      {kind === 'font' && !missing && (
        <span className="grid size-full place-items-center text-[26px] text-ink-2">Aa</span>
      )}
      {!picture && !missing && !isGrowing && kind !== 'audio' && kind !== 'font' && (
        <span className="grid size-full place-items-center text-ink-2">
          <Icon name={mediaIcons[kind]} size={bare ? 16 : 20} />
        </span>
      )}
    </PictureTile>
  );
}

/** Until it has its first picture, the still shows through. */
function RunningVideo({ address }: { address: string | undefined }) {
  // After a failure nothing is drawn, which leaves the still beneath in view.
  const { hasFailed, video } = usePlayableVideo(address);
  // Written to the element as `ready || undefined`, because React would render false as
  // data-ready="false", and the style that shows the video matches on the attribute being there at
  // all.
  const [ready, setReady] = useState(false);
  return (
    !hasFailed && (
      <video
        {...video}
        poster={undefined}
        muted
        loop
        playsInline
        autoPlay
        data-ready={ready || undefined}
        onCanPlay={() => setReady(true)}
        className="absolute inset-0 size-full bg-sunk object-cover opacity-0 transition-opacity duration-150 data-ready:opacity-100"
      />
    )
  );
}
