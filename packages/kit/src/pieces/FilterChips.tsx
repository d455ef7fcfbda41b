import { SidewaysRow } from './SidewaysRow.tsx';

interface FilterChipsProps<Id extends string> {
  label: string;
  /** `swatch`: a colour that stands for the word, which is read aloud and under the pointer. */
  chips: readonly { id: Id; title: string; count: number; swatch?: string }[];
  chosen: Id;
  onChoose: (id: Id) => void;
}

/** What a list can be narrowed to, with how many things each has: one row that scrolls. */
export function FilterChips<Id extends string>({ label, chips, chosen, onChoose }: FilterChipsProps<Id>) {
  return (
    <SidewaysRow label={label}>
      {chips.map(({ id, title, count, swatch }) => (
        <li key={id} className="flex">
          <button
            type="button"
            aria-pressed={id === chosen}
            onClick={() => onChoose(id)}
            className="inline-flex h-tool items-center gap-1.5 rounded-control px-[9px] text-tool font-strong whitespace-nowrap text-ink-2 transition-colors hover:bg-hover hover:text-ink aria-pressed:bg-chosen aria-pressed:text-ink"
          >
            {swatch ? (
              <span
                role="img"
                aria-label={title}
                title={title}
                className="size-3.5 rounded-full shadow-[inset_0_0_0_1px_var(--line)]"
                style={{ backgroundColor: swatch }}
              />
            ) : (
              title
            )}
            <span className="figures text-micro font-plain text-ink-3">{count}</span>
          </button>
        </li>
      ))}
    </SidewaysRow>
  );
}
