/*
 * Shows an ease as a drawn curve and lets it be changed by mode, by preset, by a spring's bounce
 * or by dragging two handles. The ease is one string throughout: how it begins decides the mode,
 * and the mode decides the presets and the controls. A change leaves through `onChange` and shows
 * as chosen once the owner passes the new string back in. The handles keep a state of their own
 * while they are dragged, and their `key` is the ease, so a new ease mounts them afresh.
 */
import { easeCurveOf } from '@vantora/core/gsap/eases.ts';
import { followPointer } from '@vantora/kit/controls/followPointer.ts';
import { NumberField } from '@vantora/kit/controls/NumberField.tsx';
import { readNumber } from '@vantora/kit/controls/numberText.ts';
import { Segmented } from '@vantora/kit/controls/Segmented.tsx';
import { useState, type KeyboardEvent, type PointerEvent } from 'react';
import { readRunEase } from '../../studio/animation/runEase.ts';
import { easeModes, easePresets, type EaseMode, type Handles } from './eases.data.ts';

interface EaseEditorProps {
  title: string;
  ease: string;
  onChange: (ease: string) => void;
}

/**
 * What begins with neither word counts as a curve. That includes `hold`, which the editor
 * therefore tests for by itself, as it gets no handles.
 */
const modeOf = (ease: string): EaseMode =>
  ease.startsWith('spring') ? 'spring' : ease.startsWith('wiggle') ? 'wiggle' : 'curve';

/** How far the way has come after each part of its time, as a path in a box 1 wide and 1 high. */
export function curvePath(ease: string, steps = 48): string {
  // `readRunEase` answers for an ease that `easeCurveOf` has no curve for. One place more than
  // `steps` is taken, so that both ends are in the path, and the height is turned over because SVG
  // counts downwards. An even ease in 2 steps gives M0.000 1.000L0.500 0.500L1.000 0.000.
  const progress = easeCurveOf(ease) ?? readRunEase(ease).progress;
  const places = Array.from({ length: steps + 1 }, (_, at) => {
    const time = at / steps;
    return `${time.toFixed(3)} ${(1 - progress(time)).toFixed(3)}`;
  });
  return `M${places.join('L')}`;
}

/** How a layer comes from one keyframe to the next. */
export function EaseEditor({ title, ease, onChange }: EaseEditorProps) {
  const mode = modeOf(ease);
  const presets = easePresets.filter((preset) => preset.mode === mode);
  // The one preset that Tab stops at. A curve bent by hand matches none, so the first stands in;
  // otherwise the group could not be reached with the keyboard.
  const reachable = presets.find((preset) => preset.ease === ease) ?? presets[0];
  // `spring(0.35)` gives 0.35. Without a number in brackets this is NaN, and the field is then
  // given null.
  const bounce = Number(/^spring\(([\d.]+)\)$/.exec(ease)?.[1]);
  return (
    <div className="flex w-[276px] flex-col gap-2.5">
      <b className="font-title">{title}</b>
      {mode === 'curve' && ease !== 'hold' ? (
        <CurveHandles key={ease} ease={ease} onChange={onChange} />
      ) : (
        <svg viewBox="-0.02 -0.35 1.04 1.7" preserveAspectRatio="none" className="h-[118px] w-full" aria-hidden>
          <path d={curvePath(ease, 120)} className="fill-none stroke-ink stroke-2" vectorEffect="non-scaling-stroke" />
        </svg>
      )}
      <Segmented
        label="Ease editor mode"
        value={mode}
        options={Object.entries(easeModes).map(([value, { label }]) => ({
          value: value as EaseMode,
          label,
          'data-ease-mode': value,
        }))}
        onChange={(next) => next !== mode && onChange(easeModes[next].usual)}
      />
      <div role="radiogroup" aria-label="Eases" className="grid grid-cols-4 gap-1" onKeyDown={rove}>
        {presets.map((preset) => (
          <button
            key={preset.ease}
            type="button"
            role="radio"
            aria-checked={preset.ease === ease}
            tabIndex={preset === reachable ? 0 : -1}
            title={preset.label}
            data-ease-preset-id={preset.ease}
            className="flex flex-col items-center gap-1 rounded-control px-1 py-1.5 text-micro text-ink-2 hover:bg-hover aria-checked:bg-chosen aria-checked:text-ink"
            onClick={() => onChange(preset.ease)}
          >
            <svg viewBox="-0.05 -0.3 1.1 1.6" width="28" height="20" aria-hidden>
              <path
                d={curvePath(preset.ease, 32)}
                className="fill-none stroke-current stroke-[1.5]"
                vectorEffect="non-scaling-stroke"
              />
            </svg>
            <span className="w-full truncate text-center">{preset.label}</span>
          </button>
        ))}
      </div>
      {mode === 'spring' && (
        <div className="flex items-center justify-between text-ink-2">
          <span aria-hidden>Bounce</span>
          <NumberField
            label="Spring bounce"
            showLabel={false}
            value={Number.isFinite(bounce) ? bounce : null}
            form={bounceForm}
            min={0}
            max={1}
            step={0.01}
            onCommit={(value) => onChange(`spring(${Math.round(value * 100) / 100})`)}
            className="w-16"
          />
        </div>
      )}
    </div>
  );
}

