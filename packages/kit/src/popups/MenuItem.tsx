import { Menu } from '@base-ui/react/menu';
import type { ComponentProps, ReactNode } from 'react';
import { classNames } from '../classNames.ts';
import { menuRow } from './menuLook.ts';

interface MenuItemProps extends Omit<ComponentProps<typeof Menu.Item>, 'className' | 'style' | 'render'> {
  icon?: ReactNode;
  /** The key combination as `showCombo` writes it. */
  shortcut?: string | undefined;
  tone?: 'plain' | 'danger' | undefined;
  /** Why it cannot be chosen now; disables it and shows the reason under the pointer. */
  blocked?: string | null | undefined;
  className?: string | undefined;
}

/** One action of a menu. */
export function MenuItem({ icon, shortcut, tone, blocked, disabled, className, children, ...rest }: MenuItemProps) {
  return (
    <Menu.Item
      title={blocked ?? undefined}
      {...rest}
      disabled={Boolean(disabled || blocked)}
      className={classNames(menuRow(tone), className)}
    >
      {icon}
      {children}
      {shortcut && <span className="ml-auto pl-5 text-ink-3">{shortcut}</span>}
    </Menu.Item>
  );
}
