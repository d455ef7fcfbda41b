import { Button as BaseButton } from '@base-ui/react/button';
import type { ComponentPropsWithRef, ReactNode } from 'react';
import { classNames } from '../classNames.ts';
import { Spinner } from '../marks/Spinner.tsx';
import { Tooltip } from '../popups/Tooltip.tsx';
import type { PreviewState } from '../previewState.ts';

/** `go` sets things going: at most one in a panel. `solid` is the other strong one; `danger` destroys. */
export type ButtonKind = 'go' | 'solid' | 'line' | 'plain' | 'danger';
export type ButtonSize = 'tool' | 'control' | 'home' | 'go';

const frame =
  'inline-flex flex-none items-center justify-center gap-1.5 rounded-pill font-strong whitespace-nowrap transition-colors select-none [&>svg:first-child]:-ml-[3px]';

const looks: Record<ButtonKind, string> = {
  go: 'bg-accent text-on-accent hover:bg-accent-hover active:bg-accent-press data-disabled:bg-hover',
  solid: 'bg-solid text-on-solid hover:bg-solid-hover active:bg-solid-press data-disabled:bg-hover',
  line: 'text-ink inset-ring inset-ring-line-strong hover:bg-hover active:bg-press data-disabled:bg-transparent data-disabled:inset-ring-line',
  plain: 'text-ink hover:bg-hover active:bg-press data-disabled:bg-hover',
  danger: 'bg-danger text-on-danger hover:bg-danger-hover active:bg-danger-press data-disabled:bg-hover',
};

const sizes: Record<ButtonSize, string> = {
  tool: 'h-tool px-2.5 text-tool',
  control: 'h-control px-3 text-tool',
  home: 'h-home px-4 text-body',
  go: 'h-go px-[22px] text-[15px]',
};

/** The look of a button, for the rare thing that is no button: a link, a label of a file field. */
export function buttonLook(kind: ButtonKind, size: ButtonSize): string {
  return classNames(frame, looks[kind], sizes[size]);
}

export interface ButtonProps extends Omit<ComponentPropsWithRef<'button'>, 'style'>, PreviewState {
  kind?: ButtonKind | undefined;
  size?: ButtonSize | undefined;
  icon?: ReactNode;
  /** Shows the spinner and ignores presses; the word then says what happens ("Importing"). */
  busy?: boolean | undefined;
  /** Why it cannot be pressed now: disables it, keeps it in the keyboard's road and shows the reason as its tooltip. */
  blocked?: string | null | undefined;
}

export function Button(props: ButtonProps) {
  const {
    kind = 'plain',
    size = 'control',
    icon,
    busy = false,
    blocked,
    disabled,
    className,
    onClick,
    children,
    ...rest
  } = props;
  const button = (
    <BaseButton
      aria-busy={busy || undefined}
      aria-description={blocked ?? undefined}
      {...rest}
      disabled={Boolean(disabled || blocked)}
      focusableWhenDisabled={Boolean(blocked)}
      onClick={busy ? (event) => event.preventDefault() : onClick}
      className={classNames(buttonLook(kind, size), 'data-disabled:text-ink-off', className)}
    >
      {busy ? <Spinner /> : icon}
      {children}
    </BaseButton>
  );
  // The tooltip is there also while nothing blocks the button: added later, it would mount a new button, without the
  // focus.
  return 'blocked' in props ? (
    <Tooltip label={blocked} disabled={!blocked}>
      {button}
    </Tooltip>
  ) : (
    button
  );
}
