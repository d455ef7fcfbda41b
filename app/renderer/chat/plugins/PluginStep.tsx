/*
 * Lays out a plugin message as a mark beside a title, an optional second line and the children.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import type { ReactNode } from 'react';

/** One shape for all that the chat says about plugins. */
export function PluginStep({
  busy,
  children,
  line,
  title,
}: {
  title: string;
  line?: string;
  /**
   * Only swaps the icon for a spinner; the children stay as they are.
   */
  busy?: boolean;
  children?: ReactNode;
}) {
  // Children stay outside the status paragraph, so only title and line are announced.
  return (
    <div role="group" aria-label={title} className="flex gap-2 pt-1">
      <span className="mt-[3px] w-[15px] flex-none text-ink-3">
        {busy ? <Spinner /> : <Icon name="catalog" size={15} />}
      </span>
      <div className="flex min-w-0 flex-1 flex-col gap-1.5">
        <p role="status">
          <b className="block font-strong">{title}</b>
          {line && <span className="text-tool text-ink-2">{line}</span>}
        </p>
        {children}
      </div>
    </div>
  );
}
