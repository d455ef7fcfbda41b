import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import { Fragment, useState, type ReactNode } from 'react';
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
  return (
    <>
      {rows.filter(isOpen).map(({ name, row }) => (
        <Fragment key={name}>{row}</Fragment>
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
                onClick={() => {
                  trackPanelControl('button', `Add ${name}`);
                  setOpened([...opened, name]);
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
