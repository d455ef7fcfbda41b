/*
 * Shows whether an animation goes straight or along an arc, and changes that. The first control
 * adds or removes the arc; while there is one, a second row sets its bend and whether the thing
 * turns along it. Nothing is kept here: the values are read from the animation passed in, and
 * changes go out through the film's animation edits.
 */
import { Checkbox } from '@vantora/kit/controls/Checkbox.tsx';
import { NumberField } from '@vantora/kit/controls/NumberField.tsx';
import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import type { LayerAnimation } from '../../studio/animation/layerAnimations.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useChosen } from '../chosen.ts';
import { FlatSegmented } from '../rows/FlatSegmented.tsx';
import { trackPanelControl } from '../trackPanelControl.ts';

const ways = [
  { value: 'straight', label: 'Straight' },
  { value: 'curved', label: 'Curved' },
] as const;

/** The way of an animation that goes from place to place. */
export function PathRows({ animation, disabled }: { animation: LayerAnimation; disabled: boolean }) {
  const { animation: edits } = useFilm();
  const { selection } = useChosen();
  const { id, method, path, values } = animation;
  // An animation with a path gets its rows in any case. Without one it must change x or y, and
  // must not be a set, which jumps and has no way between two places.
  if (!path && (method === 'set' || !values.some((name) => name === 'x' || name === 'y'))) return null;
  // A segment with a control point of its own counts as null. Bends of 1 and 1 leave one entry,
  // and the field shows 1; bends of 1 and 2 leave two, and the field gets null. A typed number
  // goes to every segment alike.
  const bends = new Set(path?.segments.map(({ cp1, curviness }) => (cp1 ? null : curviness)));
  return (
    <>
      <FlatSegmented
        label="Goes"
        own
        options={ways}
        value={path ? 'curved' : 'straight'}
        disabled={disabled}
        onChange={(way) => void (way === 'curved' ? edits.enableArcPath : edits.removeArcPath)(selection, id)}
      />
      {path && (
        <PropertyRow name="Bend" own>
          <NumberField
            label="Bend"
            showLabel={false}
            step={0.1}
            min={0}
            max={3}
            className="w-[72px]"
            value={bends.size === 1 ? [...bends][0]! : null}
            disabled={disabled}
            onCommit={(curviness) =>
              void edits.updateArcPath(selection, animation, { segments: path.segments.map(() => ({ curviness })) })
            }
          />
          <Checkbox
            checked={path.autoRotate !== false}
            disabled={disabled}
            onChange={(autoRotate) => {
              // The box is ticked for any autoRotate but false, so a path that does not say false
              // shows as turning.
              trackPanelControl('toggle', 'Turns along');
              void edits.updateArcPath(selection, animation, { autoRotate });
            }}
          >
            Turns along
          </Checkbox>
        </PropertyRow>
      )}
    </>
  );
}
