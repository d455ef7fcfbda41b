/*
 * Lays a kit out in one scrolling box: the lead and the pinned sections in a sticky column on the
 * left, the numbered sections on the right, and a rail of buttons on top. On each scroll the
 * places of the sections are measured in the DOM, and the rail marks the one being read. A click
 * in the rail sets that mark by hand and holds it until a wheel, a pointer or a key gives it back
 * to the scrolling.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { useLayoutEffect, useRef, useState, type ReactNode, type Ref } from 'react';
import { readingAt } from './readingAt.ts';

export interface KitSection {
  id: string;
  title: string;
  /**
   * Stands over the section in place of the title, which the rail goes on using.
   */
  heading?: string | undefined;
  lede?: string | undefined;
  body: ReactNode;
  /** Controls beside the heading. */
  edits?: ReactNode;
  /**
   * Shown in the rail when it is above zero.
   */
  count?: number | undefined;
  /** Stands under the frames, as it is and without a number. */
  pinned?: boolean | undefined;
}

interface KitReaderProps {
  sections: readonly KitSection[];
  /** What the sections are about: frames, and what is to be said of them. */
  lead: ReactNode;
}

/**
 * The section sets this id, and both measuring and jumping look it up, so all three have to go
 * through here.
 */
const elementId = (id: string) => `kit-${id}`;

/** What a film looks like on the left, the pieces it is made of on the right. */
export function KitReader({ lead, sections }: KitReaderProps) {
  const reader = useRef<HTMLDivElement>(null);
  const [reading, setReading] = useState(sections[0]?.id);
  /** The section that was asked for keeps its mark until the person scrolls on. */
  const asked = useRef<string>(undefined);
  const numbered = sections.filter(({ pinned }) => !pinned);
  // A string, so that the effect below compares the ids by value and not by array. It is split at
  // its commas again, so no id may contain one.
  const ids = sections.map(({ id }) => id).join();

  // Places are counted from the reader's own upper edge: a section at 300 in the window, with the
  // reader at 92, stands at 208. An id without an element is passed over.
  function follow() {
    const { clientHeight, scrollHeight, scrollTop } = reader.current!;
    const top = reader.current!.getBoundingClientRect().top;
    const places = ids.split(',').flatMap((id) => {
      const element = document.getElementById(elementId(id));
      return element ? [{ id, top: element.getBoundingClientRect().top - top }] : [];
    });
    // The 1 allows for fractions of a pixel: with 2000 of content in a box of 800, the end begins
    // at 1199. Content that fits without scrolling is never at its end.
    const isAtEnd = scrollHeight > clientHeight && scrollTop + clientHeight >= scrollHeight - 1;
    setReading(asked.current ?? readingAt(places, isAtEnd));
  }
  // eslint-disable-next-line react-hooks/exhaustive-deps -- the sections' order says when to look again
  useLayoutEffect(follow, [ids]);

  // The ref is set before the scrolling starts, because that fires scroll events too, and follow
  // would otherwise mark each section on the way.
  function goTo(id: string) {
    asked.current = id;
    setReading(id);
    const calm = matchMedia('(prefers-reduced-motion: reduce)').matches;
    document.getElementById(elementId(id))?.scrollIntoView({ behavior: calm ? 'auto' : 'smooth' });
  }
  // Not tied to scroll events, since goTo causes those itself. A press on a rail button also comes
  // through here, but before its click, which then sets the mark anew.
  const moveOn = () => (asked.current = undefined);

  return (
    <div
      ref={reader}
      data-kit-reader
      onScroll={follow}
      onWheel={moveOn}
      onPointerDown={moveOn}
      onKeyDown={moveOn}
      className="@container -mx-2 min-h-0 flex-1 scroll-pt-14 overflow-y-auto px-2 [overflow-anchor:none]"
    >
      <KitSectionsRail {...{ sections, reading, goTo }} numbered={numbered.map(({ id }) => id)} />
      <div className="mx-auto grid max-w-[1240px] grid-cols-[minmax(0,7fr)_minmax(0,5fr)] gap-9 pb-10 narrow:grid-cols-2 narrow:gap-6">
        <div>
          <div ref={keepInView} className="sticky grid content-start gap-7">
            {lead}
            {sections
              .filter(({ pinned }) => pinned)
              .map(({ body, id }) => (
                <div key={id}>{body}</div>
              ))}
          </div>
        </div>
        <div className="grid content-start gap-7">
          {numbered.map((section, place) => (
            <KitNumberedSection key={section.id} section={section} number={place + 1} />
          ))}
        </div>
      </div>
    </div>
  );
}

