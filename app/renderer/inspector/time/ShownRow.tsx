import { NumberField } from '@vantora/kit/controls/NumberField.tsx';
import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import { filmTime, readFilmTime } from '@vantora/kit/marks/filmTime.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useChosen } from '../chosen.ts';
import { useBeginning } from '../useBeginning.ts';

const moment = { write: (seconds: number) => filmTime(seconds), read: readFilmTime };
const length = { write: (seconds: number) => `${seconds.toFixed(1)} s`, read: readFilmTime };

/** When it can be seen or heard. A new start moves it; a new end or length lets it last shorter or longer. */
export function ShownRow() {
  const { edits } = useFilm();
  const { selection, clip, animations, refused } = useChosen();
  const beginning = useBeginning();
  const { start, duration, inferred } = clip
    ? { ...clip, inferred: false }
    : stretchOf(selection.dataAttributes, animations, beginning);
  const end = start + duration;
  const field = { showLabel: false, step: 0.1, min: 0, disabled: refused !== null };

  /** Start and length together: half of a stretch that was only inferred would begin at nothing. */
  function pin(from: number, seconds: number) {
    const values = { 'data-start': Math.max(0, from - beginning), ...(seconds > 0 && { 'data-duration': seconds }) };
    void edits.handleDomAttributesCommit(
      selection,
      Object.entries(values).map(([property, value]) => ({ type: 'attribute', property, value: value.toFixed(2) })),
    );
  }
  function setStart(time: number) {
    if (clip) void edits.onMoveElement(clip, { start: time });
    else pin(time, duration);
  }
  function setLength(seconds: number) {
    if (seconds <= 0) return;
    if (clip) void edits.onResizeElement(clip, { start, duration: seconds });
    else pin(start, seconds);
  }

  return (
    <>
      <PropertyRow name="Shown" own>
        <NumberField {...field} label="Start" form={moment} className="w-[72px]" value={start} onCommit={setStart} />
        <span className="text-ink-3">to</span>
        <NumberField
          {...field}
          label="End"
          form={moment}
          className="w-[72px]"
          value={end}
          onCommit={(time) => setLength(time - start)}
        />
        <NumberField
          {...field}
          label="Duration"
          form={length}
          className="ml-auto w-[52px] bg-transparent narrow:hidden"
          value={duration}
          onCommit={setLength}
        />
      </PropertyRow>
      {inferred && (
        <p className="mt-0.5 text-small text-ink-3">
          Inferred from this element’s animation. Edit to pin an explicit clip range.
        </p>
      )}
    </>
  );
}

/** Of a thing that is no clip of its own: what its file says, else the time in which it moves. On the film's clock. */
function stretchOf(
  data: Record<string, string>,
  animations: readonly { start: number | null; duration: number }[],
  beginning: number,
) {
  const [start = 0, duration = 0] = [data.start, data.duration ?? data['vna-authored-duration']].map(
    (text) => Number(text) || 0,
  );
  const moves = animations.flatMap((one) =>
    one.start === null ? [] : [{ from: one.start, to: one.start + one.duration }],
  );
  if (duration > 0 || moves.length === 0) return { start: beginning + start, duration, inferred: false };
  const from = Math.min(...moves.map((move) => move.from));
  return { start: beginning + from, duration: Math.max(...moves.map(({ to }) => to)) - from, inferred: true };
}
