/*
 * Puts the fill, outline, corners and shadow of the selected element in one popover. The rows
 * start from the styles that useStyles reads, with the values in looks.tried laid over them, and
 * boxLookOf turns the result into what each control shows. Sliders preview through looks.show and
 * save through looks.write, while the colour buttons hand each change to looks.writeAtRest. When
 * the present fill has an alpha of 0, a picked colour is cut to its first seven characters, so
 * #11223300 is written as #112233.
 */
import { parseCssColor } from '@vantora/kit/colour/cssColour.ts';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Select } from '@vantora/kit/controls/Select.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { ReactNode } from 'react';
import { boxLookOf, SHADOWS, strokeStyles, type Shadow } from '../../studio/layers/layerStyle.ts';
import { ColorButton } from '../ColorButton.tsx';
import type { useLooks } from '../useLooks.ts';
import { useStyles } from '../useStyles.ts';
import { SlidRow } from './SlidRow.tsx';

/**
 * The looks object comes from the caller, so the text tools and the box tools of one strip work
 * with the same tried values.
 */
interface BoxStyleProps {
  selection: DomEditSelection;
  looks: ReturnType<typeof useLooks>;
  disabled: boolean;
  side: 'top' | 'bottom';
}

/**
 * Only the top edge and the top left corner are read, and they speak for the whole box, while the
 * rows below write shorthands such as border-color and border-radius, which set all four sides or
 * corners.
 */
const NAMES =
  'background-color border-top-width border-top-style border-top-color border-top-left-radius box-shadow width height';

/**
 * 'custom' has to stay last: the shadow list drops it with slice(0, -1) unless the present shadow
 * is a custom one. Choosing it writes nothing, as SHADOWS has no value for it.
 */
const shadows = [...Object.keys(SHADOWS), 'custom'].map((value) => ({
  value,
  label: value[0]!.toUpperCase() + value.slice(1),
}));
/**
 * Rounds the text only: 2.6 reads as 3 px, but 2.6 is what gets previewed and saved.
 */
const pixels = (value: number) => `${Math.round(value)} px`;

/** What a box is filled with, and its edge. */
export function BoxStyle({ side, disabled, ...of }: BoxStyleProps) {
  return (
    <Popover
      side={side}
      aria-label="Box style"
      className="flex w-60 flex-col gap-1"
      trigger={
        <IconButton size="tool" label="Box style" disabled={disabled}>
          <Icon name="palette" size={15} />
        </IconButton>
      }
    >
      <BoxRows {...of} />
    </Popover>
  );
}

/**
 * The outline colour has a row only while the outline is wider than 0, and the corners only where
 * boxLookOf gives a radius that is not null.
 */
function BoxRows({ selection, looks }: Pick<BoxStyleProps, 'selection' | 'looks'>) {
  const styles = useStyles(selection, NAMES);
  // The tried values are spread last so that they win over the styles read from the element.
  const { fill, strokeWidth, strokeStyle, strokeColor, radius, radiusMax, shadow } = boxLookOf(
    { ...styles, ...looks.tried },
    selection,
  );
  /** A fill that cannot be seen would stay so in any colour. */
  const seen = (color: string) => (parseCssColor(fill)?.alpha === 0 ? color.slice(0, 7) : color);
  return (
    <>
      <Row label="Fill">
        <ColorButton
          label="Fill"
          value={fill}
          onChange={(color) => looks.writeAtRest('background-color', seen(color))}
        />
      </Row>
      <SlidRow
        label="Outline"
        value={strokeWidth}
        min={0}
        max={24}
        write={pixels}
        onPreview={(width) => {
          // CSS draws no border, whatever its width, while the border style is none, so the style
          // is shown along with each previewed width.
          looks.show('border-style', strokeStyle);
          looks.show('border-width', `${width}px`);
        }}
        onCommit={(width) => looks.write(strokeStyles(width, strokeStyle))}
      />
      {strokeWidth > 0 && (
        <Row label="Its colour">
          <ColorButton
            label="Outline colour"
            value={strokeColor}
            onChange={(color) => looks.writeAtRest('border-color', color)}
          />
        </Row>
      )}
      {radius !== null && (
        <SlidRow
          label="Corners"
          value={radius}
          min={0}
          max={radiusMax}
          write={pixels}
          onPreview={(wanted) => looks.show('border-radius', `${wanted}px`)}
          onCommit={(wanted) => looks.write({ 'border-radius': `${wanted}px` })}
        />
      )}
      <Row label="Shadow">
        <Select<string>
          label="Shadow"
          size="tool"
          className="min-w-0 flex-1"
          value={shadow}
          options={shadow === 'custom' ? shadows : shadows.slice(0, -1)}
          onChange={(chosen) =>
            chosen !== 'custom' && looks.write({ 'box-shadow': SHADOWS[chosen as Exclude<Shadow, 'custom'>] })
          }
        />
      </Row>
    </>
  );
}

function Row({ label, children }: { label: string; children: ReactNode }) {
  return (
    <div className="flex h-7 items-center gap-2">
      <span className="w-[84px] flex-none text-ink-2">{label}</span>
      {children}
    </div>
  );
}
