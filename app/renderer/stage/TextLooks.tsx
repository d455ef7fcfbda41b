/*
 * Lets a person change the font, size and colour of the selected text from a row of controls.
 * Values being tried are merged over the computed styles before they are read, so the controls
 * follow the hand ahead of the selection. The font and a committed size go through `write`, and a
 * size still being changed goes through `show`. The colour wheel has one callback for every
 * change, so it goes through `writeAtRest`.
 */
import { ColorWheel } from '@vantora/kit/colour/ColorWheel.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { NumberField } from '@vantora/kit/controls/NumberField.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { readTextStyle } from '../studio/layers/textStyle.ts';
import { FontField } from './FontField.tsx';
import { useLooks } from './useLooks.ts';

/** Shown while they change, written when the hand lets go. */
export function TextLooks({ selection }: { selection: DomEditSelection }) {
  const { tried, show, write, writeAtRest } = useLooks(selection);
  // The order of the spread matters: a tried value has to win over the computed one, or the
  // controls would stay at the old value.
  const { family, size, colorHex } = readTextStyle({ ...selection.computedStyles, ...tried });

  return (
    <>
      <FontField compact selection={selection} family={family} onPick={(chosen) => write({ 'font-family': chosen })} />
      <span className="mx-[5px] h-4 w-px flex-none bg-line" />
      <NumberField
        label="Size"
        value={size}
        min={4}
        max={2_000}
        onPreview={(wanted) => show('font-size', `${wanted}px`)}
        onCommit={(wanted) => write({ 'font-size': `${wanted}px` })}
        className="bg-transparent"
      />
      <Popover
        aria-label="Text colour"
        trigger={
          <IconButton size="tool" label="Text colour">
            <i className="size-[13px] rounded-full ring-[1.5px] ring-line-control" style={{ background: colorHex }} />
          </IconButton>
        }
      >
        <ColorWheel color={colorHex} onChange={(chosen) => writeAtRest('color', chosen)} />
      </Popover>
      <span className="mx-[5px] h-4 w-px flex-none bg-line" />
    </>
  );
}
