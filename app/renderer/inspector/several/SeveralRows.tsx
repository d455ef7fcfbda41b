/*
 * Edits text looks, opacity and length of all chosen things together. Every row works on a list
 * with one entry for each thing, in the order of `all`, and hands back a list of the same order.
 * Looks go through `useLooksTogether`, which shows them while dragging and writes them on commit;
 * lengths go straight to the film's edits. `Range` joins the two ways of changing numbers: typing
 * sets one value for all, and `ShiftHandle` moves each by the same amount.
 */
import { NumberField } from '@vantora/kit/controls/NumberField.tsx';
import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import { FontField } from '../../stage/FontField.tsx';
import { useFilm } from '../../studio/FilmContext.ts';
import { canRetype } from '../../studio/layers/selectElement.ts';
import { readTextStyle } from '../../studio/layers/textStyle.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { useChosen } from '../chosen.ts';
import { ColorButton } from '../../stage/ColorButton.tsx';
import { AlignRow } from './AlignRow.tsx';
import { Picks } from './Picks.tsx';
import { ShiftHandle } from './ShiftHandle.tsx';
import { useLooksTogether } from './useLooksTogether.ts';

/** What several things share. A value goes to all of them; where they differ its range is told. */
export function SeveralRows() {
  const { edits } = useFilm();
  const { selection, others, refused } = useChosen();
  const all = [selection, ...others];
  // `styles` already includes what is being tried and not yet written, so the rows below follow a
  // drag while it lasts.
  const { looks: styles, show, leave, write, writeAtRest } = useLooksTogether(all);
  const elements = useStudio((studio) => studio.elements);
  // A thing without a clip drops out here, which would shift the indexes. The length row is
  // therefore drawn only when there are as many clips as things.
  const clips = all.flatMap(({ vnaId }) => elements.find((clip) => vnaId !== undefined && clip.vnaId === vnaId) ?? []);
  // One thing whose styles cannot be edited blocks the style rows for all. The length row looks at
  // `refused` alone.
  const disabled = refused !== null || all.some(({ capabilities }) => !capabilities.canEditStyles);
  const looks = styles.map((own) => readTextStyle(own));
  const haveWords = all.every(canRetype);
  // Styles hold opacity as text from 0 to 1, the row wants whole percent: "0.456" becomes 46, and
  // a missing value counts as 100.
  const opacities = styles.map(({ opacity = 1 }) => Math.round(Number(opacity) * 100));
  // Rounded to tenths, so 2.34 and 2.28 seconds both read 2.3 and count as equal in the row.
  const lengths = clips.map(({ duration }) => Math.round(duration * 10) / 10);
  // Each start stays where it is and only the duration changes, never to less than a tenth of a
  // second.
  const setLengths = (seconds: readonly number[]) =>
    void edits.onResizeElements(
      clips.map((clip, at) => ({ element: clip, start: clip.start, duration: Math.max(0.1, seconds[at]!) })),
    );

  return (
    <div>
      <Picks all={all} />
      {all.every(({ capabilities }) => capabilities.canApplyManualOffset) && <AlignRow />}
      {haveWords && (
        <>
          <PropertyRow name="Font" own>
            <FontField
              wide
              selection={selection}
              family={even(looks.map(({ family }) => family)) ?? 'Several'}
              disabled={disabled}
              onPick={(family) => write(all.map(() => ({ 'font-family': family })))}
            />
          </PropertyRow>
          <Range
            label="Size"
            values={looks.map(({ size }) => size)}
            least={1}
            disabled={disabled}
            onPreview={(sizes) => show(sizes.map((size) => ({ 'font-size': `${size}px` })))}
            onLeave={leave}
            onCommit={(sizes) => write(sizes.map((size) => ({ 'font-size': `${size}px` })))}
          />
          <PropertyRow name="Colour" own>
            <ColorButton
              label="Colour"
              value={looks[0]!.color}
              disabled={disabled}
              onChange={(color) => writeAtRest(all.map(() => ({ color })))}
            />
          </PropertyRow>
        </>
      )}
      <Range
        label="Opacity"
        unit="%"
        values={opacities}
        least={0}
        most={100}
        disabled={disabled}
        onLeave={leave}
        onPreview={(shares) => show(shares.map((percent) => ({ opacity: String(percent / 100) })))}
        onCommit={(shares) => write(shares.map((percent) => ({ opacity: String(percent / 100) })))}
      />
      {clips.length === all.length && (
        <Range
          label="Length"
          unit=" s"
          values={lengths}
          least={0.1}
          step={0.1}
          disabled={refused !== null}
          onCommit={setLengths}
        />
      )}
      <p className="mt-2 text-ink-3">
        Typing a value gives it to {all.length === 2 ? 'both' : `all ${all.length}`}. Dragging a name changes each by
        the same.
      </p>
    </div>
  );
}

/**
 * The value that all share, or undefined as soon as one differs. An empty list gives undefined
 * too.
 */
function even<Value>(values: readonly Value[]): Value | undefined {
  return values.every((value) => value === values[0]) ? values[0] : undefined;
}

interface RangeProps {
  label: string;
  /** One for each thing. */
  values: readonly number[];
  /**
   * Written right after the number, so a space between them belongs to the unit, as in " s".
   */
  unit?: string;
  least: number;
  most?: number;
  step?: number;
  disabled: boolean;
  /**
   * Without it a drag shows nothing until it is released, as with the length.
   */
  onPreview?: (values: number[]) => void;
  onLeave?: () => void;
  onCommit: (values: number[]) => void;
}

/**
 * With sizes 24 and 40 it tells "24 to 40" and leaves the field empty. Typing 32 commits [32, 32];
 * dragging the name by 3 commits [27, 43].
 */
function Range(props: RangeProps) {
  const { label, values, unit = '', least, most, step = 1, disabled, onPreview, onLeave, onCommit } = props;
  // Needs at least one value, since the minimum of an empty list is Infinity. The callers keep to
  // this because `all` begins with the selection.
  const [from, to] = [Math.min(...values), Math.max(...values)];
  return (
    <PropertyRow name={label} own>
      {!disabled && <ShiftHandle {...{ values, least, most, step, onPreview, onLeave, onCommit }} />}
      {from !== to && (
        <span className="figures text-ink-3">
          {from} to {to}
          {unit}
        </span>
      )}
      <NumberField
        label={label}
        showLabel={false}
        unit={unit}
        min={least}
        max={most}
        step={step}
        className="ml-auto w-[72px]"
        value={from === to ? from : null}
        disabled={disabled}
        onCommit={(value) => onCommit(values.map(() => value))}
      />
    </PropertyRow>
  );
}
