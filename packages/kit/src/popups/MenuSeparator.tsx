/*
 * Draws a one-pixel line between menu rows, inset at both ends.
 */
import { Menu } from '@base-ui/react/menu';

export function MenuSeparator() {
  return <Menu.Separator className="mx-[9px] my-1 h-px bg-line" />;
}
