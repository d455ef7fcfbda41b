/*
 * Shows and edits how the chosen thing lies at the present moment: its place, measures, opacity,
 * scale and turns. All numbers come from useMotion, which gives the script's values, the box in
 * the film and the thing's own size. Previews go out as live properties, while commits take
 * different ways: an offset for the position, a box size for the measures, and animated properties
 * for the rest. The keyframe marks get the script's values unrounded, so a new keyframe holds what
 * is really there.
 */
import { NumberField } from '@vantora/kit/controls/NumberField.tsx';
import { FoldingSection } from '@vantora/kit/inspector/FoldingSection.tsx';
import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import { useFilm } from '../../studio/FilmContext.ts';
import { useChosen } from '../chosen.ts';
import { Addable } from '../rows/Addable.tsx';
import { FlatSlider } from '../rows/FlatSlider.tsx';
import { cubeFaces } from './cubeFaces.ts';
import { KeyframeMark } from './KeyframeMark.tsx';
import { useMotion } from './useMotion.ts';

/** How far away something is seen from that is turned in space for the first time. Pixels. */
const USUAL_PERSPECTIVE = 1_200;

/**
 * One decimal, for display: 12.34 is shown as 12.3.
 */
const rounded = (value: number) => Math.round(value * 10) / 10;

