/*
 * Draws the button that opens the font picker: a family's name set in its own face, and a chevron.
 * While a download is under way its name takes the place of the family in the text, the face and
 * the spoken label, and the button reports itself busy. The caller's props are spread before the
 * label, the busy state and the classes, so those stay in this component's hands, whereas `type`
 * can be overridden.
 */
import type { ComponentPropsWithRef } from 'react';
import { classNames } from '../classNames.ts';
import { Icon } from '../icons/Icon.tsx';
import { fontFace } from './fontFace.ts';

/**
 * Whatever else a button takes, such as `disabled` or an event handler, arrives in `rest` and
 * lands on the real element.
 */
interface FontButtonProps extends ComponentPropsWithRef<'button'> {
  family: string;
  /** The font on its way, if any. */
  downloading?: string | null | undefined;
  /**
   * Narrows the button from 168px to 104px. It has no effect together with `wide`, whose branch
   * sets no fixed width.
   */
  compact?: boolean | undefined;
  /** A field in a row: as wide as there is room. */
  wide?: boolean | undefined;
}

/** Shows the chosen family in its own face. */
export function FontButton({
  family,
  downloading,
  compact = false,
  wide = false,
  className,
  ...rest
}: FontButtonProps) {
  // Null and undefined both mean no download. With family "Inter" and "Lora" on its way the button
  // already reads "Lora", in the system's face until Lora can be drawn.
  const shown = downloading ?? family;
  return (
    <button
      type="button"
      {...rest}
      data-text-font
      aria-label={downloading ? `Font: downloading ${downloading}` : `Font: ${family}`}
      aria-busy={downloading ? true : undefined}
      className={classNames(
        'inline-flex h-tool items-center gap-1 rounded-control px-2 text-left text-tool transition-colors',
        wide
          ? 'min-w-0 flex-1 bg-field inset-ring inset-ring-line-strong hover:inset-ring-line-control'
          : `flex-none hover:bg-hover data-popup-open:bg-hover ${compact ? 'w-[104px]' : 'w-[168px]'}`,
        downloading ? 'text-ink-3 motion-safe:animate-beat' : 'text-ink',
        className,
      )}
    >
      <span className="min-w-0 flex-1 truncate" style={{ fontFamily: fontFace(shown) }}>
        {shown}
      </span>
      <Icon name="chevronDown" size={13} className="flex-none text-ink-3" />
    </button>
  );
}
