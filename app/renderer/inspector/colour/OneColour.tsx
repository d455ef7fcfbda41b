/*
 * Changes chosen colours by hue curves and by a list of corrections, each with a key that says
 * which colours it touches and a correction that says what becomes of them. Picking a colour in
 * the frame either appends a correction or gives an existing one a new key. Edits are built from
 * the saved list and go out through `look`, while the rows show the numbers of the previewed
 * grade. Corrections are known by their place in the list, and the opened and picking states hold
 * such places.
 */
import { SECONDARY_RANGES, type Range } from '@vantora/core/grading/gradingKeys.data.ts';
import type { SecondaryCorrection } from '@vantora/core/grading/normalizeGrading.ts';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Switch } from '@vantora/kit/controls/Switch.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { FoldingSection } from '@vantora/kit/inspector/FoldingSection.tsx';
import { useState } from 'react';
import { Addable } from '../rows/Addable.tsx';
import { FlatSlider } from '../rows/FlatSlider.tsx';
import { trackPanelControl } from '../trackPanelControl.ts';
import { ColourPick } from './ColourPick.tsx';
import { HueCurves } from './HueCurves.tsx';
import type { Grade } from './useGrade.ts';

/**
 * Either one of the groups of the key or the correction itself; with `field` it forms the path to
 * one number.
 */
type Part = keyof SecondaryCorrection['key'] | 'correction';

/**
 * `range` and `usual` are in stored units, not in those of the slider: a share of 1 is shown as
 * 100%.
 */
interface Field {
  label: string;
  part: Part;
  field: string;
  range: Range;
  usual: number;
  unit: '%' | '°';
}

const { key: keys, correction } = SECONDARY_RANGES;
const share = { unit: '%', usual: 0 } as const;
/**
 * Spread before any `usual` of its own in the lists below, so a field such as Reach can override
 * the 0 with 180.
 */
const degrees = { unit: '°', usual: 0 } as const;

/** What becomes of the colour. */
const changes: Field[] = [
  { label: 'Hue', part: 'correction', field: 'hueShift', range: correction.hueShift, ...degrees },
  { label: 'Saturation', part: 'correction', field: 'saturation', range: correction.saturation, ...share },
  { label: 'Brightness', part: 'correction', field: 'luma', range: correction.luma, ...share },
  { label: 'Warmth', part: 'correction', field: 'temperature', range: correction.temperature, ...share },
  { label: 'Tint', part: 'correction', field: 'tint', range: correction.tint, ...share },
];
/** Which colours it is about. */
const limits: Field[] = [
  { label: 'Colour', part: 'hue', field: 'center', range: keys.hue.center, ...degrees },
  { label: 'Reach', part: 'hue', field: 'range', range: keys.hue.range, ...degrees, usual: 180 },
  { label: 'Soft edge', part: 'hue', field: 'softness', range: keys.hue.softness, ...degrees },
  { label: 'Paler than', part: 'saturation', field: 'max', range: keys.saturation.max, ...share, usual: 1 },
  { label: 'Stronger than', part: 'saturation', field: 'min', range: keys.saturation.min, ...share },
  { label: 'Soft strength', part: 'saturation', field: 'softness', range: keys.saturation.softness, ...share },
  { label: 'Darker than', part: 'luma', field: 'max', range: keys.luma.max, ...share, usual: 1 },
  { label: 'Lighter than', part: 'luma', field: 'min', range: keys.luma.min, ...share },
  { label: 'Soft light', part: 'luma', field: 'softness', range: keys.luma.softness, ...share },
];

/**
 * One name for every 30 degrees, beginning at 0. The same name may stand for several places.
 */
const names = ['Red', 'Orange', 'Yellow', 'Green', 'Green', 'Teal', 'Blue', 'Blue', 'Blue', 'Purple', 'Pink', 'Pink'];
/**
 * A reach of 180 to either side covers the whole circle, so no single name fits. Otherwise the
 * nearest step counts: 100 degrees gives place 3, Green, and 350 rounds to 12, which wraps to 0,
 * Red.
 */
