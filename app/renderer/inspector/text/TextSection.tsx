/*
 * Builds the rows for font, size, weight, spacing, alignment and colour of the chosen element. The
 * styles, overlaid with values being tried, go through `readTextStyle`, whose result feeds the
 * controls. Sliders and number fields preview with `looks.show` and commit with `looks.write`; the
 * pickers write at once, the colour through `writeAtRest`. Resets write an empty string, which
 * takes the inline declaration away so that the inherited or stylesheet value applies again.
 */
import { NumberField } from '@vantora/kit/controls/NumberField.tsx';
import { FoldingSection } from '@vantora/kit/inspector/FoldingSection.tsx';
import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import { FontField } from '../../stage/FontField.tsx';
import { textSides, weightOptions } from '../../stage/textOptions.tsx';
import { useLooks } from '../../stage/useLooks.ts';
import { useStyles } from '../../stage/useStyles.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { readTextStyle } from '../../studio/layers/textStyle.ts';
import { useChosen } from '../chosen.ts';
import { FlatColor } from '../rows/FlatColor.tsx';
import { FlatSegmented } from '../rows/FlatSegmented.tsx';
import { FlatSelect } from '../rows/FlatSelect.tsx';
import { FlatSlider } from '../rows/FlatSlider.tsx';

const NAMES = 'font-family font-size font-weight line-height letter-spacing text-align color';

/** Beyond these it is typed. */
const SIZES = { min: 8, max: 320 };

/** How its words are set. */
export function TextSection() {
  const { picture } = useFilm();
  const { selection, refused } = useChosen();
  const looks = useLooks(selection);
  const styles = useStyles(selection, NAMES);
  // Tried values come last and win, so the size used to work out the letter spacing below is the
  // one being dragged.
  const { family, size, weight, weights, align, lineHeight, letterSpacing, color } = readTextStyle(
    { ...styles, ...looks.tried },
    picture.pageKnown(),
  );
  const disabled = refused !== null;
  // Asks whether the property is present among the inline styles, whatever its value. A font size
  // that comes from a stylesheet is shown but not marked as the element's own.
  const isOwn = (name: string) => name in selection.inlineStyles;
  // Spacing is shown in per cent of the font size. Letter spacing of 2 at size 40 shows as 5% and
  // is written as 0.05em, so it scales when the size changes; a size of 0 shows 0 instead of
  // dividing by it. Line height is written without a unit, 120% as "1.2", and a null one is handed
  // on as null rather than as a number. A committed size is at least 1px.
  return (
    <FoldingSection title="Text">
      <PropertyRow name="Font" own={isOwn('font-family')}>
        <FontField
          selection={selection}
          family={family}
          disabled={disabled}
          wide
          onPick={(chosen) => looks.write({ 'font-family': chosen })}
        />
      </PropertyRow>
      <FlatSlider
        {...SIZES}
        label="Size"
        value={size}
        own={isOwn('font-size')}
        disabled={disabled}
        onPreview={(wanted) => looks.show('font-size', `${wanted}px`)}
        onCommit={(wanted) => looks.write({ 'font-size': `${Math.max(1, wanted)}px` })}
        onReset={() => looks.write({ 'font-size': '' })}
      />
      <FlatSelect
        label="Weight"
        value={weight}
        options={weightOptions(weights)}
        own={isOwn('font-weight')}
        disabled={disabled}
        onChange={(chosen) => looks.write({ 'font-weight': chosen })}
        onReset={() => looks.write({ 'font-weight': '' })}
      />
      <PropertyRow
        name="Spacing"
        own={isOwn('letter-spacing') || isOwn('line-height')}
        onReset={disabled ? undefined : () => looks.write({ 'letter-spacing': '', 'line-height': '' })}
      >
        <NumberField
          label="Letters"
          unit="%"
          className="flex-1"
          value={size > 0 ? Math.round((letterSpacing / size) * 100) : 0}
          disabled={disabled}
          onPreview={(share) => looks.show('letter-spacing', `${share / 100}em`)}
          onCommit={(share) => looks.write({ 'letter-spacing': `${share / 100}em` })}
        />
        <NumberField
          label="Lines"
          unit="%"
          min={0}
          className="flex-1"
          value={lineHeight === null ? null : Math.round(lineHeight * 100)}
          disabled={disabled}
          onPreview={(share) => looks.show('line-height', String(share / 100))}
          onCommit={(share) => looks.write({ 'line-height': String(share / 100) })}
        />
      </PropertyRow>
      <FlatSegmented
        label="Align"
        value={align}
        options={textSides}
        own={isOwn('text-align')}
        disabled={disabled}
        onChange={(side) => looks.write({ 'text-align': side })}
      />
      <FlatColor
        label="Colour"
        value={color}
        own={isOwn('color')}
        disabled={disabled}
        onChange={(chosen) => looks.writeAtRest('color', chosen)}
        onReset={() => looks.write({ color: '' })}
      />
    </FoldingSection>
  );
}
