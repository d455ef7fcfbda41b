import type { SentRow } from '@vantora/studio-contracts/chat/editRow.ts';
import type { StageMark, StillMark } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';

/** `film`: the size in whose pixels the mark was drawn. */
export function stillMark(number: number | undefined, mark: StageMark | undefined, film: Size): StillMark[] {
  const [point] = mark?.points ?? [];
  return number === undefined || !point ? [] : [{ number, at: [point[0] / film.width, point[1] / film.height] }];
}

export const marksOfRow = ({ comment, mark, number = comment?.number }: SentRow, film: Size): StillMark[] =>
  stillMark(number, mark, film);

/** What was drawn is on the picture itself. The numbers keep their size on the screen when it is shown `scale` times as large. */
export function StillMarks({ marks, scale = 1 }: { marks: readonly StillMark[]; scale?: number }) {
  return marks.map(({ at: [x, y], number }) => (
    <b
      key={number}
      data-mark-number={number}
      className="figures pointer-events-none absolute grid h-4 min-w-4 origin-bottom-left -translate-y-full place-items-center rounded-full rounded-bl-[3px] bg-accent px-1 text-[10px] leading-none font-title text-on-accent outline outline-film"
      style={{ left: `${x * 100}%`, top: `${y * 100}%`, scale: 1 / scale }}
    >
      {number}
    </b>
  ));
}
