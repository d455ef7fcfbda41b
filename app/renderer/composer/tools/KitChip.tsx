/*
 * Draws a button for the chosen brand kit: a few overlapping colour dots, then the kit's name. A
 * kit without colours gets one dot in the current text colour, so the chip keeps a mark. The
 * visible name can be cut short or hidden, which is why `title` and `aria-label` carry it in full.
 */
import type { ChosenKit } from '../../frame/hosts/hosts.ts';

/**
 * The most dots that are drawn: a kit of five colours shows its first three, a kit of two shows
 * both.
 */
const SWATCHES = 3;

/** The brand that the request is made in. Where room is short, its colours stand for it. */
export function KitChip({ kit: { colours, name }, onPress }: { kit: ChosenKit; onPress: () => void }) {
  return (
    <button
      type="button"
      data-kit-chip
      title={name}
      aria-label={`Brand kit: ${name}`}
      aria-haspopup="dialog"
      onClick={onPress}
      className="flex h-control flex-none items-center gap-1.5 rounded-control px-1.5 font-medium text-ink-2 -outline-offset-2 transition-colors hover:bg-hover hover:text-ink active:bg-press"
    >
      <span className="flex -space-x-[3px]">
        {(colours.length > 0 ? colours.slice(0, SWATCHES).map(({ hex }) => hex) : ['currentColor']).map(
          (colour, place) => (
            <i
              key={place}
              className="size-2.5 rounded-full ring-[1.5px] ring-field inset-ring inset-ring-line-strong"
              style={{ background: colour }}
            />
          ),
        )}
      </span>
      <span className="max-w-32 truncate in-data-kit-short:hidden">{name}</span>
    </button>
  );
}