/**
 * Pixels kept free for the rail. It equals the reader's scroll-pt-14 at a root size of 16px, so
 * the two change together.
 */
const RAIL = 56;

/** The frames stay beside the pieces that change them: what is taller than the page stays with its lower end. */
function keepInView(column: HTMLElement | null) {
  // Defined outside the component so that the ref keeps its identity; a new function on each
  // render would detach and observe again each time.
  const reader = column?.closest('[data-kit-reader]');
  if (!column || !reader) return;
  // In a reader of 800, a column of 600 sticks at 56, below the rail. One of 1000 gets 800 − 1000
  // − 24 = −224, so it scrolls along until its lower end is 24 above the reader's, and stays
  // there.
  const sizes = new ResizeObserver(() => {
    column.style.top = `${Math.min(RAIL, reader.clientHeight - column.offsetHeight - 24)}px`;
  });
  sizes.observe(column);
  sizes.observe(reader);
  // React calls this when the column goes away, which ends the observing.
  return () => sizes.disconnect();
}

interface KitSectionsRailProps {
  sections: readonly KitSection[];
  numbered: readonly string[];
  reading: string | undefined;
  goTo: (id: string) => void;
  ref?: Ref<HTMLElement>;
}

/**
 * Numbers count the numbered sections alone: with the second of three pinned, the rail shows 1,
 * none and 2, the same as the headings.
 */
function KitSectionsRail({ goTo, numbered, reading, ref, sections }: KitSectionsRailProps) {
  return (
    <nav
      ref={ref}
      aria-label="Kit sections"
      className="sticky top-0 z-(--layer-sticky) -mx-2 mb-3 flex gap-0.5 overflow-x-auto bg-ground px-1 py-1.5 [scrollbar-width:none]"
    >
      {sections.map(({ count = 0, id, title }) => (
        <button
          key={id}
          type="button"
          aria-current={reading === id ? 'location' : undefined}
          onClick={() => goTo(id)}
          className={classNames(
            'flex h-control flex-none items-center gap-1.5 rounded-pill px-2.5 text-tool font-strong transition-colors hover:bg-hover hover:text-ink',
            reading === id ? 'bg-chosen text-ink' : 'text-ink-2',
          )}
        >
          {numbered.includes(id) && (
            <span className="figures hidden text-ink-3 @4xl:inline">{numbered.indexOf(id) + 1}</span>
          )}
          {title}
          {count > 0 && <span className="figures text-ink-3">{count}</span>}
        </button>
      ))}
    </nav>
  );
}

function KitNumberedSection({ number, section }: { section: KitSection; number: number }) {
  // The section is named by its heading alone; the number is hidden from screen readers.
  const { body, edits, heading, id, lede, title } = section;
  return (
    <section id={elementId(id)} aria-labelledby={`${elementId(id)}-name`} className="min-w-0">
      <header className="mb-1.5 flex min-h-control items-center gap-1">
        <span aria-hidden className="figures cut-wide w-5 flex-none text-title text-ink-3">
          {number}
        </span>
        <h2 id={`${elementId(id)}-name`} className="mr-auto text-body font-strong">
          {heading ?? title}
        </h2>
        {edits}
      </header>
      {lede && <p className="-mt-1 mb-2 max-w-[62ch] text-tool text-ink-2">{lede}</p>}
      {body}
    </section>
  );
}
