/*
 * Draws the small picture at the head of a row. It tries an image first, taken from the row's
 * file, a review frame or a still, then a drawn stroke, and last a file ending or an icon. An
 * image that fails to load falls through to the later ones.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { EditRow, SentRow } from '@vantora/studio-contracts/chat/editRow.ts';
import { useState } from 'react';
import { useChatPlace } from '../prompt/ReplyContext.ts';
import { stillAddress } from '../comments/pointedStill.ts';
import { smallPicturesOf } from '../../media/mediaPicture.ts';
import { fileEnding } from '../strip/TileThumb.tsx';
import { kindOfRow, rowKinds } from './stagedEditRow.ts';

export const rowPictureLook = 'grid h-[19px] w-8 flex-none place-items-center overflow-hidden rounded-[3px]';

/** What a row is about, as a small picture. A drawing is on its still already. */
export function RequestPicture({ row }: { row: SentRow }) {
  const { fileAddress, project } = useChatPlace();
  // Keeps the address that failed instead of a flag, so a row that gets another picture is tried
  // again.
  const [failed, setFailed] = useState<string>();
  const { file, review, still, stroke, words } = row;
  // An image file comes before a review's frame, and that before a still. For a video this path is
  // not used; its first small picture is.
  const path = file?.kind === 'image' ? file.path : (review?.framePath ?? still?.path);
  const picture =
    file?.kind === 'video'
      ? smallPicturesOf(project.id, { path: file.path, kind: 'video', modifiedAtMs: 0, durationSeconds: null })[0]
      : path && (stillAddress(project.id, path) ?? fileAddress(path));
  if (picture && picture !== failed) {
    return (
      <img
        alt=""
        src={picture}
        onError={() => setFailed(picture)}
        className={`${rowPictureLook} bg-chosen object-cover`}
      />
    );
  }
  if (stroke) return <StrokePicture stroke={stroke} />;
  return (
    <span className={`${rowPictureLook} ${words ? 'bg-clip-caption text-clip-caption-ink' : 'bg-chosen text-ink-2'}`}>
      {file && file.kind !== 'folder' ? (
        <span className="text-[9px] font-title">{fileEnding(file.name)}</span>
      ) : (
        <Icon name={file ? 'folder' : rowKinds[kindOfRow(row)].icon} size={12} />
      )}
    </span>
  );
}

/** A line drawn over the timeline, on the rows that it crossed. */
function StrokePicture({ stroke: { points, rows } }: { stroke: NonNullable<EditRow['stroke']> }) {
  const bands = rows.map(({ bottom, top }) => [Number(top), Number(bottom)] as const);
  // Time is scaled by 100 to give x. The edges of the crossed rows count among the heights, so
  // whole rows stay in view even where the line touches just a part.
  const [xs, ys] = [points.map(({ t }) => t * 100), [...points.map(({ y }) => y), ...bands.flat()]];
  const [left, top] = [Math.min(...xs) - 8, Math.min(...ys) - 4];
  // Points from 2 to 5 seconds give x from 200 to 500, so left is 192 and width 316. The margins
  // also keep the box from being flat when the line has a single point.
  const [width, height] = [Math.max(...xs) + 8 - left, Math.max(...ys) + 4 - top];
  return (
    <svg
      aria-hidden
      viewBox={`${left} ${top} ${width} ${height}`}
      preserveAspectRatio="none"
      className={`${rowPictureLook} bg-stage`}
    >
      {bands.map(([from, to]) => (
        <rect key={from} x={left} y={from + 1} width={width} height={to - from - 2} className="fill-film/10" />
      ))}
      <polyline
        points={points.map(({ t, y }) => `${t * 100},${y}`).join(' ')}
        vectorEffect="non-scaling-stroke"
        strokeLinecap="round"
        className="fill-none stroke-accent stroke-[1.6]"
      />
    </svg>
  );
}
