import { useCallback, useState, type PointerEvent, type ReactNode } from 'react';
import { classNames } from '../classNames.ts';
import { IconButton } from '../controls/IconButton.tsx';
import { NameHandle } from '../controls/nameHandle.ts';
import { Icon } from '../icons/Icon.tsx';

interface PropertyRowProps {
  name: string;
  /** Set by hand. Otherwise the property follows its default, and its name is quiet. */
  own?: boolean | undefined;
  /** Puts the default back; offered where something was set by hand. */
  onReset?: (() => void) | undefined;
  /** Stands in the margin: whether its value is a keyframe's. */
  mark?: ReactNode;
  children: ReactNode;
}

/** A property of the chosen thing: its name, then the controls that hold its value. The name drags their number. */
export function PropertyRow({ name, own = false, onReset, mark, children }: PropertyRowProps) {
  const [drag, setDrag] = useState<{ press: (event: PointerEvent<Element>) => void }>();
  const lend = useCallback((press: (event: PointerEvent<Element>) => void) => {
    const lent = { press };
    setDrag((first) => first ?? lent);
    return () => setDrag((held) => (held === lent ? undefined : held));
  }, []);
  return (
    <div
      data-tier={own ? 'explicitCustom' : 'default'}
      className="group/property relative grid min-h-7 grid-cols-[76px_1fr] items-center gap-2 text-tool"
    >
      {mark && <span className="absolute top-1/2 -left-3 -translate-y-1/2">{mark}</span>}
      <span className="flex min-w-0 items-center">
        <span
          data-drags={drag && ''}
          onPointerDown={drag?.press}
          className={classNames(
            'min-w-0 flex-1 truncate select-none data-drags:cursor-ew-resize data-drags:touch-none',
            own ? 'text-ink' : 'text-ink-3',
          )}
        >
          {name}
        </span>
        {own && onReset && (
          <IconButton
            size="mini"
            label={`${name}: back to the default`}
            onClick={onReset}
            // Unseen it takes no room from the name.
            className="not-focus-visible:absolute not-focus-visible:opacity-0 group-hover/property:relative group-hover/property:opacity-100"
          >
            <Icon name="undo" size={13} />
          </IconButton>
        )}
      </span>
      <NameHandle value={lend}>
        <div className="flex min-w-0 items-center gap-2">{children}</div>
      </NameHandle>
    </div>
  );
}
