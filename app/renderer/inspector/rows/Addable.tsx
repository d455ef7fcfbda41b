import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import { useLayoutEffect, useRef, useState, type ReactNode } from 'react';
import { trackPanelControl } from '../trackPanelControl.ts';

interface AddableProps {
  rows: readonly { name: string; isSet: boolean; row: ReactNode }[];
  disabled?: boolean | undefined;
}

/** What is set has a row; what is not is a word, and becomes a row when it is pressed. */
export function Addable({ rows, disabled }: AddableProps) {
  const [opened, setOpened] = useState<readonly string[]>([]);
  const isOpen = ({ name, isSet }: AddableProps['rows'][number]) => isSet || opened.includes(name);
  const rest = rows.filter((one) => !isOpen(one));

  /** The word that was pressed by a key is gone: the keys go on in its row. */
  const added = useRef<HTMLDivElement>(null);
  const [addedByKey, setAddedByKey] = useState<string>();
  useLayoutEffect(() => {
    if (addedByKey !== undefined) added.current?.querySelector<HTMLElement>('button, input, [tabindex="0"]')?.focus();
  }, [addedByKey]);
  return (
    <>
      {rows.filter(isOpen).map(({ name, row }) => (
        <div key={name} ref={name === addedByKey ? added : undefined} className="contents">
          {row}
        </div>
      ))}
      {rest.length > 0 && (
        <PropertyRow name="Add">
          <span className="-ml-1.5 flex flex-wrap">
            {rest.map(({ name }) => (
              <button
                key={name}
                type="button"
                disabled={disabled}
                className="h-tool rounded-control px-1.5 text-ink transition-colors hover:bg-hover disabled:bg-transparent disabled:text-ink-off"
                onClick={({ detail: presses }) => {
                  trackPanelControl('button', `Add ${name}`);
                  setOpened([...opened, name]);
                  if (presses === 0) setAddedByKey(name);
                }}
              >
                {name}
              </button>
            ))}
          </span>
        </PropertyRow>
      )}
    </>
  );
}
