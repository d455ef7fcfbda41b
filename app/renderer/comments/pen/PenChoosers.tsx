/*
 * Offers the pen's ink and tip as two popovers, each a radio group behind a button that shows the
 * current value. Both are the same generic `Chooser`, which holds only whether it is open. The
 * chosen values live in `usePen`, so a pick goes there through `set` and comes back as `value`.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { useState, type KeyboardEvent, type ReactNode } from 'react';
import { inks, tips, type Ink, type Tip } from '../../composer/comments/penStroke.ts';
import { guideDipsPen } from './guidePen.ts';
import { usePen } from './usePen.ts';

/**
 * Keys not listed here give undefined and are left to the browser and the popover.
 */
const steps: Record<string, number> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 };

interface ChooserProps<Value extends string> {
  label: string;
  value: Value;
  values: readonly Value[];
  set: (value: Value) => void;
  sign: (value: Value) => ReactNode;
}

/** The colour and the width of the next lines. */
export function PenChoosers({ writing }: { writing: () => HTMLElement | null }) {
  const { ink, tip } = usePen();
  return (
    <>
      <Chooser
        label="Drawing color"
        value={ink}
        values={Object.keys(inks) as Ink[]}
        set={(chosen) => {
          usePen.setState({ ink: chosen });
          // Finds the trigger by the label that `Chooser` builds from "Drawing color" and the
          // value, so the two texts must change together.
          const button = document.querySelector('[aria-label^="Drawing color:"]');
          if (button) void guideDipsPen(button);
        }}
        sign={(one) => <i className="size-3 rounded-full" style={{ background: inks[one] }} />}
        writing={writing}
      />
      <Chooser
        label="Drawing width"
        value={tip}
        values={Object.keys(tips) as Tip[]}
        set={(chosen) => usePen.setState({ tip: chosen })}
        sign={(one) => <i className="w-3.5 rounded-full bg-current" style={{ height: tips[one] }} />}
        writing={writing}
      />
    </>
  );
}

function Chooser<Value extends string>({
  label,
  set,
  sign,
  value,
  values,
  writing,
}: ChooserProps<Value> & { writing: () => HTMLElement | null }) {
  const [open, setOpen] = useState(false);

  function press(event: KeyboardEvent<HTMLElement>) {
    const step = steps[event.key];
    if (step === undefined) return;
    event.preventDefault();
    event.stopPropagation();
    // Wraps at both ends. With four values, a step back from index 0 gives (0 - 1 + 4) % 4 = 3.
    const next = (values.indexOf(value) + step + values.length) % values.length;
    set(values[next]!);
    // Counts on the radio buttons being the group's direct children, in the order of `values`.
    // Focus moves along because only the checked button is in the tab order.
    (event.currentTarget.children[next] as HTMLElement).focus();
  }
  return (
    <Popover
      open={open}
      onOpenChange={setOpen}
      side="top"
      align="start"
      aria-label={`${label}s`}
      className="p-1!"
      // The person goes on writing.
      finalFocus={writing}
      trigger={
        <IconButton size="tool" label={`${label}: ${value}`}>
          {sign(value)}
        </IconButton>
      }
    >
      <div role="radiogroup" aria-label={`${label}s`} className="flex gap-0.5" onKeyDown={press}>
        {values.map((one) => (
          <button
            key={one}
            type="button"
            role="radio"
            aria-checked={one === value}
            aria-label={one}
            title={one}
            tabIndex={one === value ? 0 : -1}
            className="grid size-7 place-items-center rounded-control transition-colors hover:bg-hover active:bg-press aria-checked:bg-chosen"
            onClick={() => {
              // A click chooses and closes, while the arrow keys choose and leave the popover open
              // for further steps.
              set(one);
              setOpen(false);
            }}
          >
            {sign(one)}
          </button>
        ))}
      </div>
    </Popover>
  );
}
