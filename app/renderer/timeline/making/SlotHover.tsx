/*
 * Shows what a press on empty timeline space would do, in one of three ways: a line of advice
 * below the rows when nothing is hovered, a box for a new track, or a box over the gap between
 * clips. Place draws both boxes and differs only in how the label behaves when room is short.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { filmTime } from '@vantora/kit/marks/filmTime.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { TrackLayout } from '../../studio/tracks/rowGeometry.ts';
import type { Slot } from './slotAt.ts';
import { slotBox } from './slotBox.ts';

/** What a new clip is shown as before its length is known. */
const SHOWN: Seconds = 3;

/** Where a press would make something. */
export function SlotHover({ canMake, layout, slot }: { slot: Slot | null; layout: TrackLayout; canMake: boolean }) {
  const act = canMake ? 'Generate here' : 'Ask for something here';
  // The loose comparison catches two cases at once: no slot at all, and a slot whose row is null
  // because it would open a new track.
  if (slot?.row == null) {
    return (
      <>
        {!slot && (
          <p
            className="absolute left-2 flex h-5 items-center gap-1 text-micro text-ink-3"
            style={{ top: layout.geometry.height }}
          >
            <Icon name="plus" size={11} />
            {canMake ? 'Click empty space to generate on a new track' : 'Click empty space to ask for something there'}
          </p>
        )}
        {slot && (
          <Place slot={slot} layout={layout} seconds={SHOWN} name="new-track" act={act}>
            {filmTime(slot.start)} · track {layout.rows.length + 1}
          </Place>
        )}
      </>
    );
  }
  // A gap is drawn over all the room it has, whereas a new track, which has no such bound to show,
  // gets the fixed 3 seconds.
  return (
    <Place slot={slot} layout={layout} seconds={slot.room} name="gap" act={act}>
      {filmTime(slot.start)} · {slot.label}
    </Place>
  );
}

interface PlaceProps {
  slot: Slot;
  layout: TrackLayout;
  seconds: Seconds;
  name: 'gap' | 'new-track';
  act: string;
  children: React.ReactNode;
}

/**
 * A gap clips its label and hides the text when narrower than 110 pixels, leaving just the plus
 * sign, so that it does not cover the clips beside it. On a new track the label may run past the
 * box. The data attributes are undefined for the other kind, which makes React leave them out.
 */
const Place = ({ act, children, layout, name, seconds, slot }: PlaceProps) => (
  <div
    aria-hidden
    data-gap-hover={name === 'gap' ? '' : undefined}
    data-new-track-hover={name === 'new-track' ? '' : undefined}
    className="@container absolute flex items-center rounded-clip bg-accent/13 inset-ring inset-ring-accent-line"
    style={slotBox(layout, slot, seconds)}
  >
    <span
      className={`flex min-w-0 items-center gap-1.5 px-1.5 text-micro whitespace-nowrap text-ink-2 ${name === 'gap' ? 'overflow-hidden' : ''}`}
    >
      <span className="grid size-3.5 flex-none place-items-center rounded-full bg-accent text-on-accent">
        <Icon name="plus" size={10} />
      </span>
      <span className={name === 'gap' ? 'hidden truncate @min-[110px]:inline' : ''}>
        <b className="font-strong text-ink">{act}</b> <span className="figures">{children}</span>
      </span>
    </span>
  </div>
);
