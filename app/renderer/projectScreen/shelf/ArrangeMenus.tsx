/*
 * Two menus that choose which files are listed and in what order. Neither filters nor sorts
 * anything itself: they show the arrangement they are given and report a choice through
 * `onArrange`, and the new state comes back as props.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import { useMemo } from 'react';
import { countMedia, kindLabels, sortLabels, useLabels, type Arrangement } from './arrangeMedia.ts';

export interface ArrangeProps {
  items: readonly ListedMedia[];
  arrangement: Arrangement;
  /**
   * Gets just the field that was changed, such as `{ sort }`, so the owner has to merge it into
   * the rest.
   */
  onArrange: (change: Partial<Arrangement>) => void;
}

export function FilterMenu({ arrangement: { kind, use }, items, onArrange }: ArrangeProps) {
  // Counted again when the files or the chosen kind change; choosing another usage reuses both
  // maps.
  const { kinds, uses } = useMemo(() => countMedia(items, kind), [items, kind]);
  // Options follow the order of the labels, and a value without a count shows 0. The groups below
  // then drop some: a kind without a count goes unless it is chosen, so the current choice never
  // vanishes from its own menu. Usages stay even at 0, except `missing`, which needs a count or to
  // be chosen.
  const optionsOf = <Value extends string>(labels: Record<Value, string>, counts: ReadonlyMap<Value, number>) =>
    (Object.keys(labels) as Value[]).map((value) => ({
      value,
      label: (
        <>
          {labels[value]}
          <span className="ml-auto pl-5 text-ink-3 tabular-nums">{counts.get(value) ?? 0}</span>
        </>
      ),
    }));
  // One filter is enough for the dot: kind `all` with use `missing` lights it.
  const isOn = kind !== 'all' || use !== 'all';
  return (
    <DropdownMenu
      align="end"
      aria-label="Filter files"
      trigger={
        <IconButton
          size="tool"
          label={`Filter: ${kindLabels[kind]}, ${useLabels[use].toLowerCase()}`}
          className="relative"
        >
          <Icon name="filter" size={15} />
          {isOn && <i className="absolute top-1 right-1 size-1.5 rounded-full bg-accent-ink" />}
        </IconButton>
      }
    >
      <MenuRadioGroup
        label="File type"
        value={kind}
        options={optionsOf(kindLabels, kinds).filter(({ value }) => kinds.has(value) || value === kind)}
        onChange={(chosen) => onArrange({ kind: chosen })}
      />
      <MenuSeparator />
      <MenuRadioGroup
        label="Usage"
        value={use}
        options={optionsOf(useLabels, uses).filter(
          ({ value }) => value !== 'missing' || value === use || uses.get('missing'),
        )}
        onChange={(chosen) => onArrange({ use: chosen })}
      />
    </DropdownMenu>
  );
}

/**
 * Shares its props with the filter menu but does not read `items`, as sorting options carry no
 * counts.
 */
export function SortMenu({ arrangement: { sort }, onArrange }: ArrangeProps) {
  return (
    <DropdownMenu
      align="end"
      aria-label="Sort files"
      trigger={
        <IconButton size="tool" label={`Sort: ${sortLabels[sort]}`}>
          <Icon name="sort" size={15} />
        </IconButton>
      }
    >
      <MenuRadioGroup
        value={sort}
        options={(Object.keys(sortLabels) as Arrangement['sort'][]).map((value) => ({
          value,
          label: sortLabels[value],
        }))}
        onChange={(chosen) => onArrange({ sort: chosen })}
      />
    </DropdownMenu>
  );
}
