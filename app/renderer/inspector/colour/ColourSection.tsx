/*
 * Offers the colour settings of a chosen picture, from ready-made looks to single sliders, wheels
 * and curves. `Grading` takes one `look` from `useGrade` and shares it with all the controls, so
 * they read and change the same grade. The sliders here send a passing value to `look.show` and a
 * final one to `look.commit`; trying on a look or holding the compare button goes through
 * `look.tryOn` and ends with `look.leave`. One still of the frame feeds the tiles, the scopes and
 * the editors that need pixels.
 */
import { ADJUST_RANGES, type AdjustKey } from '@vantora/core/grading/gradingKeys.data.ts';
import { VNA_COLOR_GRADING_PRESETS } from '@vantora/core/grading/gradingPresets.data.ts';
import { normalizeVnaColorGrading } from '@vantora/core/grading/normalizeGrading.ts';
import { FoldingSection } from '@vantora/kit/inspector/FoldingSection.tsx';
import { useChosen } from '../chosen.ts';
import { Addable } from '../rows/Addable.tsx';
import { FlatSlider } from '../rows/FlatSlider.tsx';
import { trackPanelControl } from '../trackPanelControl.ts';
import { ColorWheels } from './ColorWheels.tsx';
import { CurveEditor } from './CurveEditor.tsx';
import { EffectRows } from './EffectRows.tsx';
import { GradeOthers } from './GradeOthers.tsx';
import { HdrNote } from './HdrNote.tsx';
import { LookTile } from './LookTile.tsx';
import { LutRows } from './LutRows.tsx';
import { OneColour } from './OneColour.tsx';
import { Scopes } from './Scopes.tsx';
import { useGrade } from './useGrade.ts';
import { useFrameStill } from './useFrameStill.ts';

/**
 * The tag names that have colours to grade. For any other selection the section is not drawn at
 * all.
 */
const PICTURES = new Set(['video', 'img', 'canvas']);
/**
 * "None" has to stay first: the compare button takes the entry at place 0 as the ungraded picture.
 * Its null id also tells the tiles to mark it when there is no grade, not when a preset matches.
 */
const looks = [
  { id: null, label: 'None', grade: normalizeVnaColorGrading({})! },
  ...Object.entries(VNA_COLOR_GRADING_PRESETS).map(([id, { label }]) => ({
    id,
    label,
    grade: normalizeVnaColorGrading(id)!,
  })),
];
/**
 * The order here is the order of the sliders. Those marked `isRare` do not stand in the open list
 * but are handed to `Addable`. The type demands an entry for each key, so a new adjustment cannot
 * be left out by mistake.
 */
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

/**
 * Stands apart from `ColourSection` so that the hooks for the grade and the still run only when a
 * picture is chosen.
 */
function Grading() {
  const { clip, refused } = useChosen();
  const look = useGrade();
  const still = useFrameStill();
  // The sliders show `grade` but build their changes on `saved`. A value that is merely being
  // previewed therefore does not become the ground for the next change.
  const { grade, isGraded, isOff, saved } = look;
  // A thing that is no clip of its own has no `clip`, and so only `refused` can disable it.
  const disabled = refused !== null || clip?.timelineLocked === true;

  const rows = (Object.keys(light) as AdjustKey[]).map((key) => {
    const { label, isRare } = light[key];
    // Exposure is shown in its own unit, the others in hundredths: a contrast of 0.25 stands at 25
    // on the slider, and `withValue` divides it by 100 again on the way back.
    const per = key === 'exposure' ? 1 : 100;
    const withValue = (value: number) => ({ ...saved, adjust: { ...saved.adjust, [key]: value / per } });
    // A small tolerance, so that a remainder of floating-point arithmetic does not count as a
    // setting. It looks at the saved value, so the mark does not flicker while a slider is
    // dragged.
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
    // The name and `isSet` go along with the finished slider because `Addable` gets these rows as
    // data and not as plain children.
    return { name: label, isSet: own, isRare, row };
  });

  // The summary asks for "Off" first, then for the label of the saved preset; a grade whose preset
  // is not among the looks reads "Graded". The compare button shows the bare picture while it is
  // held, by pointer or with the space bar. Leaving it or losing the focus ends that as well,
  // since the release may then happen elsewhere and would not be noticed.
  return (
    <FoldingSection
      title="Colour"
      summary={
        isOff ? 'Off' : isGraded ? (looks.find(({ id }) => id === saved.preset)?.label ?? 'Graded') : 'As it was taken'
      }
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
      <HdrNote />
      <div role="group" aria-label="Looks" className="-mx-1 flex [scrollbar-width:none] gap-2 overflow-x-auto p-1">
        {looks.map(({ id, label, grade: own }) => (
          <LookTile
            key={id}
            label={label}
            chosen={id === null ? !isGraded : saved.preset === id}
            disabled={disabled}
            still={still}
            grade={own}
            onTry={() => look.tryOn(own)}
            onLeave={look.leave}
            onChoose={() => {
              // The grade of the look is committed whole, without the slider values of `saved`,
              // whereas the strength slider below keeps them and changes the intensity alone.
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
      <OneColour look={look} still={still} disabled={disabled} />
      <EffectRows look={look} still={still} disabled={disabled} />
      <LutRows look={look} disabled={disabled} />
      {isGraded && <GradeOthers look={look} disabled={disabled} />}
    </FoldingSection>
  );
}
