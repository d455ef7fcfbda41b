import { Tabs } from '@base-ui/react/tabs';
import type { ReactNode } from 'react';
import { classNames } from '../classNames.ts';

interface TabListProps<Value extends string> {
  label: string;
  value: Value;
  onChange: (value: Value) => void;
  /** The `Tab`s. */
  children: ReactNode;
  /** The `TabPanel`s, where the contents stand below the tabs. */
  panels?: ReactNode;
  className?: string | undefined;
}

/** A row of tabs. The arrows go along it, Home and End to its ends. */
export function TabList<Value extends string>({
  label,
  value,
  onChange,
  children,
  panels,
  className,
}: TabListProps<Value>) {
  return (
    <Tabs.Root
      value={value}
      onValueChange={(chosen: Value) => onChange(chosen)}
      className={panels ? undefined : 'contents'}
    >
      <Tabs.List activateOnFocus aria-label={label} className={classNames('flex items-center gap-0.5', className)}>
        {children}
      </Tabs.List>
      {panels}
    </Tabs.Root>
  );
}
