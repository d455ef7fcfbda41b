/*
 * Lists the kits a deletion is about to take as small pills, each with a coloured tile and a name.
 * Names come from the caller, colours from the kit records, so a pill can be drawn even where
 * there is no record. What does not fit the short list is summed up in a last pill.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { useReducedMotion } from '@vantora/kit/surfaces/useReducedMotion.ts';
import type { ReactNode } from 'react';
import { inkOn } from '../colour.ts';
import { initialOf, mainColor } from '../kitRecord.ts';
import { useRecord } from '../kitRecords.ts';

/** The kits that are about to be deleted; many are told by their number. */
export function KitsToDelete({ names, ordered }: { ordered: readonly string[]; names: (id: string) => string }) {
  // Up to four kits are all shown. Five become three pills and "+2 more", so the last pill never
  // stands for a single kit that could have had its place.
  const shown = ordered.length > 4 ? ordered.slice(0, 3) : ordered;
  return (
    <ul aria-label="Kits to delete" className="mt-4 flex flex-wrap gap-1.5 text-tool">
      {shown.map((id, at) => (
        <KitMiniPill key={id} id={id} name={names(id)} at={at} />
      ))}
      {shown.length < ordered.length && (
        <Pill at={shown.length} className="px-3 text-ink-2">
          +{ordered.length - shown.length} more
        </Pill>
      )}
    </ul>
  );
}

function KitMiniPill({ at, id, name }: { id: string; name: string; at: number }) {
  return (
    <Pill at={at} className="pr-3">
      <KitTile id={id} initial={initialOf(name)} className="size-7" />
      <span className="truncate">{name}</span>
    </Pill>
  );
}

/** Each rises in a little after the one before it. */
function Pill({ at, children, className }: { at: number; className: string; children: ReactNode }) {
  const calm = useReducedMotion();
  const rise = (pill: HTMLLIElement | null) => {
    if (!pill || calm) return;
    const motion = pill.animate(
      { opacity: [0, 1], transform: ['translateY(6px)', 'none'] },
      { duration: 200, delay: 60 + 30 * at, easing: 'cubic-bezier(0.23, 1, 0.32, 1)', fill: 'backwards' },
    );
    return () => motion.cancel();
  };
  return (
    <li
      ref={rise}
      className={classNames('flex h-[34px] max-w-[220px] items-center gap-2 rounded-pill bg-hover p-[3px]', className)}
    >
      {children}
    </li>
  );
}

/** Of kits that have been read already. */
function KitTile({ className, id, initial }: { id: string; initial: string; className: string }) {
  const kit = useRecord(id, false);
  // Without a record or a main colour, the tile keeps its plain ground and still shows the
  // initial.
  const main = kit && mainColor(kit);
  return (
    <span
      aria-hidden
      className={classNames('grid flex-none place-items-center rounded-full bg-hover font-strong', className)}
      style={main ? { backgroundColor: main, color: inkOn(main) } : undefined}
    >
      {initial}
    </span>
  );
}
