import type { ReactNode } from 'react';
import { classNames } from '../classNames.ts';

interface PropertyRowProps {
  name: string;
  /** Set by hand. Otherwise the property follows its default, and its name is quiet. */
  own?: boolean | undefined;
  /** Puts the default back; offered where something was set by hand. */
  onReset?: (() => void) | undefined;
  children: ReactNode;
}

/** A property of the chosen thing: its name, then the controls that hold its value. */
export function PropertyRow({ name, own = false, onReset, children }: PropertyRowProps) {
  return (
    <div
      data-tier={own ? 'explicitCustom' : 'default'}
      className="grid min-h-7 grid-cols-[76px_1fr] items-center gap-2 text-tool"
    >
      {own && onReset ? (
        <button
          type="button"
          title="Back to the default"
          aria-label={`${name}: back to the default`}
          onClick={onReset}
          className="truncate rounded-clip text-left hover:line-through hover:decoration-ink-3"
        >
          {name}
        </button>
      ) : (
        <span className={classNames('truncate', own ? 'text-ink' : 'text-ink-3')}>{name}</span>
      )}
      <div className="flex min-w-0 items-center gap-2">{children}</div>
    </div>
  );
}
