/*
 * Lists the differing clips as rows of three columns: the person's words and picture, a time to
 * play from, and the same for the other version in mirrored order. Each row brings its own words,
 * clips and stretch from `rows`, and nothing is compared here. The time chip hands its moment to
 * `onPlay`, and the pictures are thumbnails asked for by project id.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import { TimeChip } from '@vantora/kit/marks/TimeChip.tsx';
import { clipLook } from '@vantora/kit/pieces/clipLook.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { projectAddress } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import type { Seconds, Span } from '@vantora/studio-contracts/units.ts';
import { isSound } from '../../studio/tracks/clipKind.ts';
import type { ClipRow } from './filmDifferences.ts';
import { choiceColumns } from './columns.ts';

interface DifferenceRowsProps {
  rows: readonly ClipRow[];
  mineId: string;
  /**
   * Undefined while the other project has no id to ask with; its pictures are then plain boxes of
   * the same size, and the words still show.
   */
  theirsId: string | undefined;
  onPlay: (moment: Seconds) => void;
}

/** What is different in the two films, told by clip: the person's at the left, the others' at the right. */
export function DifferenceRows({ mineId, onPlay, rows, theirsId }: DifferenceRowsProps) {
  return (
    <ol aria-label="Differences">
      {rows.map(({ key, mine, stretch, theirs }) => (
        <li key={key} className={classNames(choiceColumns, 'min-h-[52px]')}>
          <span className="flex min-w-0 items-center justify-end gap-3 text-right">
            <Words words={mine.words} />
            <ClipPicture side={mine} projectId={mineId} stretch={stretch} />
          </span>
          <span className="justify-self-center">
            <TimeChip seconds={stretch.start} label={`Play both from ${filmTime(stretch.start)}`} onSeek={onPlay} />
          </span>
          <span className="flex min-w-0 items-center gap-3">
            <ClipPicture side={theirs} projectId={theirsId} stretch={stretch} />
            <Words words={theirs.words} />
          </span>
        </li>
      ))}
    </ol>
  );
}

/**
 * No words means that this side did not change, which is said in a fainter colour. The title holds
 * the whole text, because the line is cut after two lines.
 */
const Words = ({ words }: { words: string | undefined }) => (
  <span title={words} className={classNames('line-clamp-2 min-w-0', !words && 'text-ink-3')}>
    {words ?? 'Unchanged'}
  </span>
);

/**
 * The same 72 as in the class of the box below; change them together. The thumbnail is asked for
 * at twice this, 144, to stay sharp on dense screens.
 */
const pictureWidth = 72;

interface ClipPictureProps {
  side: ClipRow['mine'];
  projectId: string | undefined;
  stretch: Span;
}

/** The film as it is there; a clip that is only heard has its colour. */
function ClipPicture({ projectId, side: { clip, words }, stretch }: ClipPictureProps) {
  const look = classNames(
    'grid h-[40.5px] w-[72px] flex-none place-items-center overflow-hidden rounded-clip',
    !words && 'opacity-45',
  );
  // A sound has nothing to photograph, so it returns here, before a thumbnail is asked for.
  if (clip && isSound(clip))
    return (
      <span className={classNames(look, clipLook.sound.body, clipLook.sound.edge)}>
        <Icon name="wave" size={18} />
      </span>
    );
  // A side that lacks the clip still shows its film over the row's stretch, so both pictures tell
  // of the same part.
  const shown = clip ?? { start: stretch.start, duration: stretch.end - stretch.start };
  // The middle of the clip, as text with two decimals: a start of 6 and a duration of 2 give
  // "7.00".
  const moment = (shown.start + shown.duration / 2).toFixed(2);
  return (
    <span className={classNames(look, 'bg-sunk')}>
      {projectId && (
        <img
          src={projectAddress(projectId, 'thumbnail', FILM_PAGE, { t: moment, w: 2 * pictureWidth })}
          alt=""
          loading="lazy"
          decoding="async"
          draggable={false}
          className="size-full object-cover"
        />
      )}
    </span>
  );
}
