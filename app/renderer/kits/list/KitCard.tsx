/*
 * Draws one kit of the list as a card: a face in its main colour, its name, a line on its state
 * and, for an owned kit, a box to pick it. The list row gives name, ownership and setup status at
 * once, while the full record comes by id through useRecord and may still be undefined. While that
 * record says the site is being read, the card reads it again on a timer. What is picked lives in
 * the KitSelection handed in, not in the card.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { BrandKit, ListedKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { useEffect, useRef } from 'react';
import { hasReadingFailed, isBeingRead, kitName, mainColor, otherColors, siteOf } from '../kitRecord.ts';
import { readRecord, useRecord } from '../kitRecords.ts';
import { openKit } from '../kitStore.ts';
import { KitMark } from '../marks/KitMark.tsx';
import { useSeen } from '../useSeen.ts';
import { StoppedScanLine } from './StoppedScanLine.tsx';
import type { KitSelection } from './useKitSelection.ts';

interface KitCardProps {
  row: ListedKit;
  isDefault: boolean;
  select: KitSelection;
}

const GROWS_MS = 8000;

export function KitCard({ isDefault, row, select }: KitCardProps) {
  const card = useRef<HTMLLIElement>(null);
  const { brand_kit_id: id, owned } = row;
  // Stays undefined until there is a record, so what is drawn from it below has to do without it
  // at first.
  const kit = useRecord(id, useSeen(card));
  const isRead = kit !== undefined && isBeingRead(kit);
  // The page follows one scan: others were begun before it, or in another window.
  useEffect(() => {
    // The effect hangs on the yes or no of isRead and not on the record, so a newer percent does
    // not restart the 8 seconds. The timer ends when the reading does or the card goes. A read
    // that fails is swallowed, and the next tick tries again.
    if (!isRead) return;
    const again = setInterval(() => void readRecord(id).catch(() => undefined), GROWS_MS);
    return () => clearInterval(again);
  }, [id, isRead]);
  const name = kitName(row);
  const picked = select.has(id);
  // Both must agree: the list still has the setup in progress and the record says its reading
  // failed. StoppedScanLine then takes the place of the line from whatItIs.
  const isStopped = kit !== undefined && row.setup_status === 'in_progress' && hasReadingFailed(kit);
  return (
    <li ref={card} className="group/card relative min-w-0 text-tool">
      <button
        type="button"
        data-kit-card={id}
        aria-label={name}
        aria-describedby={`kit-${id}-is`}
        onClick={() => void openKit(id)}
        className="flex w-full flex-col rounded-panel text-left"
      >
        <KitCardFace kit={kit} name={name} picked={picked} />
        <b className="mt-2 max-w-full truncate text-read font-strong">{name}</b>
        {!isStopped && (
          <span id={`kit-${id}-is`} className="max-w-full truncate text-ink-3">
            {whatItIs({ kit, isDefault, owned, row })}
          </span>
        )}
      </button>
      {isStopped && <StoppedScanLine id={id} site={siteOf(kit)} failed={kit.summary?.scan?.status === 'failed'} />}
      {owned && <KitPickBox {...{ name, picked, select, id }} />}
    </li>
  );
}

interface Facts {
  kit: BrandKit | undefined;
  isDefault: boolean;
  owned: boolean;
  row: ListedKit;
}

/**
 * The order of the cases decides, as several can hold at once. A default kit that is being read at
 * 40 percent says "Reading …, 40%", and says "Used for videos" only once the reading is over. A
 * shared kit that is the default also says "Used for videos".
 */
function whatItIs({ isDefault, kit, owned, row }: Facts): string {
  const site = kit && siteOf(kit);
  if (kit && isBeingRead(kit)) {
    // Compared with undefined below, so that a scan at 0 still shows "0%".
    const percent = kit.summary?.scan?.percent;
    return percent === undefined ? `Reading ${site ?? 'its site'}` : `Reading ${site ?? 'its site'}, ${percent}%`;
  }
  if (isDefault) return 'Used for videos';
  if (!owned) return 'Shared with you';
  if (row.setup_status === 'in_progress') return 'Not finished';
  return site ? `From ${site}` : 'No site';
}

/** Its main colour is its face. */
function KitCardFace({ kit, name, picked }: { kit: BrandKit | undefined; name: string; picked: boolean }) {
  const main = kit && mainColor(kit);
  return (
    <span
      data-kit-face
      className={classNames(
        'flex aspect-16/10 w-full flex-col items-center justify-center gap-2.5 rounded-panel bg-hover inset-ring inset-ring-line transition-transform duration-150 group-hover/card:-translate-y-0.5 motion-reduce:transform-none',
        picked && 'outline-2 outline-offset-2 outline-accent-ink',
      )}
      style={{ backgroundColor: main }}
    >
      <KitMark kit={kit} name={name} className="size-16 text-[28px]" />
      {kit && main && <KitColorDots colors={otherColors(kit)} main={main} />}
    </span>
  );
}

function KitColorDots({ colors, main }: { colors: readonly string[]; main: string }) {
  // The main colour already fills the face, so it is left out in whatever case its hex is written:
  // #FFAA00 drops out beside #ffaa00. At most five dots remain, keyed by place because the same
  // colour may come twice.
  const others = colors.filter((hex) => hex.toLowerCase() !== main.toLowerCase()).slice(0, 5);
  return (
    <span aria-hidden className="flex h-4 items-center gap-1">
      {others.map((hex, place) => (
        <i
          key={place}
          className="size-4 rounded-full inset-ring inset-ring-line-strong"
          style={{ backgroundColor: hex }}
        />
      ))}
    </span>
  );
}

interface KitPickBoxProps {
  name: string;
  picked: boolean;
  select: KitSelection;
  id: string;
}

/**
 * Stands beside the card's own button, since a button must not hold another one, and so a press
 * here picks without opening the kit. Once one kit is picked, the boxes of all cards show at full
 * strength.
 */
function KitPickBox({ id, name, picked, select }: KitPickBoxProps) {
  return (
    <button
      type="button"
      role="checkbox"
      aria-checked={picked}
      aria-label={`Select ${name}`}
      onClick={({ shiftKey }) => select.toggle(id, shiftKey)}
      className={classNames(
        'absolute top-2 left-2 grid size-5 place-items-center rounded-[5px] transition-opacity group-focus-within/card:opacity-100 group-hover/card:opacity-100',
        picked ? 'bg-accent-ink text-ground' : 'bg-field text-ink inset-ring inset-ring-line-control',
        picked || select.on ? 'opacity-100' : 'opacity-55',
      )}
    >
      {picked && <Icon name="check" size={12} />}
    </button>
  );
}