/** Where it lies in the picture, and how it is seen there: at this moment, whatever moves it. */
export function PlaceSection() {
  const { edits } = useFilm();
  const { selection, refused } = useChosen();
  const motion = useMotion();
  // There is no motion until the preview has answered for the first time. Until then the section
  // keeps its title and has no fields.
  if (!motion) return <FoldingSection title="Place">{null}</FoldingSection>;

  const { values, box, size } = motion;
  const disabled = refused !== null;
  // What nothing changes is missing from values, so each property falls back on the value that has
  // no effect. Opacity takes the computed style first, since a style sheet can set it without any
  // script.
  const { rotation = 0, scale = 1, opacity = Number(selection.computedStyles.opacity ?? 1), x = 0, y = 0 } = values;
  const { rotationX = 0, rotationY = 0, z = 0, transformPerspective = 0 } = values;
  const set = (property: string, value: number) => void edits.onCommitAnimatedProperty(selection, property, value);
  const setOpacity = (percent: number) => set('opacity', percent / 100);
  const mark = (label: string, now: Record<string, number>) => (
    <KeyframeMark label={label} motion={motion} values={now} />
  );

  /** Typed is a place in the film; written is how far that is from here. */
  const place = (axis: 'x' | 'y') => ({
    className: 'flex-1',
    disabled: disabled || !selection.capabilities.canApplyManualOffset,
    value: rounded(box[axis]),
    // A preview sets the script's own x or y, so the wanted place is turned into one. With x at 50
    // and the box at 200, typing 230 previews x as 50 + 230 - 200 = 80.
    onPreview: (to: number) => edits.onLivePreviewProps({ [axis]: (axis === 'x' ? x : y) + to - box[axis] }),
    // The commit takes a distance, with 0 for the other axis. It is counted from the rounded
    // number in the field: with the box at 200.04 the field shows 200, and entering 200 again
    // moves nothing.
    onCommit: (to: number) =>
      void edits.handleDomPathOffsetCommit(selection, { x: 0, y: 0, [axis]: to - rounded(box[axis]) }),
  });
  /** Typed is its own size; a hand on the picture pulls it by pixels of the film. */
  const side = (name: 'width' | 'height') => ({
    className: 'flex-1',
    min: 1,
    disabled: disabled || !selection.capabilities.canApplyManualSize,
    value: rounded(size[name]),
    onCommit: (to: number) => {
      // Without a turn the box is the thing's size times its scale, so their ratio is the scale in
      // effect: 300 over 200 gives 1.5, and a typed width of 240 is committed as 360. A turned
      // thing has a wider box than its own sides, so there the script's scale is used; so it is
      // for a size of 0, which cannot be divided by.
      const grown = rotation === 0 && size[name] > 0 ? Math.round((box[name] / size[name]) * 100) / 100 : scale;
      void edits.handleDomBoxSizeCommit(selection, { [name]: to * grown });
    },
  });
  // A turn about X or Y, or a depth, needs a perspective to look like space. The first value other
  // than 0 brings one along in the same commit: 30 for X gives rotationX 30 and
  // transformPerspective 1200. A perspective that is already there is left alone.
  const inSpace = (property: 'rotationX' | 'rotationY' | 'z', value: number) =>
    void edits.onCommitAnimatedProperties(selection, {
      [property]: value,
      ...(transformPerspective === 0 && value !== 0 && { transformPerspective: USUAL_PERSPECTIVE }),
    });

  // The script counts opacity and scale as fractions and the fields as percent, hence the division
  // by 100 on the way out. Opacity counts as the thing's own below 0.995, just where the rounded
  // percent falls under 100. In the last row the cube's z is the flat turn, while the field Z is
  // the depth.
  return (
    <FoldingSection title="Place">
      <PropertyRow name="Position" own mark={mark('Position', { x, y })}>
        <NumberField label="X" {...place('x')} />
        <NumberField label="Y" {...place('y')} />
      </PropertyRow>
      <PropertyRow name="Measures" own={'width' in selection.inlineStyles || 'height' in selection.inlineStyles}>
        <NumberField label="W" {...side('width')} />
        <NumberField label="H" {...side('height')} />
      </PropertyRow>
      <FlatSlider
        label="Opacity"
        unit="%"
        min={0}
        max={100}
        value={Math.round(opacity * 100)}
        own={opacity < 0.995}
        mark={mark('Opacity', { opacity })}
        disabled={disabled}
        onPreview={(percent) => edits.onLivePreviewProps({ opacity: percent / 100 })}
        onCommit={setOpacity}
        onReset={() => setOpacity(100)}
      />
      <PropertyRow name="Turn" own={rotation !== 0 || scale !== 1} mark={mark('Turn', { rotation, scale })}>
        <NumberField
          label="Turn"
          showLabel={false}
          unit="°"
          className="w-[52px]"
          value={rounded(rotation)}
          disabled={disabled || !selection.capabilities.canApplyManualRotation}
          onPreview={(angle) => edits.onLivePreviewProps({ rotation: angle })}
          onCommit={(angle) => set('rotation', angle)}
        />
        <NumberField
          label="Scale"
          unit="%"
          min={1}
          className="ml-auto"
          value={Math.round(scale * 100)}
          disabled={disabled}
          onPreview={(percent) => edits.onLivePreviewProps({ scale: percent / 100 })}
          onCommit={(percent) => set('scale', percent / 100)}
        />
      </PropertyRow>
      <Addable
        disabled={disabled}
        rows={[
          {
            name: 'Turn in space',
            isSet: rotationX !== 0 || rotationY !== 0 || z !== 0,
            row: (
              <PropertyRow name="In space" own={rotationX !== 0 || rotationY !== 0 || z !== 0}>
                <Cube x={rotationX} y={rotationY} z={rotation} />
                {(
                  [
                    ['X', 'rotationX', rotationX, '°'],
                    ['Y', 'rotationY', rotationY, '°'],
                    ['Z', 'z', z, ''],
                  ] as const
                ).map(([label, property, value, unit]) => (
                  <NumberField
                    key={property}
                    label={label}
                    unit={unit}
                    className="flex-1"
                    value={rounded(value)}
                    disabled={disabled}
                    onCommit={(next) => inSpace(property, next)}
                  />
                ))}
              </PropertyRow>
            ),
          },
        ]}
      />
    </FoldingSection>
  );
}

/**
 * The polygons are painted in the order they come, farthest first, so nearer faces cover those
 * behind. With radius 6 and the default perspective no corner gets farther than about 11.5 from
 * the centre, so the cube stays inside the 28 by 28 square at any turn.
 */
const Cube = (angles: Record<'x' | 'y' | 'z', number>) => (
  <svg viewBox="0 0 28 28" width="28" height="28" className="-my-1 flex-none text-ink-2" aria-hidden>
    {cubeFaces(angles, { centerX: 14, centerY: 14, radius: 6 }).map(({ id, points, shade }) => (
      <polygon key={id} points={points} className="fill-current stroke-ground" opacity={shade} />
    ))}
  </svg>
);
