import { NumberField } from '@vantora/kit/controls/NumberField.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { FoldingSection } from '@vantora/kit/inspector/FoldingSection.tsx';
import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import { FontField } from '../../stage/FontField.tsx';
import { useLooks } from '../../stage/useLooks.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { readTextStyle } from '../../studio/layers/textStyle.ts';
import { useChosen } from '../chosen.ts';
import { FlatColor } from '../rows/FlatColor.tsx';
import { FlatSegmented } from '../rows/FlatSegmented.tsx';
import { FlatSelect } from '../rows/FlatSelect.tsx';
import { FlatSlider } from '../rows/FlatSlider.tsx';
import { useStyles } from '../useStyles.ts';

const NAMES = 'font-family font-size font-weight line-height letter-spacing text-align color';

const WEIGHTS: Readonly<Record<string, string>> = {
  '100': 'Thin',
  '200': 'Extra light',
  '300': 'Light',
  '400': 'Regular',
  '500': 'Medium',
  '600': 'Semibold',
  '700': 'Bold',
  '800': 'Extra bold',
  '900': 'Black',
};
const sides = [
  { value: 'left', label: 'Left', icon: <Icon name="alignLeft" size={15} /> },
  { value: 'center', label: 'Centre', icon: <Icon name="alignCenter" size={15} /> },
  { value: 'right', label: 'Right', icon: <Icon name="alignRight" size={15} /> },
];
/** Beyond these it is typed. */
const SIZES = { min: 8, max: 320 };

/** How its words are set. */
export function TextSection() {
  const { picture } = useFilm();
  const { selection, refused } = useChosen();
  const looks = useLooks(selection);
  const styles = useStyles(NAMES);
  const { family, size, weight, weights, align, lineHeight, letterSpacing, color } = readTextStyle(
    { ...styles, ...looks.tried },
    picture.pageKnown(),
  );
  const disabled = refused !== null;
  const isOwn = (name: string) => name in selection.inlineStyles;
  const offered = weights.length > 0 ? weights.map(String) : Object.keys(WEIGHTS);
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
        options={offered.map((value) => ({ value, label: WEIGHTS[value] ?? value }))}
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
        value={{ start: 'left', end: 'right' }[align] ?? align}
        options={sides}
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
