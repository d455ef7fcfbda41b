import { Switch as BaseSwitch } from '@base-ui/react/switch';
import { classNames } from '../classNames.ts';
import type { PreviewState } from '../previewState.ts';

interface SwitchProps extends PreviewState {
  /** Its accessible name; the visible words stand beside it. */
  label: string;
  checked: boolean;
  onCommit: (checked: boolean) => void;
  /** Counts the use. */
  onTrack?: (() => void) | undefined;
  disabled?: boolean | undefined;
  className?: string | undefined;
}

export function Switch({ label, checked, onCommit, onTrack, disabled, className, ...rest }: SwitchProps) {
  return (
    <BaseSwitch.Root
      {...rest}
      aria-label={label}
      checked={checked}
      disabled={disabled}
      onCheckedChange={(next) => {
        onCommit(next);
        onTrack?.();
      }}
      className={classNames(
        'relative h-4 w-7 flex-none rounded-pill bg-field inset-ring inset-ring-line-control transition-colors hover:inset-ring-ink-2',
        'data-checked:bg-accent-ink data-checked:inset-ring-accent-ink data-disabled:cursor-not-allowed data-disabled:opacity-40',
        className,
      )}
    >
      <BaseSwitch.Thumb className="absolute top-0.5 left-0.5 size-3 rounded-full bg-ink-3 transition-[translate,background-color] duration-(--time-move) ease-glide data-checked:translate-x-3 data-checked:bg-ground" />
    </BaseSwitch.Root>
  );
}
