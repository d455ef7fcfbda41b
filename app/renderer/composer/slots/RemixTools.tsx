/*
 * Shows the two menus of a remix, one that adds an asset slot and one that names an existing slot
 * again in the prompt. A choice does not act on the field at once: it is left in a ref, and the
 * menu runs it after it has closed. The parent holds which menu is open, and the same setter is
 * offered to the `guideMenus` neighbour so that the menus can be opened from there.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuGroup } from '@vantora/kit/popups/MenuGroup.tsx';
import { MenuItem } from '@vantora/kit/popups/MenuItem.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import { useEffect, useRef } from 'react';
import { neighbour } from '../neighbours.ts';
import type { PromptHandle } from '../prompt/PromptBox.tsx';
import { writePillToken } from '../references/promptReference.ts';
import { assets, type AssetKind } from './slots.data.ts';
import { assetKindOf, assetSlot } from './slotWords.ts';
import type { Slots } from './useSlots.tsx';

/**
 * One value for both menus, so at most one is open; undefined means neither.
 */
export type RemixMenu = 'add' | 'mention' | undefined;

interface RemixToolsProps {
  box: PromptHandle;
  slots: Slots;
  open: RemixMenu;
  onOpen: (menu: RemixMenu) => void;
}

/** In a remix the person adds what is theirs as slots, and names those again with "@". */
export function RemixTools({ box, onOpen, open, slots }: RemixToolsProps) {
  /** Done once the menu has given the focus back, or it would take it from the field. */
  const chosen = useRef<() => void>(undefined);
  // Slots without an asset kind are dropped here, so neither menu offers or refills them.
  const own = slots.slots.flatMap((slot) => {
    const kind = assetKindOf(slot);
    return kind ? [{ slot, kind }] : [];
  });

  // Joined to a string so that the effect compares by value: a new `own` array with the same
  // labels registers nothing again. No slots give an empty string, whose split leaves one blank
  // entry for the filter to drop.
  const names = own.map(({ slot }) => slot.label).join('\n');
  useEffect(() => {
    const offer = (menu: RemixMenu, name: string, items: string[]) =>
      neighbour('guideMenus')?.register({ name, items, setOpen: (next) => onOpen(next ? menu : undefined) });
    const stops = [
      offer(
        'add',
        'Add to the video',
        Object.values(assets).map(({ name }) => name),
      ),
      offer('mention', 'Mention with @', ['Add', ...names.split('\n').filter(Boolean)]),
    ];
    return () => stops.forEach((stop) => stop?.());
  }, [names, onOpen]);

  // With an empty slot of the kind its pill is reused; otherwise a new pill goes into the text
  // now, and only the opening of its field waits for the menu.
  function add(kind: AssetKind) {
    // A film has one brand and one piece of music; of the rest, an empty slot is filled first.
    const there = own.find((one) => one.kind === kind && (!one.slot.v || kind === 'brand' || kind === 'music'))?.slot;
    const slot = there ?? assetSlot(kind, slots.slots);
    if (!there) box.insertTokens([writePillToken(slot)]);
    chosen.current = () => slots.open(slot, there !== undefined);
  }

  const menu = (name: RemixMenu) => ({
    open: open === name,
    // A menu may only close itself. Choosing Add inside the mention menu sets `add` first, and the
    // close that the mention menu then reports must not wipe that out.
    onOpenChange: (next: boolean) => (next || open === name) && onOpen(next ? name : undefined),
    onOpenChangeComplete(next: boolean) {
      // The function itself is handed to the next frame, so clearing the ref below does not cancel
      // it. Clearing keeps a choice from running again at a later close.
      if (!next && chosen.current) requestAnimationFrame(chosen.current);
      chosen.current = undefined;
    },
  });
  return (
    <>
      <DropdownMenu
        {...menu('add')}
        aria-label="Add to the video"
        trigger={<Button icon={<Icon name="plus" size={15} />}>Add</Button>}
      >
        <MenuGroup label="Add to the video">
          {Object.entries(assets).map(([kind, { hint, icon, name }]) => (
            <MenuItem
              key={kind}
              data-kind={kind}
              icon={<Icon name={icon} />}
              shortcut={hint}
              onClick={() => add(kind as AssetKind)}
            >
              {name}
            </MenuItem>
          ))}
        </MenuGroup>
      </DropdownMenu>
      <DropdownMenu
        {...menu('mention')}
        aria-label="Mention with @"
        trigger={<IconButton label="Mention with @">@</IconButton>}
      >
        <MenuGroup label="Use “@” to mention">
          <MenuItem
            icon={<Icon name="plus" />}
            shortcut="Something new"
            closeOnClick={false}
            onClick={() => onOpen('add')}
          >
            Add
          </MenuItem>
          {own.length > 0 && <MenuSeparator />}
          {own.map(({ kind, slot }) => (
            <MenuItem
              key={slot.key}
              data-block={slot.key}
              icon={<Icon name={assets[kind].icon} />}
              shortcut={slot.v ?? assets[kind].empty}
              onClick={() => (chosen.current = () => box.insertTokens([writePillToken(slot)]))}
            >
              {slot.label}
            </MenuItem>
          ))}
        </MenuGroup>
      </DropdownMenu>
    </>
  );
}
