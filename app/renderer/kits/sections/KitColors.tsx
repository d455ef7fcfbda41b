/*
 * Draws the colours of a kit as a wrapping row of swatches, each the trigger of a menu that copies
 * its hex and, while editing, sets its job or removes it. KitColors holds which colour was copied
 * last and swaps that colour's job line for 'Copied' for a moment. Changes are not kept here: the
 * menu calls setColorJob and setVerdict, and the row is drawn from whatever kit comes in as a
 * prop.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { useEffect, useState } from 'react';
import { copyText } from '../../frame/copyText.ts';
import { inkOn } from '../colour.ts';
import { setColorJob, setVerdict } from '../kitEdits.ts';
import { colorJobs, kitColors, readable, type KitColor } from '../kitRecord.ts';
import { useKits } from '../kitStore.ts';

/**
 * How long 'Copied' stays in place of the job, in milliseconds.
 */
const COPIED_MS = 1500;
/**
 * The value that stands in the radio group for a colour whose role is null.
 */
const NO_JOB = '';

/** A colour is as wide as it is weighty. */
const widths: Record<string, number> = { primary: 2, secondary: 1.2, background: 1.7, accent: 1.25 };

/** The colours beside each other; a press tells what one is, and lets its job be set. */
export function KitColors({ editing, kit }: { kit: BrandKit; editing: boolean }) {
  // An object and not the bare name: copying the same colour twice gives a new object, so the
  // effect runs again and the time starts over. An equal string would change nothing and the first
  // timer would end the message early.
  const [copied, setCopied] = useState<{ name: string }>();
  // The cleanup drops the old timer before a new one starts. If a second colour is copied 1000 ms
  // after the first, the first timer is cleared and the second message still gets its full 1500
  // ms.
  useEffect(() => {
    if (!copied) return;
    const end = setTimeout(() => setCopied(undefined), COPIED_MS);
    return () => clearTimeout(end);
  }, [copied]);
  const colors = kitColors(kit);
  if (colors.length === 0) return <p className="text-read text-ink-3">No colors yet.</p>;
  // Spare width in a line is shared out by the role's number, and by 1 for a colour with no role
  // or one not listed: next to such a colour, a primary takes two thirds of the spare width and
  // the other one third. The minimum widths make the row wrap when it gets narrow.
  return (
    <ul className="flex flex-wrap gap-y-3 text-tool">
      {colors.map((color) => (
        <li
          key={color.name}
          className="min-w-[76px] narrow:min-w-[62px]"
          style={{ flexGrow: widths[color.role ?? ''] ?? 1 }}
        >
          <ColorMenu
            color={color}
            editing={editing}
            onCopy={() => void copyText(color.hex).then((isThere) => isThere && setCopied({ name: color.name }))}
          />
          <b className="mt-1.5 block truncate pl-2 font-strong">{readable(color.name)}</b>
          <span
            role={copied?.name === color.name ? 'status' : undefined}
            className={classNames('block truncate pl-2', color.role ? 'text-ink-3' : 'text-waiting')}
          >
            {copied?.name === color.name ? 'Copied' : jobOf(color)}
          </span>
        </li>
      ))}
    </ul>
  );
}

/**
 * A known role shows its label, an unknown one is made readable from its own text, and a missing
 * one says so.
 */
const jobOf = ({ role }: KitColor) => (role ? (colorJobs[role] ?? readable(role)) : 'No job yet');

interface ColorMenuProps {
  color: KitColor;
  editing: boolean;
  onCopy: () => void;
}

function ColorMenu({ color, editing, onCopy }: ColorMenuProps) {
  // Two handles to the same colour: its job is set by name, while removing it goes by itemId.
  const { hex, itemId, name, origin, role } = color;
  return (
    <DropdownMenu
      aria-label={readable(name)}
      className="w-60"
      trigger={
        <button
          type="button"
          data-kit-color={name}
          aria-label={`${readable(name)}, ${hex}`}
          className="flex h-[78px] w-full items-end pb-1.5 pl-2 text-left font-mono text-[10.5px] leading-3.5 uppercase in-[li:first-child]:rounded-l-[8px] in-[li:last-child]:rounded-r-[8px] hover:relative hover:z-1 hover:rounded-clip hover:ring-2 hover:ring-ink hover:ring-offset-2 hover:ring-offset-ground data-popup-open:relative data-popup-open:z-1 data-popup-open:rounded-clip data-popup-open:ring-2 data-popup-open:ring-ink data-popup-open:ring-offset-2 data-popup-open:ring-offset-ground narrow:pl-1.5 narrow:text-[9.5px]"
          style={{ backgroundColor: hex, color: inkOn(hex) }}
        >
          {hex}
        </button>
      }
    >
      <div className="flex items-center gap-2.5 px-[9px] py-2">
        <i
          className="size-7 flex-none rounded-full inset-ring inset-ring-line-strong"
          style={{ backgroundColor: hex }}
        />
        <span className="min-w-0">
          <b className="block truncate font-strong">{readable(name)}</b>
          {origin && <span className="block truncate text-ink-3">{origin}</span>}
        </span>
      </div>
      <MenuItem aria-label={`Copy ${hex}`} onClick={onCopy}>
        <span className="flex-1 font-mono uppercase">{hex}</span>
        <Icon name="copy" size={14} className="text-ink-3" />
      </MenuItem>
      <MenuSeparator />
      {editing ? <ColorJobs name={name} role={role} /> : <p className="px-[9px] py-1.5 text-ink-2">{jobOf(color)}</p>}
      {editing && (
        <>
          <MenuSeparator />
          <MenuItem icon={<Icon name="eraser" size={14} />} onClick={() => void setVerdict(itemId, 'drop')}>
            Remove from the kit
          </MenuItem>
        </>
      )}
    </DropdownMenu>
  );
}

/** A job that this app does not know stays, until another one is chosen. */
function ColorJobs({ name, role }: { name: string; role: string | null }) {
  const busy = useKits((kits) => kits.busy);
  // While the store is busy the jobs stay visible but cannot be picked, so a second change is not
  // begun on top of the first.
  const known = Object.entries(colorJobs).map(([value, label]) => ({ value, label, disabled: busy }));
  // Such a role gets a disabled entry of its own at the top; without it the group would hold a
  // value that matches no option and show nothing as chosen.
  const isStrange = role !== null && !(role in colorJobs);
  return (
    <MenuRadioGroup
      label={`Job for ${readable(name)}`}
      value={role ?? NO_JOB}
      options={[
        ...(isStrange ? [{ value: role, label: readable(role), disabled: true }] : []),
        ...known,
        { value: NO_JOB, label: 'No job yet', disabled: busy },
      ]}
      onChange={(job) => {
        // Lets through only 'No job yet' and the jobs listed in colorJobs, so the value of the
        // disabled entry is never written back.
        if (job === NO_JOB || job in colorJobs) void setColorJob(name, job || null);
      }}
    />
  );
}