const nameOf = ({ key: { hue } }: SecondaryCorrection) =>
  hue.range >= 180 ? 'Every colour' : names[Math.round(hue.center / 30) % names.length]!;
/**
 * A newly picked colour starts with this, so the picture does not change until a slider is moved.
 */
const untouched: SecondaryCorrection['correction'] = { hueShift: 0, saturation: 0, luma: 0, temperature: 0, tint: 0 };

interface OneColourProps {
  look: Grade;
  still: ImageData | undefined;
  disabled: boolean;
}

/** Changes some colours and leaves the others: by curves over the rainbow, and by colours that are picked from the frame. */
export function OneColour({ look, still, disabled }: OneColourProps) {
  const { grade, saved } = look;
  // One place at most, so opening a correction closes the one that was open.
  const [opened, setOpened] = useState<number>();
  /** For which correction a colour is being picked; the place behind the last one is a new one. */
  const [picking, setPicking] = useState<number>();
  const all = saved.secondaries;
  const withAll = (secondaries: SecondaryCorrection[]) => ({ ...saved, secondaries });
  // Corrections plus the hue curves that have points. The summary falls back to this number only
  // when there are no corrections to name.
  const count = all.length + Object.values(saved.hueCurves).filter(({ length }) => length > 0).length;

  function pick(key: SecondaryCorrection['key']) {
    // The picker is rendered only while `picking` is set, so there is a place here.
    const at = picking!;
    trackPanelControl('button', 'Pick a colour');
    const own = all[at] ?? { enabled: true, correction: untouched };
    // A place within the list replaces just the key and keeps the switch and the sliders of that
    // correction; the place behind the last one appends. With two corrections, 0 and 1 replace and
    // 2 adds a third.
    void look.commit(withAll(at < all.length ? all.with(at, { ...own, key }) : [...all, { ...own, key }]));
    setPicking(undefined);
    // Opens the picked correction, also when it has just been added, as its place is the one that
    // was being picked for.
    setOpened(at);
  }

  // The rows follow the previewed list, which may hold a correction that the saved one lacks; such
  // a row uses its shown state as the saved one. Without a still there is nothing to pick from, so
  // both ways to the picker are disabled.
  return (
    <FoldingSection
      title="One colour only"
      defaultCollapsed
      summary={all.length > 0 ? all.map(nameOf).join(', ') : count > 0 ? `${count} set` : 'None'}
    >
      <HueCurves look={look} disabled={disabled} />
      {grade.secondaries.map((secondary, at) => (
        <Correction
          key={at}
          secondary={secondary}
          saved={all[at] ?? secondary}
          disabled={disabled}
          isOpen={opened === at}
          onOpen={() => setOpened(opened === at ? undefined : at)}
          onPick={still && (() => setPicking(at))}
          onShow={(next) => look.show(withAll(all.with(at, next)))}
          onCommit={(next) => void look.commit(withAll(next ? all.with(at, next) : all.toSpliced(at, 1)))}
        />
      ))}
      {still && picking !== undefined ? (
        <ColourPick still={still} grade={saved} onPick={pick} onCancel={() => setPicking(undefined)} />
      ) : (
        <button
          type="button"
          disabled={disabled || !still}
          className="-ml-1.5 flex h-tool items-center gap-1.5 rounded-control px-1.5 hover:bg-hover disabled:bg-transparent disabled:text-ink-off"
          onClick={() => setPicking(all.length)}
        >
          <Icon name="colorPicker" size={14} /> Pick a colour to change
        </button>
      )}
    </FoldingSection>
  );
}

interface CorrectionProps {
  secondary: SecondaryCorrection;
  /**
   * The base for edits and for the marks of changed values, while `secondary` supplies the numbers
   * shown during a preview.
   */
  saved: SecondaryCorrection;
  disabled: boolean;
  isOpen: boolean;
  onOpen: () => void;
  /**
   * Undefined while there is no frame to pick from, which disables the button.
   */
  onPick: (() => void) | undefined;
  onShow: (next: SecondaryCorrection) => void;
  /** Undefined removes it. */
  onCommit: (next: SecondaryCorrection | undefined) => void;
}

