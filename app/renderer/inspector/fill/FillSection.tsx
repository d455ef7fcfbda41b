/*
 * Edits what lies behind the chosen element, either one colour or a gradient. The styles that are
 * read, with those being tried out laid over them, are parsed into a gradient or none, and this
 * decides which editor is seen. Changes go back as CSS text through `useLooks`: shown while they
 * are previewed, and written on a commit or at rest. The section keeps no state of its own.
 */
import { parseCssColor } from '@vantora/kit/colour/cssColour.ts';
import { FoldingSection } from '@vantora/kit/inspector/FoldingSection.tsx';
import { useLooks } from '../../stage/useLooks.ts';
import { useStyles } from '../../stage/useStyles.ts';
import { useChosen } from '../chosen.ts';
import { FlatColor } from '../rows/FlatColor.tsx';
import { FlatSegmented } from '../rows/FlatSegmented.tsx';
import { formatGradient, normalizeGradientStops, parseGradient, type GradientValue } from './gradient.ts';
import { GradientEditor } from './GradientEditor.tsx';

type Kind = 'plain' | GradientValue['kind'];

const kinds: { value: Kind; label: string }[] = [
  { value: 'plain', label: 'Plain' },
  { value: 'linear', label: 'Line' },
  { value: 'radial', label: 'Round' },
  { value: 'conic', label: 'Sweep' },
];
/** Pictures fill themselves. */
const FULL = new Set(['img', 'video', 'canvas', 'svg', 'iframe']);

/** What lies behind it: a colour, or several that run into one another. */
export function FillSection() {
  const { selection, refused } = useChosen();
  const looks = useLooks(selection);
  // What is tried out comes last and so wins, which lets the controls follow a value that is not
  // yet written.
  const styles: Readonly<Record<string, string | undefined>> = {
    ...useStyles(selection, 'background-color background-image'),
    ...looks.tried,
  };
  // Must stay below the hooks, which React needs to be called in the same order each time, also
  // when the selection moves to a picture.
  if (FULL.has(selection.tagName)) return null;
  const color = styles['background-color'] ?? 'transparent';
  const gradient = parseGradient(styles['background-image']);
  /** A picture, or several things over one another: shown as they are until another kind is chosen. */
  const isOther = !gradient && (styles['background-image'] || 'none') !== 'none';
  // Undefined marks no kind as chosen, though the colour row still appears, as there is no
  // gradient to edit.
  const kind = gradient?.kind ?? (isOther ? undefined : 'plain');
  const disabled = refused !== null;
  // A colour that cannot be parsed does not count as clear, so it is treated as a fill.
  const isClear = parseCssColor(color)?.alpha === 0;
  const written = (value: GradientValue) => ({ 'background-image': formatGradient(value) });

  function choose(next: Kind) {
    // Takes away only the image; the background colour is not touched and shows again.
    if (next === 'plain') return looks.write({ 'background-image': 'none' });
    // It begins with the colour that is there.
    const stops = isClear ? [] : [{ color }, { color: 'rgba(255, 255, 255, 0.04)' }];
    // Used only where there is no gradient yet. With a visible colour the first stop is that
    // colour and the second a faint white; with a clear one the list is empty and
    // `normalizeGradientStops` settles the stops.
    const first: GradientValue = {
      kind: next,
      repeating: false,
      angle: next === 'conic' ? 0 : 180,
      centerX: 50,
      centerY: 50,
      shape: 'ellipse',
      radialSize: 'farthest-corner',
      stops: normalizeGradientStops(stops),
    };
    // From one gradient to another only the kind changes, so stops, angle and centre outlast a
    // switch from line to round and back.
    return looks.write(written(gradient ? { ...gradient, kind: next } : first));
  }

  // The summary asks for `isOther` first: only then is `kind` undefined, and the search through
  // `kinds` would find nothing.
  return (
    <FoldingSection
      title="Fill"
      defaultCollapsed={isClear && !gradient}
      summary={isOther ? 'Custom' : isClear && !gradient ? 'None' : kinds.find(({ value }) => value === kind)!.label}
    >
      <FlatSegmented
        label="Kind"
        value={kind}
        options={kinds}
        own={kind !== 'plain'}
        disabled={disabled}
        onChange={choose}
      />
      {gradient ? (
        <GradientEditor
          value={gradient}
          disabled={disabled}
          onPreview={(value) => looks.show('background-image', formatGradient(value))}
          onCommit={(value) => looks.write(written(value))}
          onRest={(value) => looks.writeAtRest('background-image', formatGradient(value))}
        />
      ) : (
        <FlatColor
          label="Colour"
          value={color}
          own={!isClear}
          disabled={disabled}
          onChange={(chosen) => looks.writeAtRest('background-color', chosen)}
          onReset={() => looks.write({ 'background-color': 'transparent' })}
        />
      )}
    </FoldingSection>
  );
}
