/*
 * Draws the fields that shape an export: format with quality, frame rate, ProRes profile and CRF.
 * It keeps no state of its own. What is shown comes from `choices`, and each change goes back
 * through `onPick` as a partial object holding just the fields that changed. The film's size and
 * the chosen format decide which entries and limits are offered, and `inCloud` takes the ProRes
 * and CRF fields away.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { Select } from '@vantora/kit/controls/Select.tsx';
import { FoldingSection } from '@vantora/kit/inspector/FoldingSection.tsx';
import { PRORES_PROFILES } from '@vantora/studio-contracts/exports/encoderOptions.ts';
import {
  effectiveCrf,
  HIGHEST_CRF,
  presetRender,
  type ExportChoices,
  type ExportPreset,
} from '@vantora/studio-contracts/exports/exportChoices.ts';
import { exportLabel, PRORES_LABELS } from '@vantora/studio-contracts/exports/exportLabel.ts';
import type { RenderFormat } from '@vantora/studio-contracts/exports/exportChoices.ts';
import type { Size } from '@vantora/studio-contracts/units.ts';
import { FrameRatePicker } from './FrameRatePicker.tsx';

interface ExportOptionsProps {
  choices: ExportChoices;
  film: Size;
  joinRate: number | null;
  /** The cloud takes neither a ProRes profile nor a CRF. */
  inCloud: boolean;
  /** All without it. */
  formats?: readonly RenderFormat[];
  /**
   * Gets only the fields that changed, so the receiver has to merge them into the choices it
   * holds.
   */
  onPick: (changed: Partial<ExportChoices>) => void;
}

/** Each format with the qualities that make a difference in it. */
const offered: [RenderFormat, ExportPreset][] = [
  ['mp4', 'standard'],
  ['mp4', 'high'],
  ['mp4', 'draft'],
  ['mp4', '4k'],
  ['webm', 'standard'],
  ['webm', 'high'],
  ['mov', 'standard'],
  ['mov', '4k'],
];

export function ExportOptions({ choices, film, formats: taken, joinRate, inCloud, onPick }: ExportOptionsProps) {
  const { fps, format, preset, prores } = choices;
  // Null means that the format has no CRF: the field is then disabled, has no upper bound and says
  // so in its hint.
  const highest = HIGHEST_CRF[format];
  // A pair stays when its format is taken and `presetRender` gives something for this film's size.
  // The value joins both names with a space, such as "mp4 high", which `onChange` splits again, so
  // neither name may contain a space. Only the chosen format is labelled with the picked ProRes
  // profile.
  const formats = offered
    .filter(([kind, name]) => (!taken || taken.includes(kind)) && presetRender(name, film))
    .map(([kind, name]) => ({
      value: `${kind} ${name}`,
      label: exportLabel({ format: kind, preset: name, prores: kind === format ? prores : 'default' }, film),
    }));
  // MOV is listed as standard and 4k alone, so a MOV with another preset, such as high, is shown
  // as "mov standard"; otherwise the Select would hold a value that is not among its options.
  return (
    <>
      <div className={classNames('export-options grid grid-cols-2 gap-2.5', inCloud ? 'mb-3' : 'mb-1')}>
        <Select
          label="Format"
          showLabel
          value={`${format} ${format === 'mov' && preset !== '4k' ? 'standard' : preset}`}
          options={formats}
          onChange={(value) => {
            // Format and preset are picked in one call, so no pair that is missing from the list
            // exists in between.
            const [kind, name] = value.split(' ') as [RenderFormat, ExportPreset];
            onPick({ format: kind, preset: name });
          }}
        />
        <FrameRatePicker fps={fps} joinRate={joinRate} onPick={(rate) => onPick({ fps: rate })} />
        {format === 'mov' && !inCloud && (
          <Select
            label="ProRes"
            showLabel
            value={prores}
            options={PRORES_PROFILES.map((value) => ({ value, label: PRORES_LABELS[value] }))}
            onChange={(value) => onPick({ prores: value })}
          />
        )}
      </div>
      <div className="export-advanced" hidden={inCloud}>
        <FoldingSection title="Advanced" defaultCollapsed={choices.crf === null}>
          <Field
            label="CRF"
            type="number"
            inputMode="numeric"
            min={0}
            max={highest ?? undefined}
            step={1}
            placeholder="Auto"
            disabled={highest === null}
            value={effectiveCrf(choices) ?? ''}
            onChange={({ target }) => {
              // CRF is kept whole: 17.6 becomes 18.
              const number = Math.round(Number(target.value));
              // Blank has to be caught before the number is used, because `Number('')` is 0 and
              // would ask for CRF 0 instead of Auto. Anything else is held between 0 and the
              // format's highest, so -3 becomes 0.
              onPick({ crf: target.value.trim() === '' ? null : Math.min(highest ?? 0, Math.max(0, number)) });
            }}
            hint={
              highest === null
                ? 'MOV (ProRes) has no CRF setting.'
                : `0 to ${highest}. Lower keeps more detail in a bigger file. Blank lets Quality decide; 12 keeps film grain.`
            }
            className="pb-3"
          />
        </FoldingSection>
      </div>
    </>
  );
}
