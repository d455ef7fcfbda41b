import { NumberField } from '@vantora/kit/controls/NumberField.tsx';
import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { useState } from 'react';
import { FontField } from '../../stage/FontField.tsx';
import { useFilm } from '../../studio/FilmContext.ts';
import { canRetype } from '../../studio/layers/selectElement.ts';
import { readTextStyle } from '../../studio/layers/textStyle.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { useChosen } from '../chosen.ts';
import { ColorButton } from '../../stage/ColorButton.tsx';
import { AlignRow } from './AlignRow.tsx';

/** Steps that follow one another are one, for as long as the same things are chosen. */
const keyFor = (all: readonly DomEditSelection[]) => `together:${all.map(({ vnaId }) => vnaId).join()}`;

/** What several things share. A value goes to all of them; where they differ its range is told. */
export function SeveralRows() {
  const { edits } = useFilm();
  const { selection, others, refused } = useChosen();
  const [tried, setTried] = useState<Readonly<Record<string, string>>>({});
  const all = [selection, ...others];
  const elements = useStudio((studio) => studio.elements);
  const clips = all.flatMap(({ vnaId }) => elements.find((clip) => vnaId !== undefined && clip.vnaId === vnaId) ?? []);
  const disabled = refused !== null || all.some(({ capabilities }) => !capabilities.canEditStyles);
  const looks = all.map(({ computedStyles }) => readTextStyle({ ...computedStyles, ...tried }));
  const haveWords = all.every(canRetype);
  const opacities = all.map(({ computedStyles }) => Number(tried.opacity ?? computedStyles.opacity ?? 1) * 100);

  function write(property: string, value: string) {
    setTried({ ...tried, [property]: value });
    void edits.restyleTogether(all, { [property]: value }, keyFor(all));
  }

  return (
    <div>
      {all.every(({ capabilities }) => capabilities.canApplyManualOffset) && <AlignRow />}
      {haveWords && (
        <>
          <PropertyRow name="Font" own>
            <FontField
              wide
              selection={selection}
              family={even(looks.map(({ family }) => family)) ?? 'Several'}
              disabled={disabled}
              onPick={(family) => write('font-family', family)}
            />
          </PropertyRow>
          <Range
            label="Size"
            values={looks.map(({ size }) => size)}
            disabled={disabled}
            onCommit={(size) => write('font-size', `${size}px`)}
          />
          <PropertyRow name="Colour" own>
            <ColorButton
              label="Colour"
              value={looks[0]!.color}
              disabled={disabled}
              onChange={(color) => write('color', color)}
            />
          </PropertyRow>
        </>
      )}
      <Range
        label="Opacity"
        unit="%"
        values={opacities.map(Math.round)}
        disabled={disabled}
        onCommit={(percent) => write('opacity', String(Math.min(100, Math.max(0, percent)) / 100))}
      />
      {clips.length === all.length && (
        <Range
          label="Length"
          unit=" s"
          values={clips.map(({ duration }) => Math.round(duration * 10) / 10)}
          disabled={refused !== null}
          onCommit={(seconds) =>
            seconds > 0 &&
            void edits.onResizeElements(clips.map((clip) => ({ element: clip, start: clip.start, duration: seconds })))
          }
        />
      )}
      <p className="mt-2 text-ink-3">Typing a value gives it to {all.length === 2 ? 'both' : `all ${all.length}`}.</p>
    </div>
  );
}

function even<Value>(values: readonly Value[]): Value | undefined {
  return values.every((value) => value === values[0]) ? values[0] : undefined;
}

interface RangeProps {
  label: string;
  values: readonly number[];
  unit?: string;
  disabled: boolean;
  onCommit: (value: number) => void;
}

function Range({ label, values, unit = '', disabled, onCommit }: RangeProps) {
  const [least, most] = [Math.min(...values), Math.max(...values)];
  return (
    <PropertyRow name={label} own>
      {least !== most && (
        <span className="figures text-ink-3">
          {least} to {most}
          {unit}
        </span>
      )}
      <NumberField
        label={label}
        showLabel={false}
        unit={unit}
        className="ml-auto w-[72px]"
        value={least === most ? least : null}
        disabled={disabled}
        onCommit={onCommit}
      />
    </PropertyRow>
  );
}
