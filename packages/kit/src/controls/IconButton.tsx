import { Button as BaseButton } from '@base-ui/react/button';
import type { ComponentPropsWithRef, ReactNode } from 'react';
import { classNames } from '../classNames.ts';
import { Spinner } from '../marks/Spinner.tsx';
import { Tooltip } from '../popups/Tooltip.tsx';
import type { PreviewState } from '../previewState.ts';

const sizes = { mini: 'size-mini', tool: 'size-tool', control: 'size-control', row: 'size-row', home: 'size-home' };

export interface IconButtonProps extends Omit<ComponentPropsWithRef<'button'>, 'aria-label' | 'style'>, PreviewState {
  /** Its accessible name, shown as its tooltip too. */
  label: string;
  /** Shown behind the label in the tooltip, as `showCombo` writes it. */
  shortcut?: string | undefined;
  size?: keyof typeof sizes | undefined;
  /** The tool in hand, the panel that is open. Given for what toggles, absent for what acts. */
  on?: boolean | undefined;
  busy?: boolean | undefined;
  /** Why it cannot be pressed now; takes the label's place in the tooltip. */
  blocked?: string | null | undefined;
  /** Off where the name already stands beside it; a text says more than the name does. */
  hint?: boolean | string | undefined;
  side?: 'top' | 'right' | 'bottom' | 'left' | undefined;
  children: ReactNode;
}

/** A small button that shows an icon alone. */
export function IconButton({
  label,
  shortcut,
  size = 'control',
  on,
  busy = false,
  blocked,
  disabled,
  hint = true,
  side,
  className,
  onClick,
  children,
  ...rest
}: IconButtonProps) {
  return (
    <Tooltip
      label={blocked ?? (typeof hint === 'string' ? hint : label)}
      shortcut={blocked ? undefined : shortcut}
      lines={typeof hint === 'string' ? 2 : undefined}
      side={side}
      disabled={!hint && !blocked}
    >
      <BaseButton
        aria-pressed={on}
        aria-description={blocked ?? undefined}
        {...rest}
        aria-label={label}
        aria-busy={busy || rest['aria-busy'] || undefined}
        disabled={Boolean(disabled || blocked)}
        focusableWhenDisabled={Boolean(blocked)}
        onClick={busy ? (event) => event.preventDefault() : onClick}
        className={classNames(
          'inline-grid flex-none place-items-center rounded-control transition-colors',
          'hover:bg-hover hover:text-ink active:bg-press active:text-ink data-disabled:bg-transparent data-disabled:text-ink-off',
          on ? 'bg-chosen text-ink' : 'text-ink-2',
          sizes[size],
          className,
        )}
      >
        {busy ? <Spinner /> : children}
      </BaseButton>
    </Tooltip>
  );
}
