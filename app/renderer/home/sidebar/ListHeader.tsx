/*
 * Draws a section's heading as a button that folds it. Whether it is shut lives in the list's
 * store, not here, so whoever lists the section can read the same state.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { ReactNode } from 'react';
import { toggleSection, useListView, type ListSection } from '../projects/listView.ts';

interface ListHeaderProps {
  title: string;
  section: ListSection;
  /** At the right end. */
  children?: ReactNode;
}

/** The name of a section; pressed, it folds the section or shows it again. */
export function ListHeader({ children, section, title }: ListHeaderProps) {
  // Picks out a boolean, so folding one section does not render the other headings again.
  const isShut = useListView(({ shut }) => shut.includes(section));
  // A shut section always shows its chevron; an open one shows it under the pointer or with
  // keyboard focus.
  return (
    <div data-list-header className="flex h-[38px] items-center pt-2.5 pr-1 pl-0.5 text-tool text-ink-3">
      <h2 className="flex min-w-0 flex-1">
        <button
          type="button"
          data-rove
          aria-expanded={!isShut}
          onClick={() => toggleSection(section)}
          className="group flex h-7 items-center gap-1 rounded-control px-1.5 transition-colors hover:text-ink"
        >
          {title}
          <span className={isShut ? '' : 'opacity-0 group-hover:opacity-100 group-focus-visible:opacity-100'}>
            <Icon name={isShut ? 'chevronRight' : 'chevronDown'} size={13} />
          </span>
        </button>
      </h2>
      {children}
    </div>
  );
}
