import { Radio } from '@base-ui/react/radio';
import { RadioGroup } from '@base-ui/react/radio-group';
import type { ReactNode } from 'react';
import { classNames } from '../classNames.ts';
import type { PreviewState } from '../previewState.ts';

interface SegmentedProps<Value extends string> {
  label: string;
  value: Value | undefined;
  options: readonly (PreviewState & {
    value: Value;
    label: string;
    /** Shown instead of the label, which then names it. */
    icon?: ReactNode;
    title?: string;
    disabled?: boolean | undefined;
    /** What holds until the new choice is taken up. */
    was?: boolean | undefined;
  })[];
  onChange: (value: Value) => void;
  disabled?: boolean | undefined;
  className?: string | undefined;
}

/** Two to five choices that exclude each other, all in sight. The arrows choose. */
export function Segmented<Value extends string>({
  label,
  value,
  options,
  onChange,
  disabled,
  className,
}: SegmentedProps<Value>) {
  return (
    <RadioGroup
      aria-label={label}
      value={value ?? ''}
      onValueChange={(chosen) => onChange(chosen as Value)}
      disabled={disabled}
      className={classNames(
        'grid h-control auto-cols-fr grid-flow-col rounded-control bg-sunk p-0.5 text-tool',
        className,
      )}
    >
      {options.map(({ value: own, label: name, icon, was = false, ...option }) => (
        <Radio.Root
          key={own}
          value={own}
          aria-label={icon ? name : undefined}
          title={icon ? name : undefined}
          {...option}
          className="flex items-center justify-center gap-[5px] rounded-[4.5px] px-2.5 font-[520] whitespace-nowrap text-ink-2 transition-colors select-none hover:text-ink data-checked:bg-thumb data-checked:text-ink data-checked:shadow-thumb data-disabled:text-ink-off"
        >
          {icon ?? name}
          {was && own !== value && (
            <i title="As it is now" className="size-1 rounded-full bg-ink-3">
              <span className="sr-only">, as it is now</span>
            </i>
          )}
        </Radio.Root>
      ))}
    </RadioGroup>
  );
}
