/*
 * Lets a grade draw with a fixed set of colours, picked from the presets or mixed by hand. The
 * rows hold no state: they read the palette that is seen now from `look.grade` and hand each
 * change back through `look`. Dragging a colour calls `look.show`, which only tries it out, and
 * closing that row commits it. The select and the slider commit at once.
 */
import { VNA_COLOR_GRADING_PALETTES as palettes } from '@vantora/core/grading/gradingPresets.data.ts';
import { FlatColor } from '../rows/FlatColor.tsx';
import { FlatSelect } from '../rows/FlatSelect.tsx';
import { FlatSlider } from '../rows/FlatSlider.tsx';
import type { Grade } from './useGrade.ts';

/**
 * Two is the least because the ends have roles of their own, the darkest and the lightest.
 */
const [FEWEST, MOST] = [2, 6];

/**
 * Compares whole lists in their order, so the same colours in another order are 'own'. Only the
 * given colours are lower-cased; a preset is found only if its own are written that way.
 */
const idOf = (colors: readonly string[]) =>
  Object.keys(palettes).find((id) => palettes[id]!.colors.join() === colors.join().toLowerCase()) ?? 'own';

/** The lightest stays the lightest. */
const withCount = (colors: readonly string[], count: number) => [
  ...colors.slice(0, count - 1),
  ...Array.from({ length: Math.max(1, count - colors.length + 1) }, () => colors.at(-1)!),
];

/** With which colours dots, dither and few tones draw, from dark to light. */
export function PaletteRows({ look, disabled }: { look: Grade; disabled: boolean }) {
  const { grade, saved } = look;
  const colors = grade.palette;
  const id = colors ? idOf(colors) : 'none';
  // Builds on `saved`, not on `grade`, so that nothing else being tried out is written along with
  // the palette. Null gives the picture its own colours back.
  const save = (palette: string[] | null) => void look.commit({ ...saved, palette });
  return (
    <>
      <FlatSelect
        label="Palette"
        value={id}
        own={colors !== null}
        disabled={disabled}
        options={[
          { value: 'none', label: 'The picture’s own' },
          ...Object.entries(palettes).map(([value, { label }]) => ({ value, label })),
          ...(id === 'own' ? [{ value: 'own', label: 'Your own' }] : []),
        ]}
        onChange={(chosen) => chosen !== 'own' && save(palettes[chosen]?.colors ?? null)}
        onReset={() => save(null)}
      />
      {colors && (
        <FlatSlider
          label="Colours"
          min={FEWEST}
          max={MOST}
          limits={{ min: FEWEST, max: MOST }}
          value={colors.length}
          own
          disabled={disabled}
          onCommit={(count) => save(withCount(colors, count))}
        />
      )}
      {colors?.map((color, at) => (
        <FlatColor
          key={at}
          label={at === 0 ? 'Darkest' : at === colors.length - 1 ? 'Lightest' : `Colour ${at + 1}`}
          value={color}
          own
          disabled={disabled}
          onChange={(chosen) => look.show({ ...saved, palette: colors.with(at, chosen) })}
          onClose={() => colors !== saved.palette && save(colors)}
        />
      ))}
    </>
  );
}
