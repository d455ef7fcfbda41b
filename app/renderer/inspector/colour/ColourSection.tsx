import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { ADJUST_RANGES, type AdjustKey } from '@vantora/core/grading/gradingKeys.data.ts';
import { VNA_COLOR_GRADING_PRESETS } from '@vantora/core/grading/gradingPresets.data.ts';
import { normalizeVnaColorGrading } from '@vantora/core/grading/normalizeGrading.ts';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { FoldingSection } from '@vantora/kit/inspector/FoldingSection.tsx';
import { useFilm } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { useChosen } from '../chosen.ts';
import { Addable } from '../rows/Addable.tsx';
import { FlatSlider } from '../rows/FlatSlider.tsx';
import { trackPanelControl } from '../trackPanelControl.ts';
import { ColorWheels } from './ColorWheels.tsx';
import { CurveEditor } from './CurveEditor.tsx';
import { EffectRows } from './EffectRows.tsx';
import { LookTile } from './LookTile.tsx';
import { Scopes } from './Scopes.tsx';
import { recordOf, useGrade } from './useGrade.ts';
import { useFrameStill } from './useFrameStill.ts';

const PICTURES = new Set(['video', 'img', 'canvas']);
const looks = [
  { id: null, label: 'None', grade: normalizeVnaColorGrading({})! },
  ...Object.entries(VNA_COLOR_GRADING_PRESETS).map(([id, { label }]) => ({
    id,
    label,
    grade: normalizeVnaColorGrading(id)!,
  })),
];
const light: Record<AdjustKey, { label: string; isRare?: true }> = {
  exposure: { label: 'Exposure' },
  contrast: { label: 'Contrast' },
  highlights: { label: 'Highlights' },
  shadows: { label: 'Shadows' },
  temperature: { label: 'Warmth' },
  saturation: { label: 'Saturation' },
  whites: { label: 'Whites', isRare: true },
  blacks: { label: 'Blacks', isRare: true },
  tint: { label: 'Tint', isRare: true },
  vibrance: { label: 'Vibrance', isRare: true },
};

/** The colours of a picture. All of it is seen while the hand moves, in the very pixels that are exported. */
export const ColourSection = () => PICTURES.has(useChosen().selection.tagName) && <Grading />;

function Grading() {
  const { clip, refused } = useChosen();
  const look = useGrade();
  const still = useFrameStill();
  const { grade, isGraded, saved } = look;
  const disabled = refused !== null || clip?.timelineLocked === true;

  const rows = (Object.keys(light) as AdjustKey[]).map((key) => {
    const { label, isRare } = light[key];
    const per = key === 'exposure' ? 1 : 100;
    const withValue = (value: number) => ({ ...saved, adjust: { ...saved.adjust, [key]: value / per } });
    const own = Math.abs(saved.adjust[key]) > 0.0001;
    const row = (
      <FlatSlider
        key={key}
        label={label}
        min={ADJUST_RANGES[key].min * per}
        max={ADJUST_RANGES[key].max * per}
        limits={{ min: ADJUST_RANGES[key].min * per, max: ADJUST_RANGES[key].max * per }}
        step={per === 1 ? 0.05 : 1}
        centerTick
        value={Math.round(grade.adjust[key] * per * 100) / 100}
        own={own}
        disabled={disabled}
        onPreview={(value) => look.show(withValue(value))}
        onCommit={(value) => void look.commit(withValue(value))}
        onReset={() => void look.commit(withValue(0))}
      />
    );
    return { name: label, isSet: own, isRare, row };
  });

  return (
    <FoldingSection
      title="Colour"
      summary={isGraded ? (looks.find(({ id }) => id === saved.preset)?.label ?? 'Graded') : 'As it was taken'}
      accessory={
        isGraded && (
          <button
            type="button"
            className="h-tool rounded-control px-1.5 text-ink-2 hover:bg-hover hover:text-ink"
            onPointerDown={() => look.tryOn(looks[0]!.grade)}
            onPointerUp={look.leave}
            onPointerLeave={look.leave}
            onKeyDown={({ key, repeat }) => key === ' ' && !repeat && look.tryOn(looks[0]!.grade)}
            onKeyUp={look.leave}
            onBlur={look.leave}
          >
            Hold to compare
          </button>
        )
      }
    >
      <div role="group" aria-label="Looks" className="-mx-1 flex [scrollbar-width:none] gap-2 overflow-x-auto p-1">
        {looks.map(({ id, label, grade: own }) => (
          <LookTile
            key={id}
            label={label}
            chosen={id === null ? !isGraded : saved.preset === id}
            disabled={disabled}
            still={still}
            grade={own}
            onTry={() => !disabled && look.tryOn(own)}
            onLeave={look.leave}
            onChoose={() => {
              trackPanelControl('button', `Apply ${label}`);
              void look.commit(own);
            }}
          />
        ))}
      </div>
      {isGraded && (
        <FlatSlider
          label="Strength"
          unit="%"
          min={0}
          max={100}
          limits={{ min: 0, max: 100 }}
          value={Math.round(grade.intensity * 100)}
          own={saved.intensity !== 1}
          disabled={disabled}
          onPreview={(percent) => look.show({ ...saved, intensity: percent / 100 })}
          onCommit={(percent) => void look.commit({ ...saved, intensity: percent / 100 })}
          onReset={() => void look.commit({ ...saved, intensity: 1 })}
        />
      )}
      {still && <Scopes still={still} grade={grade} />}
      {rows.filter(({ isRare }) => !isRare).map(({ row }) => row)}
      <Addable disabled={disabled} rows={rows.filter(({ isRare }) => isRare)} />
      <ColorWheels look={look} disabled={disabled} />
      <CurveEditor look={look} still={still} disabled={disabled} />
      <EffectRows look={look} still={still} disabled={disabled} />
      {isGraded && <UseOnAll grade={recordOf(saved)} disabled={disabled} />}
    </FoldingSection>
  );
}

/** The same grade on every picture of the film, as one step. */
function UseOnAll({ grade, disabled }: { grade: Record<string, unknown>; disabled: boolean }) {
  const { edits } = useFilm();
  const elements = useStudio((studio) => studio.elements);
  const clips = elements.filter((clip) => PICTURES.has(clip.tag) && !clip.timelineLocked);
  const text = JSON.stringify(grade);
  if (clips.length < 2) return null;

  async function apply() {
    trackPanelControl('button', 'Use on all clips');
    const others = clips.filter((clip) => clip.colorGrading !== text);
    if (others.length === 0) return edits.onNotice('No color grading changed');
    const writes = { [names.colorGrading]: text };
    const { status } = await edits.onSetElementsAttributeQuiet(
      others.map((clip) => ({ clip, writes })),
      'Apply color grading',
    );
    if (status === 'saved')
      edits.onNotice(`Applied color grading on ${others.length} media item${others.length === 1 ? '' : 's'}`);
  }
  return (
    <Button disabled={disabled} className="mt-2" onClick={() => void apply()}>
      Use on all {clips.length} clips
    </Button>
  );
}
