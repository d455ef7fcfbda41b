import { classNames } from '@vantora/kit/classNames.ts';
import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import type { ComponentProps, ReactNode } from 'react';

interface SidebarRowProps extends Omit<ComponentProps<'button'>, 'children' | 'className' | 'type'> {
  icon: ReactNode;
  label: string;
  /** What is said of it beside its name, for those who do not see the row. */
  spoken?: string | undefined;
  /** A count, an age or a mark at the end. */
  note?: ReactNode;
  /** Something in it waits for the person. */
  strong?: boolean;
  current?: boolean;
  folded: boolean;
  /** Off where something else tells its name while the list is folded. */
  hint?: boolean;
  /** Stands in another row. */
  inside?: boolean;
  /** Missing in a row that opens a menu: the menu brings its own. */
  onPress?: () => void;
}

export function SidebarRow({
  icon,
  label,
  spoken,
  note,
  strong = false,
  current = false,
  folded,
  hint = true,
  inside = false,
  onPress,
  ...button
}: SidebarRowProps) {
  const name = spoken ? `${label}, ${spoken}` : label;
  const row = (
    <button
      {...button}
      type="button"
      aria-label={folded || spoken ? name : button['aria-label']}
      aria-current={current ? 'page' : undefined}
      onClick={onPress ?? button.onClick}
      className={classNames(
        'flex h-row flex-none items-center rounded-[7px] text-left text-read text-ink transition-colors hover:bg-hover active:bg-press aria-pressed:bg-chosen',
        folded ? 'w-11 justify-center' : classNames('w-full gap-2.5 pr-2', inside ? 'pl-5' : 'pl-1.5'),
        current && 'bg-chosen',
      )}
    >
      <span className="grid min-w-7 flex-none place-items-center text-ink-2">{icon}</span>
      {!folded && <span className={classNames('min-w-0 flex-1 truncate', strong && 'font-strong')}>{label}</span>}
      {!folded && note && <span className="figures flex-none text-micro font-strong text-ink-3">{note}</span>}
    </button>
  );
  return folded ? (
    <Tooltip label={name} side="right" disabled={!hint}>
      {row}
    </Tooltip>
  ) : (
    row
  );
}
