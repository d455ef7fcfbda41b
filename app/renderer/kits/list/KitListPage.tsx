/*
 * Shows the page of brand kits: a header with search or selection tools over a scrolling list in
 * two sections. Rows come from the kit store, are put in order by orderKitRows and then narrowed
 * by the query, which the parent holds together with the scroll position, so both can outlive the
 * page. One selection is made here over the owned rows that are shown, and it is handed down to
 * the header and to each card. Loading, failure and an empty search each have their own view in
 * the scroller, and a list that is already there stays up even if the store reports an error.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { SearchField } from '@vantora/kit/controls/SearchField.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { KitsLoading } from '@vantora/kit/panels/KitsLoading.tsx';
import type { ListedKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { useEffect, useId, useLayoutEffect, useRef, type ReactNode } from 'react';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { kitName } from '../kitRecord.ts';
import { beginKit, nameOfKit, refreshKits, useKits } from '../kitStore.ts';
import { deleteKitsAndSay } from './deleteKits.ts';
import { DeleteKitsDialog } from './DeleteKitsDialog.tsx';
import { KitCard } from './KitCard.tsx';
import { moveAmongKitCards } from './moveAmongKitCards.ts';
import { orderKitRows } from './orderKitRows.ts';
import { useKitSelection, type KitSelection } from './useKitSelection.ts';

/** With more kits than this, they can be looked for by name. */
const SEARCHED_FROM = 8;
const { showNotice } = noticeChannel('home');

interface KitListPageProps {
  query: string;
  onQuery: (query: string) => void;
  scrolledTo: number;
  /** How far it was scrolled. */
  onLeave: (scrolledTo: number) => void;
}

export function KitListPage({ onLeave, onQuery, query, scrolledTo }: KitListPageProps) {
  const store = useKits();
  const scroller = useRef<HTMLDivElement>(null);
  // Sets the position before the browser paints, so the list is not seen jumping from the top. The
  // cleanup reads scrollTop from the element kept in list, and as a layout cleanup it runs before
  // that element leaves the page, where the position would be lost. It calls the onLeave of the
  // first render.
  useLayoutEffect(() => {
    const list = scroller.current!;
    list.scrollTop = scrolledTo;
    return () => onLeave(list.scrollTop);
    // Only as it comes and goes.
    // eslint-disable-next-line react-hooks/exhaustive-deps
  }, []);
  const rows = orderKitRows(store);
  // A query of nothing but spaces becomes empty, and since every name includes the empty string,
  // all rows are then shown.
  const wanted = query.trim().toLowerCase();
  const shown = rows.filter((row) => kitName(row).toLowerCase().includes(wanted));
  // What is shared with the person is not theirs to delete.
  const select = useKitSelection(shown.filter(({ owned }) => owned).map(({ brand_kit_id: id }) => id));

  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <BrandKitsHeader count={rows.length} query={query} onQuery={onQuery} select={select} />
      <div
        ref={scroller}
        onKeyDown={(event) => {
          // Arrows are dealt with first; Escape passes through that call untouched. It drops the
          // selection only when there is one and nothing further in has used the key already.
          moveAmongKitCards(event);
          if (event.key !== 'Escape' || !select.on || event.defaultPrevented) return;
          event.preventDefault();
          select.clear();
        }}
        className="-mx-2 min-h-0 flex-1 overflow-y-auto px-2 pt-2 pb-24"
      >
        {!store.list && !store.listError && <KitsLoading lead={<NewKitCard />} />}
        {store.listError && !store.list && (
          <ListMessage isFailure said={store.listError} act="Try again" onAct={() => void refreshKits()} />
        )}
        {store.list && (
          <KitSections {...{ select }} rows={shown} defaultId={store.defaultId} lead={wanted ? null : <NewKitCard />} />
        )}
        {wanted && store.list && shown.length === 0 && (
          <ListMessage said={`No brand kit is called “${query.trim()}”.`} act="Show all" onAct={() => onQuery('')} />
        )}
      </div>
    </div>
  );
}

/**
 * The count is of all rows, not just those the query leaves, so the search field does not vanish
 * as the results get fewer.
 */
interface BrandKitsHeaderProps {
  count: number;
  query: string;
  onQuery: (query: string) => void;
  select: KitSelection;
}

/** While kits are picked, what can be done with them takes its place. */
function BrandKitsHeader({ count, onQuery, query, select }: BrandKitsHeaderProps) {
  // Both layers lie in the same grid cell and stay mounted, so they can fade into each other
  // without moving the page. The one that is faded out is inert, which keeps focus and clicks off
  // its controls.
  const layer = 'col-start-1 row-start-1 flex items-center gap-4 transition-opacity duration-150';
  return (
    <header className="drag-region clear-of-buttons-right grid h-[92px] flex-none items-center low:h-20">
      <div inert={select.on} className={classNames(layer, select.on && 'opacity-0')}>
        <h1 className="cut-wide flex-1 text-hero">Brand kits</h1>
        {(count > SEARCHED_FROM || query) && <BrandKitSearch query={query} onQuery={onQuery} />}
      </div>
      <div inert={!select.on} className={classNames(layer, !select.on && 'pointer-events-none opacity-0')}>
        <SelectionBar select={select} />
      </div>
    </header>
  );
}

