import { classNames } from '@vantora/kit/classNames.ts';
import { Tooltip } from '@vantora/kit/popups/Tooltip.tsx';
import type { ReactNode } from 'react';

interface SidebarRowProps {
  icon: ReactNode;
  label: string;
  /** A count, an age or a mark at the end. */
  note?: ReactNode;
  current?: boolean;
  folded: boolean;
  onPress: () => void;
}

export function SidebarRow({ icon, label, note, current = false, folded, onPress }: SidebarRowProps) {
  const row = (
    <button
      type="button"
      aria-label={folded ? label : undefined}
      aria-current={current ? 'page' : undefined}
      onClick={onPress}
      className={classNames(
        'flex h-row flex-none items-center rounded-[7px] text-left text-read text-ink transition-colors hover:bg-hover active:bg-press',
        folded ? 'w-11 justify-center' : 'w-full gap-2.5 pr-2 pl-1.5',
        current && 'bg-chosen',
      )}
    >
      <span className="grid min-w-7 flex-none place-items-center text-ink-2">{icon}</span>
      {!folded && <span className="min-w-0 flex-1 truncate">{label}</span>}
      {!folded && note && <span className="figures flex-none text-micro font-strong text-ink-3">{note}</span>}
    </button>
  );
  return folded ? (
    <Tooltip label={label} side="right">
      {row}
    </Tooltip>
  ) : (
    row
  );
}
