/*
 * Offers a colour wheel and, below it, the colours of the project's kit if it has any. Both answer
 * through the same `onChange`. No colour is kept here, so the pressed entry in the list follows
 * the `color` that the parent passes in.
 */
import { ColorWheel } from '@vantora/kit/colour/ColorWheel.tsx';
import { useProjectKit } from './useProjectKit.ts';

interface ColorChoiceProps {
  /** "#" and six hexadecimal digits, in and out. */
  color: string;
  onChange: (color: string) => void;
}

/** Any colour, and those of the project's brand by their names. */
export function ColorChoice({ color, onChange }: ColorChoiceProps) {
  // Kit colours are compared without regard to case, so "#FFAA00" counts as chosen when `color` is
  // "#ffaa00", and they are handed on in lower case. Their names serve as keys and so must differ
  // within a kit.
  const kit = useProjectKit();
  return (
    <div className="flex flex-col gap-3">
      <ColorWheel color={color} onChange={onChange} />
      {kit && kit.colours.length > 0 && (
        <div role="group" aria-label={`Colours of ${kit.name}`} className="flex w-[168px] flex-col">
          <p className="mb-1 truncate text-micro text-ink-3">{kit.name}</p>
          <div className="max-h-[134px] overflow-y-auto">
            {kit.colours.map(({ hex, name }) => (
              <button
                key={name}
                type="button"
                aria-pressed={hex.toLowerCase() === color.toLowerCase()}
                onClick={() => onChange(hex.toLowerCase())}
                className="-mx-1.5 flex h-7 w-[calc(100%+12px)] items-center gap-2 rounded-control px-1.5 text-left hover:bg-hover aria-pressed:bg-chosen"
              >
                <i
                  className="size-[13px] flex-none rounded-full inset-ring inset-ring-line-control"
                  style={{ background: hex }}
                />
                <span className="min-w-0 flex-1 truncate">{name}</span>
              </button>
            ))}
          </div>
        </div>
      )}
    </div>
  );
}