/** No spring has another bounce, so the field then shows again what it had. */
const bounceForm = {
  write: String,
  // Refuses what is out of range instead of moving it to the nearest end: 1 passes, 1.2 gives
  // null.
  read(text: string) {
    const typed = readNumber(text);
    return typed !== null && typed >= 0 && typed <= 1 ? typed : null;
  },
};

/** The arrows go from one to the next; Enter or Space takes it. */
function rove({ currentTarget, key }: KeyboardEvent<HTMLElement>): void {
  // Up and down go by 4 because the grid has four columns; the two must change together. From the
  // second preset, the down arrow goes to the sixth. A step past either end finds no button, and
  // the focus stays.
  const step = { ArrowRight: 1, ArrowLeft: -1, ArrowDown: 4, ArrowUp: -4 }[key];
  const all = [...currentTarget.querySelectorAll('button')];
  if (step !== undefined) all[all.indexOf(document.activeElement as HTMLButtonElement) + step]?.focus();
}

/** The share of the box in which a curve may run above and below its two ends. */
const ROOM = 0.25;

/**
 * Handles are x and y of the first, then x and y of the second. Numbers written in the ease come
 * first, then those of a preset with the same ease, then a plain slow start and end.
 */
function handlesOf(ease: string): Handles {
  const own = /^cubic-bezier\(([^()]+)\)$/.exec(ease)?.[1]?.split(',').map(Number);
  return (
    (own as Handles | undefined) ?? easePresets.find((preset) => preset.ease === ease)?.handles ?? [0.4, 0, 0.6, 1]
  );
}

/** A curve that is bent by its two handles. */
function CurveHandles({ ease, onChange }: Pick<EaseEditorProps, 'ease' | 'onChange'>) {
  const [handles, setHandles] = useState<Handles>(() => handlesOf(ease));
  // Until a handle moves, the ease itself is drawn and not the curve of its handles, since the two
  // need not be the same for a named ease.
  const [isBent, setBent] = useState(false);
  const shown = isBent ? `cubic-bezier(${handles.join(', ')})` : ease;

  function bend(press: PointerEvent<HTMLElement>, at: 0 | 2) {
    // Measured once, at the press, so the places of the whole drag refer to the same box.
    const box = press.currentTarget.parentElement!.getBoundingClientRect();
    let now = handles;
    followPointer(press, {
      onMove(_, { clientX, clientY }) {
        const x = Math.min(1, Math.max(0, (clientX - box.left) / box.width));
        // The box shows 1.5 in height, from 1.25 at its top to -0.25 at its bottom. A pointer
        // halfway down gives 1.25 - 0.5 * 1.5 = 0.5.
        const y = 1 + ROOM - ((clientY - box.top) / box.height) * (1 + 2 * ROOM);
        const to = [x, Math.min(1 + ROOM, Math.max(-ROOM, y))].map((value) => Math.round(value * 100) / 100);
        // `at` is 0 or 2, where the handle's pair begins. `with` makes a new array, so `handles`
        // stays what it was at the press and can be compared at the end.
        now = now.with(at, to[0]!).with(at + 1, to[1]!) as unknown as Handles;
        setHandles(now);
        setBent(true);
      },
      onEnd(kept) {
        // After a kept drag the bent curve stays drawn until the new ease arrives and replaces
        // this component.
        if (kept && now !== handles) onChange(`cubic-bezier(${now.join(', ')})`);
        else setBent(false);
      },
    });
  }

  // The way back from the sum in `bend`: 1.25 becomes 0%, 0.5 becomes 50% and -0.25 becomes 100%.
  // Both must use the same `ROOM`, or a handle would not stay under the pointer.
  const top = (y: number) => `${((1 + ROOM - y) / (1 + 2 * ROOM)) * 100}%`;
  const [x1, y1, x2, y2] = handles;
  return (
    <div className="relative h-[118px] touch-none">
      <svg
        viewBox={`0 ${-ROOM} 1 ${1 + 2 * ROOM}`}
        preserveAspectRatio="none"
        className="absolute inset-0 size-full overflow-visible fill-none"
        aria-hidden
      >
        <path d="M0 0H1M0 1H1" className="stroke-line" vectorEffect="non-scaling-stroke" />
        <path
          d={`M0 1L${x1} ${1 - y1}M1 0L${x2} ${1 - y2}`}
          className="stroke-line-strong"
          vectorEffect="non-scaling-stroke"
        />
        <path d={curvePath(shown)} className="stroke-ink stroke-2" vectorEffect="non-scaling-stroke" />
      </svg>
      {([0, 2] as const).map((at) => (
        <i
          key={at}
          data-ease-handle={at / 2}
          className="absolute size-[11px] -translate-1/2 cursor-grab rounded-full bg-ink ring-2 ring-raised"
          style={{ left: `${handles[at] * 100}%`, top: top(handles[at + 1]!) }}
          onPointerDown={(press) => bend(press, at)}
        />
      ))}
    </div>
  );
}
