/*
 * Offers the text controls in three groups, so that the strip can place each where it has room.
 * Each group names the CSS properties it needs, and useText reads them, lays the tried values over
 * them and hands them to readTextStyle. Changes go back through looks: show for a preview, write
 * for a finished change and writeAtRest for the colour.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { NumberField } from '@vantora/kit/controls/NumberField.tsx';
import { Segmented } from '@vantora/kit/controls/Segmented.tsx';
import { Select } from '@vantora/kit/controls/Select.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { readTextStyle } from '../../studio/layers/textStyle.ts';
import { FontField } from '../FontField.tsx';
import { textSides, weightOptions } from '../textOptions.tsx';
import type { useLooks } from '../useLooks.ts';
import { useStyles } from '../useStyles.ts';
import { lineHeightText, spacingRange } from './spacing.ts';
import { SlidRow } from './SlidRow.tsx';
import { ColorChoice } from '../ColorChoice.tsx';

interface TextToolsProps {
  selection: DomEditSelection;
  looks: ReturnType<typeof useLooks>;
  disabled: boolean;
}

/**
 * Pixels that one press of Smaller or Bigger adds or takes away.
 */
const STEP = 2;

/**
 * The names decide what is read, so a caller may rely only on those fields of the result that its
 * own names feed. A tried value wins over the one read from the element, which makes a second
 * press of Bigger count from the first one's size where that is still being tried.
 */
function useText({ selection, looks }: TextToolsProps, names: string) {
  const { picture } = useFilm();
  const styles = useStyles(selection, names);
  return readTextStyle({ ...styles, ...looks.tried }, picture.pageKnown());
}

/** Typeface, size and colour. */
export function TextTools(props: TextToolsProps) {
  const { selection, looks, disabled } = props;
  const { family, size, colorHex } = useText(props, 'font-family font-size color');
  // Never below 1 pixel: Smaller at a size of 2 asks for 0 and writes 1px. At 1 the button is off.
  const setSize = (wanted: number) => looks.write({ 'font-size': `${Math.max(1, wanted)}px` });
  return (
    <>
      <FontField
        compact
        selection={selection}
        family={family}
        disabled={disabled}
        onPick={(chosen) => looks.write({ 'font-family': chosen })}
      />
      <span data-text-size className="flex items-center">
        <IconButton size="mini" label="Smaller" disabled={disabled || size <= 1} onClick={() => setSize(size - STEP)}>
          <Icon name="minus" size={13} />
        </IconButton>
        <NumberField
          label="Size"
          showLabel={false}
          value={size}
          min={1}
          max={2_000}
          disabled={disabled}
          onPreview={(wanted) => looks.show('font-size', `${wanted}px`)}
          onCommit={setSize}
          className="bg-transparent [&>input]:px-1 [&>input]:text-center"
        />
        <IconButton size="mini" label="Bigger" disabled={disabled} onClick={() => setSize(size + STEP)}>
          <Icon name="plus" size={13} />
        </IconButton>
      </span>
      <Popover
        aria-label="Text colour"
        trigger={
          <IconButton size="tool" label="Text colour" disabled={disabled}>
            <i className="size-[13px] rounded-full ring-[1.5px] ring-line-control" style={{ background: colorHex }} />
          </IconButton>
        }
      >
        <ColorChoice color={colorHex} onChange={(chosen) => looks.writeAtRest('color', chosen)} />
      </Popover>
    </>
  );
}

/** Weight and alignment: in the strip where it is wide, else in a panel of it. */
export function TextStyling({ bare = false, ...props }: TextToolsProps & { bare?: boolean }) {
  // Bare is for the strip itself, where the weight list keeps its own width; in a panel it takes
  // the width that the alignment leaves.
  const { looks, disabled } = props;
  // The family is read as well, though it is not shown here, because readTextStyle also gives the
  // weights on offer and not just the one in use.
  const { weight, weights, align } = useText(props, 'font-family font-weight text-align');
  return (
    <div data-text-more className="flex items-center gap-2">
      <Select
        label="Weight"
        size="tool"
        bare={bare}
        className={bare ? undefined : 'min-w-0 flex-1'}
        value={weight}
        options={weightOptions(weights)}
        disabled={disabled}
        onChange={(chosen) => looks.write({ 'font-weight': chosen })}
      />
      <Segmented
        label="Align"
        value={align}
        options={textSides}
        disabled={disabled}
        className="h-tool!"
        onChange={(side) => looks.write({ 'text-align': side })}
      />
    </div>
  );
}

/** Room between letters and between lines. */
export function TextSpacing(props: TextToolsProps) {
  const { looks, disabled } = props;
  // The font size is read only for the letter spacing, whose range spacingRange works out from it.
  const { size, letterSpacing, lineHeight } = useText(props, 'font-size letter-spacing line-height');
  // Cuts the tails of floating point steps before a value becomes CSS: 1.1500000000000001 is
  // written as 1.15. The text beside the letter spacing is rounded further, to one decimal.
  const exact = (value: number) => String(Math.round(value * 100) / 100);
  // Line height is written without a unit, so CSS multiplies it by the font size: 1.5 at 20 pixels
  // makes lines of 30. Where no line height is known the slider stands at 1.2, but nothing is
  // written until it is moved, and lineHeightText is given the unknown value too.
  return (
    <div data-text-spacing className="flex flex-col gap-1">
      <SlidRow
        label="Letter spacing"
        {...spacingRange(size)}
        step={0.5}
        value={letterSpacing}
        disabled={disabled}
        write={(value) => `${Math.round(value * 10) / 10} px`}
        onPreview={(value) => looks.show('letter-spacing', `${exact(value)}px`)}
        onCommit={(value) => looks.write({ 'letter-spacing': `${exact(value)}px` })}
      />
      <SlidRow
        label="Line height"
        min={0.8}
        max={3}
        step={0.05}
        value={lineHeight ?? 1.2}
        disabled={disabled}
        write={(value) => lineHeightText(value, lineHeight)}
        onPreview={(value) => looks.show('line-height', exact(value))}
        onCommit={(value) => looks.write({ 'line-height': exact(value) })}
      />
    </div>
  );
}
