/*
 * Lists the vignette and grain sliders, a grid of effect tiles, and a strength slider for each
 * effect that is on. `look` carries two grades: `saved`, from which the edits here are built, and
 * `grade`, whose numbers the sliders show while something is previewed. A slider or tile first
 * shows or tries a grade and then commits one through `look`. Which effect sliders are present
 * depends on `saved`, so they stay in place during a preview.
 */
import { EFFECT_RANGES, type DetailKey, type EffectKey } from '@vantora/core/grading/gradingKeys.data.ts';
import { VNA_COLOR_GRADING_EFFECT_APPLY_DEFAULTS } from '@vantora/core/grading/gradingPresets.data.ts';
import { normalizeVnaColorGrading } from '@vantora/core/grading/normalizeGrading.ts';
import { FoldingSection } from '@vantora/kit/inspector/FoldingSection.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { FlatSlider } from '../rows/FlatSlider.tsx';
import { trackPanelControl } from '../trackPanelControl.ts';
import { LookTile } from './LookTile.tsx';
import { PaletteRows } from './PaletteRows.tsx';
import type { Grade } from './useGrade.ts';

const effects: Record<EffectKey, string> = {
  bloom: 'Glow',
  blur: 'Blur',
  chromaticAberration: 'Colour edges',
  dither: 'Dither',
  halftone: 'Dots',
  pixelate: 'Pixels',
  posterize: 'Few tones',
  scanlines: 'Lines',
};
/**
 * A detail with `of` is shown only while the one it names is above zero.
 */
const details: Record<DetailKey, { label: string; of?: 'vignette' | 'grain' }> = {
  vignette: { label: 'Vignette' },
  vignetteMidpoint: { label: 'Its size', of: 'vignette' },
  vignetteRoundness: { label: 'Roundness', of: 'vignette' },
  vignetteFeather: { label: 'Softness', of: 'vignette' },
  grain: { label: 'Grain' },
  grainSize: { label: 'Its size', of: 'grain' },
};
/**
 * The values of an empty grade, used as the target of a reset and to tell whether a detail has
 * been changed.
 */
const usual = normalizeVnaColorGrading({})!;
/** Those that can draw with a palette. */
const FEW_COLOURS = new Set<EffectKey>(['dither', 'halftone', 'posterize']);
/**
 * Leaves room for rounding: a value of 0.0001 or less counts as off.
 */
const isActive = (value: number) => value > 0.0001;

interface EffectRowsProps {
  look: Grade;
  still: ImageData | undefined;
  disabled: boolean;
}

/** What a look needs the whole picture for: darker corners, grain, and effects that draw it in another way. */
export function EffectRows({ look, still, disabled }: EffectRowsProps) {
  const { grade, saved } = look;
  // Starts from `saved`, so a tile that is merely being tried on does not slip into the next
  // commit. The other effects keep their strengths.
  const withEffect = (key: EffectKey, value: number) => ({ ...saved, effects: { ...saved.effects, [key]: value } });
  const withDetail = (key: DetailKey, value: number) => ({ ...saved, details: { ...saved.details, [key]: value } });
  // Read from `saved` and not from `grade`: a slider dragged to 0 would otherwise vanish under the
  // pointer before the drag ends.
  const active = (Object.keys(EFFECT_RANGES) as EffectKey[]).filter((key) => isActive(saved.effects[key]));
  // Vignette and grain count once each, however many of their finer settings differ. With a
  // vignette and two effects the summary reads "3 set".
  const set = [saved.details.vignette, saved.details.grain].filter(isActive).length + active.length;
  // A palette can outlast the effect that used it, so it alone is enough to offer the reset.
  const isResettable = active.length > 0 || saved.palette !== null;
  return (
    <FoldingSection
      title="Grain, vignette, effects"
      defaultCollapsed
      summary={set > 0 ? `${set} set` : 'None'}
      accessory={
        isResettable && (
          <TextButton
            disabled={disabled}
            onClick={() => {
              trackPanelControl('button', 'Reset effects');
              // Takes the effects and the palette back, but leaves vignette and grain as they are.
              void look.commit({ ...saved, effects: usual.effects, palette: null });
            }}
          >
            Reset effects
          </TextButton>
        )
      }
    >
      {(Object.keys(details) as DetailKey[])
        .filter((key) => !details[key].of || isActive(grade.details[details[key].of]))
        .map((key) => (
          <FlatSlider
            key={key}
            label={details[key].of ? `${details[key].label} (${details[key].of})` : details[key].label}
            name={details[key].label}
            unit="%"
            min={key === 'vignetteRoundness' ? -100 : 0}
            max={100}
            centerTick={key === 'vignetteRoundness'}
            value={Math.round(grade.details[key] * 100)}
            own={Math.abs(saved.details[key] - usual.details[key]) > 0.0001}
            disabled={disabled}
            onPreview={(percent) => look.show(withDetail(key, percent / 100))}
            onCommit={(percent) => void look.commit(withDetail(key, percent / 100))}
            onReset={() => void look.commit(withDetail(key, usual.details[key]))}
          />
        ))}
      <div className="my-2 grid grid-cols-4 gap-2">
        {(Object.keys(effects) as EffectKey[]).map((key) => {
          const isOn = isActive(saved.effects[key]);
          // The saved grade with this effect at its starting strength. The tile draws it, pointing
          // tries it on and a press commits it, so the three agree.
          const worn = withEffect(key, VNA_COLOR_GRADING_EFFECT_APPLY_DEFAULTS[key]);
          return (
            <LookTile
              key={key}
              label={effects[key]}
              chosen={isOn}
              disabled={disabled}
              still={still}
              grade={worn}
              onTry={(pointed) => look.tryOn(worn, pointed ? key : undefined)}
              onLeave={look.leave}
              onChoose={() => {
                trackPanelControl('button', `Apply ${effects[key]}`);
                // A second press turns the effect off by setting it to 0. Turning it on again
                // brings the starting strength, not the one it had before.
                void look.commit(isOn ? withEffect(key, 0) : worn);
              }}
            />
          );
        })}
      </div>
      {active.map((key) => (
        <FlatSlider
          key={key}
          label={effects[key]}
          unit="%"
          min={0}
          max={100}
          value={Math.round(grade.effects[key] * 1_000) / 10}
          own
          disabled={disabled}
          onPreview={(percent) => look.show(withEffect(key, percent / 100))}
          onCommit={(percent) => void look.commit(withEffect(key, percent / 100))}
          onReset={() => void look.commit(withEffect(key, 0))}
        />
      ))}
      {(saved.palette || active.some((key) => FEW_COLOURS.has(key))) && <PaletteRows look={look} disabled={disabled} />}
    </FoldingSection>
  );
}
