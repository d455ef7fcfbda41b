/*
 * Draws the entries of the kit menu: one for each kit, one for going without and one for making a
 * new kit. All three hand their content to MenuOption, which gives them the same layout, role and
 * pointer handling. The highlight comes in from the menu as active and is separate from selected,
 * which marks the choice in force.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { ListedKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { useEffect, useRef, type ReactNode, type RefObject } from 'react';
import { relativeTime } from '../../frame/relativeTime.ts';
import { kitName, siteOf } from '../kitRecord.ts';
import { useRecord } from '../kitRecords.ts';
import { KitMark } from '../marks/KitMark.tsx';
import { useSeen } from '../useSeen.ts';

interface OptionProps {
  id: string;
  /** The keys point at it. */
  active: boolean;
  onPick: () => void;
  onHover: () => void;
}

interface KitMenuRowProps extends OptionProps {
  row: ListedKit;
  /** The kit that is chosen now. */
  selected: boolean;
  /** The one that the workspace uses. */
  used: boolean;
  /** Another kit has the same name. */
  twin: boolean;
}

export function KitMenuRow({ row, selected, twin, used, ...option }: KitMenuRowProps) {
  const element = useRef<HTMLDivElement>(null);
  // useRecord is told what useSeen reports of this row's element. The record may be missing, and
  // then the row still has its name from the list.
  const kit = useRecord(row.brand_kit_id, useSeen(element));
  const name = kitName(row);
  // NaN both for a missing date and for one that can't be parsed, so one test below covers the
  // two.
  const changed = row.updated_at === undefined ? Number.NaN : new Date(row.updated_at).getTime();
  // The first that applies wins: a shared kit says so even when it has a twin, twins are told
  // apart by their dates, and others show their site. Without a date a twin falls back to the site
  // too, and until the record is there the line is left out.
  const about = !row.owned
    ? 'Shared with you, view only'
    : twin && !Number.isNaN(changed)
      ? `Updated ${relativeTime(changed)}`
      : kit && (siteOf(kit) ?? 'No site');
  return (
    <MenuOption
      ref={element}
      {...option}
      name={name}
      about={about}
      selected={selected}
      mark={<KitMark kit={kit} name={name} className="size-7 text-tool" />}
      end={
        <>
          {used && <span className="flex-none text-ink-3">Used for videos</span>}
          {selected ? <Icon name="check" size={16} className="flex-none" /> : <span className="w-4 flex-none" />}
        </>
      }
    />
  );
}

/** To go without a kit. */
export function NoKitRow({ selected, ...option }: OptionProps & { selected: boolean }) {
  return (
    <MenuOption
      {...option}
      name="No brand kit"
      about="Zibbo picks plain styles"
      selected={selected}
      mark={<MenuSign name="palette" />}
      end={selected && <Icon name="check" size={16} className="flex-none" />}
    />
  );
}

export function KitMenuNewRow(option: OptionProps) {
  return (
    <>
      <hr className="my-1 border-line" />
      <MenuOption
        {...option}
        name="New brand kit"
        about="From a website or a PDF"
        selected={false}
        mark={<MenuSign name="plus" />}
      />
    </>
  );
}

function MenuSign({ name }: { name: 'palette' | 'plus' }) {
  return (
    <span className="grid size-7 flex-none place-items-center rounded-[28%] bg-chosen">
      <Icon name={name} size={15} />
    </span>
  );
}

interface MenuOptionProps extends OptionProps {
  name: string;
  about: string | undefined;
  selected: boolean;
  mark: ReactNode;
  end?: ReactNode;
  ref?: RefObject<HTMLDivElement | null>;
}

function MenuOption({ about, active, end, id, mark, name, onHover, onPick, ref, selected }: MenuOptionProps) {
  const own = useRef<HTMLDivElement>(null);
  // A row that watches its own element passes a ref; the others use the one made here, as a hook
  // can't be called conditionally.
  const element = ref ?? own;
  useEffect(() => {
    // 'nearest' moves the list just as far as needed, and not at all for an entry in full view, so
    // pointing at rows doesn't make it jump.
    if (active) element.current!.scrollIntoView({ block: 'nearest' });
  }, [active, element]);
  return (
    <div
      ref={element}
      id={id}
      role="option"
      aria-label={name}
      aria-selected={selected}
      onPointerMove={onHover}
      onFocus={onHover}
      onClick={onPick}
      className={classNames('flex min-h-[46px] items-center gap-2.5 rounded-control px-2 py-1.5', active && 'bg-hover')}
    >
      {mark}
      <span className="min-w-0 flex-1">
        <b className="block truncate font-strong">{name}</b>
        {about && <span className="block truncate text-ink-3">{about}</span>}
      </span>
      {end}
    </div>
  );
}
