/*
 * Lists charges under the names of their days, page by page. The pages read so far are flattened
 * into one list of day rows and charge rows, and a virtualizer keeps only those near the view in
 * the DOM. As long as there are no charges, reading, failure and emptiness each take the place of
 * the list. Once there are some, the same states move to a line beneath it, so a later page that
 * fails takes nothing away from what is already shown.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import { EmptyPlace } from '@vantora/kit/pieces/EmptyPlace.tsx';
import type { UsageCharge } from '@vantora/studio-contracts/account/usage.ts';
import { useVirtualizer } from '@tanstack/react-virtual';
import { useMemo, useState } from 'react';
import { SettingRow } from '../rows/SettingRow.tsx';
import { mostCharges } from './chargePages.ts';
import { isUsageOff, type Listing, useChargePages } from './readUsage.ts';
import { dayOf } from './usageSums.ts';
import { chargeParts, dayName, familyOf, figure, type Viewer } from './usageWords.ts';

/**
 * The two kinds are told apart by whether the row has a day, both for its height and for what is
 * drawn in it.
 */
type Row = { day: string; credits: number; isWhole: boolean } | { charge: UsageCharge };

/**
 * In px. Rows are not measured after drawing: each gets exactly this height, so a taller layout of
 * a row needs a new figure here.
 */
const heights = { day: 36, charge: 46 };

/** Charge after charge under the name of its day. A day's sum shows once all of that day has been read. */
function rowsOf(charges: readonly UsageCharge[], isRead: boolean, timeZone: string): Row[] {
  const rows: Row[] = [];
  let open: Extract<Row, { day: string }> | undefined;
  for (const charge of charges) {
    const day = dayOf(charge.created_at, timeZone);
    // Counts on the charges of a day standing next to each other. A day that came up again further
    // down would get a second heading with a sum of its own.
    if (open?.day !== day) {
      // A charge of another day shows that the day before it in the list is complete. With two
      // charges of one day, one of the next and more pages to come, the first day shows its sum
      // and the second still waits.
      if (open) open.isWhole = true;
      // The variable and the list hold the same object, so what is added to it later also reaches
      // the heading that has already been pushed.
      rows.push((open = { day, credits: 0, isWhole: isRead }));
    }
    open.credits += charge.credits;
    rows.push({ charge });
  }
  return rows;
}

interface ChargeListProps {
  listing: Listing;
  /** Whose charges need no name. Undefined: all are theirs. */
  viewer: Viewer | undefined;
}

export function ChargeList({ listing, viewer }: ChargeListProps) {
  const { more, pages, retry } = useChargePages(listing);
  const { at, items } = pages;
  // Stays false while a page is being read and after a failure, so the last day on the list shows
  // no sum that could still grow.
  const isRead = at === 'idle' && pages.next === null;
  const rows = useMemo(() => rowsOf(items, isRead, listing.tz), [isRead, items, listing.tz]);
  const again = (
    <Button kind="line" onClick={retry}>
      Try again
    </Button>
  );
  if (items.length === 0) {
    if (at === 'reading') return <p className="animate-late py-[13px] text-ink-2">Reading your charges…</p>;
    if (at === 'failed') {
      // When usage is switched off, the message says all there is and becomes the label. Other
      // messages go under a general label as its hint.
      const isOff = isUsageOff(pages.message);
      return (
        <SettingRow
          label={isOff ? pages.message : 'Usage history is unavailable'}
          hint={isOff ? undefined : pages.message}
        >
          {again}
        </SettingRow>
      );
    }
    return (
      <div data-usage="empty">
        <EmptyPlace title="No charges yet" zibbo>
          Videos, images, voiceovers and agent work that use credits show here.
        </EmptyPlace>
      </div>
    );
  }
  // From here on there is at least one charge, and the code counts on the head having come with
  // it. The line beneath the list hides itself when it has nothing to say, as when everything has
  // been read.
  return (
    <>
      <Rows rows={rows} timeZone={listing.tz} now={pages.head!.as_of} viewer={viewer} />
      <div className="flex items-center gap-3 pt-3 text-read text-ink-2 empty:hidden">
        {at === 'reading' && (
          <span role="status" className="flex items-center gap-2">
            <Spinner />
            Loading older charges…
          </span>
        )}
        {at === 'failed' && (
          <>
            <span role="alert" className="text-failed">
              {pages.message}
            </span>
            {again}
          </>
        )}
        {at === 'idle' &&
          (pages.capped
            ? `Showing the newest ${figure(mostCharges)} charges. Pick a day in the chart to see older ones.`
            : pages.next !== null && (
                <Button kind="line" onClick={more}>
                  Load more
                </Button>
              ))}
      </div>
    </>
  );
}

