/*
 * Renders a list of options as radio rows in a menu, with the check on the row whose value equals
 * `value`. It holds no choice of its own: a press calls `onChange`, and the mark moves only once
 * the caller passes the new value back.
 */
import { Menu } from '@base-ui/react/menu';
import type { ReactNode } from 'react';
import { Icon } from '../icons/Icon.tsx';
import { menuRow } from './menuLook.ts';

interface MenuRadioGroupProps<Value extends string> {
  /** Stands above the choices. */
  label?: string | undefined;
  value: Value;
  /**
   * Each `value` also serves as the React key, so it must be unique in the list.
   */
  options: readonly { value: Value; label: ReactNode; disabled?: boolean | undefined }[];
  onChange: (value: Value) => void;
  /** Off for a menu in which the person chooses several things. */
  closeOnClick?: boolean | undefined;
}

/** One choice among several, inside a menu. */
export function MenuRadioGroup<Value extends string>({
  label,
  value,
  options,
  onChange,
  closeOnClick = true,
}: MenuRadioGroupProps<Value>) {
  // The heading sits inside the group, which lets the library name the group by it; an empty label
  // draws none.
  return (
    <Menu.RadioGroup value={value} onValueChange={(chosen: Value) => onChange(chosen)}>
      {label && <Menu.GroupLabel className="px-[9px] pt-1.5 pb-1 text-ink-3">{label}</Menu.GroupLabel>}
      {options.map((option) => (
        <Menu.RadioItem
          key={option.value}
          value={option.value}
          disabled={option.disabled}
          closeOnClick={closeOnClick}
          className={menuRow()}
        >
          <span className="grid w-[15px] flex-none place-items-center text-ink-2">
            <Menu.RadioItemIndicator>
              <Icon name="check" size={15} />
            </Menu.RadioItemIndicator>
          </span>
          {option.label}
        </Menu.RadioItem>
      ))}
    </Menu.RadioGroup>
  );
}
