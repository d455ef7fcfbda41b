/*
 * Draws a round face for one seat. The rows from the podcast store and the stills go to
 * `facePlace`; if it finds a spot, that part of the picture is scaled and shifted behind a circle,
 * and if not, initials are drawn in a circle of the same size.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import type { Seat } from '@vantora/studio-contracts/podcast/recordingSession.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { usePodcast } from '../podcastStore.ts';
import { seatName } from '../lines/peopleLine.ts';
import { facePlace } from './facePlace.ts';
import { useStills } from './stills.ts';

interface FaceProps {
  project: Folder;
  seat: Seat;
  /** Pixels. */
  size: number;
  /** As the person is typing it. */
  name?: string | undefined;
  className?: string | undefined;
}

/** Somebody's face, cut out of the picture of everybody; where that does not show them, the first letters of their name. */
export function Face({ className, name, project, seat, size }: FaceProps) {
  // Before the status is done, people and rows are both undefined, and `facePlace` then gets an
  // empty list of rows.
  const people = usePodcast(project, ({ status }) => (status?.state === 'done' ? status.people : undefined));
  const rows = usePodcast(project, ({ status }) => (status?.state === 'done' ? status.rows : undefined));
  const place = facePlace(useStills(project), rows ?? [], seat);
  const look = classNames('inline-grid flex-none place-items-center rounded-full', className);
  if (place) {
    const { picture, width, x, y } = place;
    // `width` is a share of the picture's width, so this is the pixel width of the whole picture.
    // With size 24 and width 0.2 it is 120; a face at x 0.5, y 0.5 then shifts by 12 - 60 = -48
    // and 12 - 33.75 = -21.75 pixels. The 9/16 below takes the picture's height from its width, so
    // it holds for 16:9 pictures.
    const whole = size / width;
    return (
      <i
        aria-hidden
        className={classNames(look, 'bg-sunk bg-no-repeat')}
        style={{
          width: size,
          height: size,
          backgroundImage: `url("${picture}")`,
          backgroundSize: `${whole}px auto`,
          backgroundPosition: `${size / 2 - x * whole}px ${size / 2 - (y * whole * 9) / 16}px`,
        }}
      />
    );
  }
  // A name of spaces alone trims to nothing and gives way to `seatName`.
  return (
    <i
      aria-hidden
      className={classNames(look, 'bg-press font-title text-ink not-italic')}
      style={{ width: size, height: size, fontSize: Math.max(8, size * 0.4) }}
    >
      {lettersOf(name?.trim() || seatName(people, seat))}
    </i>
  );
}

/**
 * Takes the first two words, so "one two three" gives "OT". An empty name gives an empty string.
 */
const lettersOf = (name: string) =>
  name
    .split(/\s+/)
    .map((word) => word[0])
    .slice(0, 2)
    .join('')
    .toUpperCase();
