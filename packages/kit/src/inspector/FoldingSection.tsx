import { useId, useState, type ReactNode } from 'react';
import { classNames } from '../classNames.ts';
import { Icon } from '../icons/Icon.tsx';

interface FoldingSectionProps {
  title: string;
  /** At the end of the heading; pressing it folds nothing. */
  accessory?: ReactNode;
  /** What it holds, in a word or two, while it is shut. */
  summary?: string | undefined;
  defaultCollapsed?: boolean | undefined;
  children: ReactNode;
}

/** A titled part of a panel that folds away. Shown again, it starts as it began. */
export function FoldingSection({ title, accessory, summary, defaultCollapsed = false, children }: FoldingSectionProps) {
  const [collapsed, setCollapsed] = useState(defaultCollapsed);
  const body = useId();
  return (
    <section data-panel-section={title.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, '-')}>
      <div className="flex h-row items-center gap-2 text-tool">
        <button
          type="button"
          aria-expanded={!collapsed}
          aria-controls={body}
          onClick={() => setCollapsed(!collapsed)}
          className="flex h-tool min-w-0 flex-1 items-center gap-1 rounded-control text-left"
        >
          <Icon
            name="chevronDown"
            size={13}
            className={classNames(
              'flex-none text-ink-3 transition-[rotate] duration-(--time-move) ease-glide',
              collapsed && '-rotate-90',
            )}
          />
          <h3 className="truncate font-strong">{title}</h3>
          {collapsed && summary && <span className="ml-auto truncate text-ink-3">{summary}</span>}
        </button>
        {accessory}
      </div>
      {!collapsed && <div id={body}>{children}</div>}
    </section>
  );
}
