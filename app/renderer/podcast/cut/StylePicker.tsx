/*
 * Offers the cut styles as a radio group, each drawn as a small timeline from `rhythms` above its
 * label. The picked style goes to `onPick`; nothing is kept here, so the caller has to pass the
 * new `value` back.
 */
import { Radio } from '@base-ui/react/radio';
import { RadioGroup } from '@base-ui/react/radio-group';
import { cutStyles, type CutStyleName } from '@vantora/studio-contracts/podcast/cutStyles.data.ts';
import { rhythms } from './rhythms.data.ts';

/**
 * The order of the keys in cutStyles is the order on the screen, three to a row.
 */
const names = Object.keys(cutStyles) as CutStyleName[];

/** A style is drawn as the rhythm that it cuts: each line is a camera. */
export function StylePicker({ onPick, value }: { value: string; onPick: (style: CutStyleName) => void }) {
  // A shot of [3, 50, 10] is a bar 24 pixels down, beginning at 50% and 10% wide. `from` is also
  // the key, so two shots of one style must not begin at the same place.
  return (
    <RadioGroup
      aria-label="Camera"
      value={value}
      onValueChange={(style) => onPick(style as CutStyleName)}
      className="grid grid-cols-3 gap-1.5"
    >
      {names.map((name) => (
        <Radio.Root
          key={name}
          value={name}
          data-option={name}
          className="group/style rounded-[8px] bg-sunk px-2.5 pt-2.5 pb-[7px] text-left font-[520] text-ink-2 transition-colors hover:text-ink data-checked:bg-thumb data-checked:text-ink data-checked:shadow-thumb"
        >
          <span aria-hidden className="relative mb-2 block h-[30px]">
            {rhythms[name].map(([line, from, width]) => (
              <i
                key={from}
                className="absolute h-1.5 rounded-[1.5px] bg-ink-3 group-data-checked/style:bg-ink"
                style={{ top: line * 8, left: `${from}%`, width: `${width}%` }}
              />
            ))}
          </span>
          {cutStyles[name].label}
        </Radio.Root>
      ))}
    </RadioGroup>
  );
}
