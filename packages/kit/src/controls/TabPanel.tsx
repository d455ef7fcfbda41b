import { Tabs } from '@base-ui/react/tabs';
import type { ReactNode } from 'react';

interface TabPanelProps {
  value: string;
  className?: string | undefined;
  children: ReactNode;
}

/** What belongs to the tab of the same value. */
export function TabPanel(props: TabPanelProps) {
  return <Tabs.Panel {...props} />;
}