interface RowsProps {
  rows: readonly Row[];
  timeZone: string;
  now: string;
  viewer: Viewer | undefined;
}

function Rows({ now, rows, timeZone, viewer }: RowsProps) {
  // Held in state and not in a ref, because the element is still null on the first render. Setting
  // it renders once more, and the virtualizer then finds what it has to follow.
  const [scroller, setScroller] = useState<HTMLDivElement | null>(null);
  // oxlint-disable-next-line react/incompatible-library -- what it answers is used in here alone
  const list = useVirtualizer({
    count: rows.length,
    getScrollElement: () => scroller,
    estimateSize: (place) => ('day' in rows[place]! ? heights.day : heights.charge),
    overscan: 8,
  });
  // The list is as high as all rows together, which keeps the scrollbar true to the full length.
  // The few rows that exist are taken out of the flow and moved to their own start.
  return (
    <div
      ref={setScroller}
      role="region"
      aria-label="Recent charges"
      // Without one, nobody could go through it by keys.
      tabIndex={0}
      className="max-h-[480px] overflow-y-auto"
    >
      <ul aria-label="Charges" className="relative text-read" style={{ height: list.getTotalSize() }}>
        {list.getVirtualItems().map(({ index, size, start }) => {
          const row = rows[index]!;
          return (
            <li
              key={index}
              className="absolute inset-x-0 flex items-center gap-3"
              style={{ height: size, transform: `translateY(${start}px)` }}
            >
              {'day' in row ? (
                <span className="figures flex flex-1 pr-[46px] text-ink-3">
                  <span className="flex-1">{dayName(row.day, now, timeZone)}</span>
                  {row.isWhole && `${figure(row.credits)} credits`}
                </span>
              ) : (
                <ChargeRow charge={row.charge} timeZone={timeZone} viewer={viewer} />
              )}
            </li>
          );
        })}
      </ul>
    </div>
  );
}

function ChargeRow({
  charge,
  timeZone,
  viewer,
}: {
  charge: UsageCharge;
  timeZone: string;
  viewer: Viewer | undefined;
}) {
  const { icon, one } = familyOf(charge.family);
  const parts = chargeParts(charge, viewer);
  // Uses the same time zone as the day headings. A charge made at 23:30 UTC stands under the
  // following day as 01:30 in a zone two hours ahead, and mixing the zones would put it under the
  // wrong name.
  const time = new Date(charge.created_at).toLocaleTimeString('en-GB', {
    timeZone,
    hour: '2-digit',
    minute: '2-digit',
  });
  return (
    <span data-usage-charge={charge.id} className="flex min-w-0 flex-1 items-center gap-3">
      <span className="grid h-[31px] w-[52px] flex-none place-items-center rounded-clip bg-sunk text-ink-2">
        <Icon name={icon} size={16} />
      </span>
      <span className="grid min-w-0 flex-1">
        <b className="truncate font-strong">{one}</b>
        <span title={parts} className="truncate text-tool text-ink-3">
          {parts}
        </span>
      </span>
      <span className="figures">{figure(charge.credits)}</span>
      <span className="figures w-[34px] text-right text-micro text-ink-3">{time}</span>
    </span>
  );
}
