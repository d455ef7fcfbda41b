/*
 * Draws a radio group with one card for each entry of `clipTitleStyles`, each showing a sample
 * title in that style's own font, colours and case. It holds no choice itself: the parent passes
 * the chosen id in and gets the newly picked id back.
 */
import { Radio } from '@base-ui/react/radio';
import { RadioGroup } from '@base-ui/react/radio-group';
import { clipTitleStyles, type ClipTitleStyle } from '@vantora/studio-contracts/podcast/clipTitles.data.ts';

/**
 * Maps the font named by a style to the classes that imitate it on the small card. A style with a
 * font that has no entry here would get the word "undefined" as its class and lose its look.
 */
const faces = {
  'Anton-Regular': 'font-[900] tracking-tight',
  'InterTight-900': 'font-[900]',
  'InstrumentSerif-Italic': 'font-serif italic',
} as const;

interface TitleStylePickerProps {
  /**
   * A key of `clipTitleStyles`; any other string leaves every card unchecked.
   */
  value: string;
  /**
   * Gets the id of the style, not its label.
   */
  onPick: (style: string) => void;
}

/** Each look of a clip's title, on a card as tall as the clip. */
export function TitleStylePicker({ onPick, value }: TitleStylePickerProps) {
  // Cards come in the order of the entries in `clipTitleStyles`. The cast in `onValueChange` holds
  // because each radio's value is an object key, and so a string.
  return (
    <RadioGroup
      aria-label="Title style"
      value={value}
      onValueChange={(style) => onPick(style as string)}
      className="grid grid-cols-4 gap-1.5"
    >
      {Object.entries<ClipTitleStyle>(clipTitleStyles).map(([id, { caps, color, font, ground, label }]) => (
        <Radio.Root
          key={id}
          value={id}
          data-title-style={id}
          className="group/title min-w-0 rounded-control text-micro text-ink-2 hover:text-ink data-checked:text-ink"
        >
          <span className="relative mb-1 block aspect-9/16 overflow-hidden rounded-control bg-[#4a453f] group-data-checked/title:outline-2 group-data-checked/title:outline-offset-[1.5px] group-data-checked/title:outline-ink">
            <i className="absolute top-[22%] left-1/2 aspect-square w-[42%] -translate-x-1/2 rounded-full bg-[#8b857b]" />
            <span
              className={`absolute inset-x-1 top-[60%] rounded-[2px] text-center text-[9px] leading-[10px] ${faces[font]} ${caps ? 'uppercase' : ''}`}
              style={{ color, background: ground }}
            >
              The boat does not wait
            </span>
          </span>
          {label}
        </Radio.Root>
      ))}
    </RadioGroup>
  );
}
