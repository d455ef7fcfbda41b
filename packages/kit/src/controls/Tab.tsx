import { Tabs } from '@base-ui/react/tabs';
import type { ComponentProps } from 'react';
import { classNames } from '../classNames.ts';
import type { PreviewState } from '../previewState.ts';

interface TabProps extends Omit<ComponentProps<typeof Tabs.Tab>, 'className'>, PreviewState {
  value: string;
  className?: string | undefined;
}

/** One tab of a `TabList`. */
export function Tab({ value, className, ...rest }: TabProps) {
  return (
    <Tabs.Tab
      {...rest}
      value={value}
      data-tab-id={value}
      className={classNames(
        'inline-flex h-tool flex-none items-center gap-1.5 rounded-control px-[9px] text-tool font-strong whitespace-nowrap text-ink-3 transition-colors select-none hover:text-ink aria-selected:bg-chosen aria-selected:text-ink data-disabled:text-ink-off',
        className,
      )}
    />
  );
}
