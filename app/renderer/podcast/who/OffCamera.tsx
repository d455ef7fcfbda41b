/*
 * Lets a voice be given to somebody outside the pictures: a name already known, a new one typed
 * into a small form, or someone else without a name. Known and new names both go out through
 * `onPick`, and the parent keeps the list of names.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useState } from 'react';

interface OffCameraProps {
  names: readonly string[];
  onPick: (name: string) => void;
  onSomeoneElse: () => void;
}

/** Voices of people whom no camera shows. */
export function OffCamera({ names, onPick, onSomeoneElse }: OffCameraProps) {
  // One value holds both the form and its text: `null` is closed, an empty string is open with
  // nothing typed. Closing the form therefore throws the text away.
  const [typed, setTyped] = useState<string | null>(null);
  const name = typed?.trim() ?? '';
  return (
    <>
      <div className="-ml-2 flex flex-wrap">
        {names.map((one) => (
          <Button key={one} size="tool" aria-label={`${one}, off camera`} onClick={() => onPick(one)}>
            {one}
          </Button>
        ))}
        <Button
          size="tool"
          icon={<Icon name="plus" size={14} />}
          aria-expanded={typed !== null}
          onClick={() => setTyped(typed === null ? '' : null)}
        >
          Off camera
        </Button>
        <Button size="tool" onClick={onSomeoneElse}>
          Someone else
        </Button>
      </div>
      {typed !== null && (
        <form
          className="mt-1.5 flex gap-1.5"
          onSubmit={(event) => {
            // Without this the browser would submit the form and load the page anew.
            event.preventDefault();
            // Blank or all-space input adds nothing and leaves the form open. Otherwise the
            // trimmed name is sent and the form closes.
            if (!name) return;
            onPick(name);
            setTyped(null);
          }}
        >
          <Field
            autoFocus
            aria-label="Name of the person off camera"
            placeholder="Name"
            maxLength={40}
            value={typed}
            onChange={({ currentTarget }) => setTyped(currentTarget.value)}
            className="flex-1"
          />
          <Button type="submit" kind="line" disabled={!name}>
            Add
          </Button>
        </form>
      )}
    </>
  );
}