function Correction({ secondary, saved, disabled, isOpen, onOpen, onPick, onShow, onCommit }: CorrectionProps) {
  const { hue, saturation, luma } = secondary.key;
  const name = nameOf(secondary);
  const row = ({ label, part, field, range, unit, usual }: Field) => {
    // Shares are stored from 0 to 1 and shown in percent, degrees are the same in both: 25 on a
    // share slider is stored as 0.25, 25 degrees as 25.
    const per = unit === '%' ? 100 : 1;
    const valueIn = (one: SecondaryCorrection) =>
      (part === 'correction' ? one.correction : one.key[part])[field as never] as number;
    // Copies down to the one changed number, so the saved correction is not altered and its other
    // fields carry over. The value comes in slider units and is divided back here.
    const withValue = (value: number): SecondaryCorrection =>
      part === 'correction'
        ? { ...saved, correction: { ...saved.correction, [field]: value / per } }
        : { ...saved, key: { ...saved.key, [part]: { ...saved.key[part], [field]: value / per } } };
    const [min, max] = [range.min * per, range.max * per];
    // Compared in stored units and with a small tolerance, so a rounding error does not mark a
    // field as changed.
    const own = Math.abs(valueIn(saved) - usual) > 0.0001;
    // The name and the set mark are there for `Addable`, which gets the limits as whole objects;
    // the changes use just the slider. A reset multiplies `usual` by `per` because `withValue`
    // divides again: 1 becomes 100 and then 1.
    return {
      name: label,
      isSet: own,
      row: (
        <FlatSlider
          key={label}
          label={label}
          unit={unit}
          min={min}
          max={max}
          limits={{ min, max }}
          centerTick={min < 0}
          value={Math.round(valueIn(secondary) * per)}
          own={own}
          disabled={disabled || !saved.enabled}
          onPreview={(value) => onShow(withValue(value))}
          onCommit={(value) => onCommit(withValue(value))}
          onReset={() => onCommit(withValue(usual * per))}
        />
      ),
    };
  };
  // The dot shows the middle of the key: a saturation from 0.2 to 0.6 gives 0.8 times 50, so 40%.
  // When the key covers every hue it is grey, as its centre then says nothing. Switching a
  // correction off disables its sliders but keeps their values.
  return (
    <div className="group/correction">
      <div className="flex min-h-7 items-center gap-2">
        <Switch
          label={name}
          checked={saved.enabled}
          disabled={disabled}
          onTrack={() => trackPanelControl('toggle', 'secondary')}
          onCommit={(enabled) => onCommit({ ...saved, enabled })}
        />
        <button
          type="button"
          aria-expanded={isOpen}
          className="flex h-tool min-w-0 flex-1 items-center gap-2 rounded-control text-left"
          onClick={onOpen}
        >
          <i
            className="size-[13px] flex-none rounded-full inset-ring inset-ring-line-control"
            style={{
              background: `hsl(${hue.center} ${hue.range >= 180 ? 0 : (saturation.min + saturation.max) * 50}% ${(luma.min + luma.max) * 50}%)`,
            }}
          />
          <span className={saved.enabled ? 'truncate font-strong' : 'truncate text-ink-3'}>{name}</span>
        </button>
        <IconButton size="mini" label="Pick another colour" disabled={disabled || !onPick} onClick={onPick}>
          <Icon name="colorPicker" size={13} />
        </IconButton>
        <IconButton
          size="mini"
          label={`Remove ${name}`}
          disabled={disabled}
          onClick={() => {
            trackPanelControl('button', 'Remove secondary');
            onCommit(undefined);
          }}
        >
          <Icon name="close" size={13} />
        </IconButton>
      </div>
      {isOpen && (
        <>
          {changes.map((field) => row(field).row)}
          <p className="mt-1 text-ink-3">Only where the picture is</p>
          <Addable disabled={disabled} rows={limits.map(row)} />
        </>
      )}
    </div>
  );
}