/**
 * Mounted from nine kits on, or while there is a query, so that a query can still be cleared when
 * deletions bring the count down to eight. The find shortcut exists only as long as this field
 * does.
 */
function BrandKitSearch({ onQuery, query }: Pick<BrandKitsHeaderProps, 'onQuery' | 'query'>) {
  const field = useRef<HTMLInputElement>(null);
  useEffect(() => {
    const find = (event: KeyboardEvent) => {
      const isFind = (event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'f';
      // Only plain Ctrl+F or Cmd+F counts; with Alt or Shift, or when something else has handled
      // it, the key goes its own way. The old query is selected, so typing replaces it.
      if (!isFind || event.altKey || event.shiftKey || event.defaultPrevented) return;
      event.preventDefault();
      field.current!.focus();
      field.current!.select();
    };
    document.addEventListener('keydown', find);
    return () => document.removeEventListener('keydown', find);
  }, []);
  return (
    <SearchField
      ref={field}
      size="home"
      aria-label="Search brand kits"
      placeholder="Search brand kits"
      className="no-drag w-[260px]"
      value={query}
      onSearch={onQuery}
    />
  );
}

interface KitSectionsProps {
  rows: readonly ListedKit[];
  defaultId: string | null;
  select: KitSelection;
  lead: ReactNode;
}

/**
 * Splits the rows by owner and keeps their order within each part. Only the person's own section
 * gets the lead, the card for a new kit.
 */
function KitSections({ defaultId, lead, rows, select }: KitSectionsProps) {
  const shared = rows.filter(({ owned }) => !owned);
  const section = { defaultId, select };
  return (
    <>
      <KitSection {...section} title="Your kits" rows={rows.filter(({ owned }) => owned)} lead={lead} />
      <KitSection {...section} title="Shared with you" rows={shared} />
    </>
  );
}

interface KitSectionProps extends Omit<KitSectionsProps, 'lead'> {
  title: string;
  lead?: ReactNode;
}

function KitSection({ defaultId, lead, rows, select, title }: KitSectionProps) {
  const heading = useId();
  // With no kits at all, the lead keeps "Your kits" standing. During a search the lead is null, so
  // a section without a match goes away, heading and all.
  if (rows.length === 0 && !lead) return null;
  return (
    <section aria-labelledby={heading} className="mb-7">
      <h2 id={heading} className="mb-3 text-body font-strong">
        {title}
      </h2>
      <ul className="grid grid-cols-[repeat(auto-fill,minmax(200px,1fr))] gap-x-4 gap-y-6">
        {lead && <li>{lead}</li>}
        {rows.map((row) => (
          <KitCard key={row.brand_kit_id} row={row} isDefault={row.brand_kit_id === defaultId} select={select} />
        ))}
      </ul>
    </section>
  );
}

/**
 * Carries data-kit-card without an id: moveAmongKitCards looks only for the attribute, so the
 * arrows reach this card too.
 */
function NewKitCard() {
  return (
    <button
      type="button"
      data-kit-card
      onClick={beginKit}
      className="flex w-full flex-col rounded-panel text-left text-tool"
    >
      <span className="grid aspect-16/10 w-full place-items-center rounded-panel text-ink-2 inset-ring inset-ring-line-strong transition-colors hover:bg-hover">
        <Icon name="plus" size={22} />
      </span>
      <b className="mt-2 text-read font-strong">New brand kit</b>
      <span className="text-ink-3">From a website or a PDF</span>
    </button>
  );
}

interface ListMessageProps {
  said: string;
  act: string;
  onAct: () => void;
  isFailure?: boolean;
}

/**
 * A failure is an alert, which screen readers speak at once; a search without results is a status,
 * which waits its turn.
 */
export function ListMessage({ act, isFailure = false, onAct, said }: ListMessageProps) {
  return (
    <div className="grid justify-items-center gap-3 py-14 text-center text-body text-ink-2">
      <p role={isFailure ? 'alert' : 'status'} className="max-w-[52ch]">
        {said}
      </p>
      <Button kind="line" size="home" onClick={onAct}>
        {act}
      </Button>
    </div>
  );
}

function SelectionBar({ select }: { select: KitSelection }) {
  // Holds only picked kits that are among the shown, owned rows. One that the search hides is
  // neither counted nor deleted, but it is picked again when the query lets it back in.
  const { picked } = select;
  const remove = () => {
    // Clearing first closes the dialog and gives the header back without waiting for the deletion.
    // The ids are not lost by it, as picked is the array of this render. How the deletion went is
    // told by a notice.
    select.clear();
    void deleteKitsAndSay(picked, nameOfKit, showNotice);
  };
  return (
    <>
      <div role="toolbar" aria-label="Picked kits" className="no-drag flex flex-1 items-center gap-1 text-read">
        <b className="figures cut-wide mr-auto text-hero">{picked.length === 1 ? '1 kit' : `${picked.length} kits`}</b>
        <Button size="home" onClick={select.all}>
          Select all
        </Button>
        <Button size="home" onClick={select.clear}>
          Clear
        </Button>
        <Button kind="line" size="home" icon={<Icon name="trash" />} onClick={() => select.ask(true)}>
          Delete
        </Button>
      </div>
      <DeleteKitsDialog
        open={select.asking}
        ids={picked}
        names={nameOfKit}
        onClose={() => select.ask(false)}
        onDelete={remove}
      />
    </>
  );
}
