import { Menu } from '@base-ui/react/menu';
import type { ReactNode } from 'react';

/** Rows that belong together, under a quiet heading. */
export function MenuGroup({ label, children }: { label: string; children: ReactNode }) {
  return (
    <Menu.Group>
      <Menu.GroupLabel className="px-[9px] pt-1.5 pb-1 text-ink-3">{label}</Menu.GroupLabel>
      {children}
    </Menu.Group>
  );
}
