/*
 * Draws the filter column beside the wall and the handle that sets its width. Both share the
 * object from useFilterPanelWidth: the handle calls resize, reset and animate, and the aside reads
 * the resulting width and `still`. View, picks and onPicks pass through the rest props to the
 * chips and the footer, so no pick is stored here. While closed, the aside stays mounted at width
 * 0 with its contents left out.
 */
import type { KeyboardEvent, PointerEvent } from 'react';
import type { FilterLineProps } from './AppliedFilters.tsx';
import { facetKeys, facets, type FacetKey } from './facets.data.ts';
import { FacetChips, MotionChips } from './FacetChips.tsx';
import { FilterFooter } from './NoMatches.tsx';
import type { FilterPanelWidth } from './useFilterPanelWidth.ts';
import { optionsOf } from './wallView.ts';

/**
 * Built once at load. The Set keeps the order of first appearance, so sections and their facets
 * follow the order of `facets`: the first is "What it is" with kind, part and motion.
 */
const sections = [...new Set(facetKeys.map((key) => facets[key].section))].map((title) => ({
  title,
  keys: facetKeys.filter((key) => facets[key].section === title),
}));

interface FilterPanelProps extends FilterLineProps {
  width: FilterPanelWidth;
  isOpen: boolean;
  onClose: () => void;
  onClearWords: () => void;
}

/** All filters beside the wall, each with what it would leave. */
export function FilterPanel({ isOpen, onClearWords, onClose, width, ...line }: FilterPanelProps) {
  // The inner boxes have the full width from the start, so while the aside grows its contents are
  // clipped rather than wrapped anew in every frame. `still` drops the transition during a resize;
  // with it the edge would lag behind the pointer.
  return (
    <>
      <FilterPanelResizer width={width} isOpen={isOpen} onClose={onClose} />
      <aside
        aria-label="Filters"
        inert={!isOpen}
        className={`flex flex-none flex-col overflow-hidden ${width.still ? '' : 'transition-[width] duration-(--time-panel) ease-glide'}`}
        style={{ width: isOpen ? width.width : 0 }}
      >
        <div className="flex min-h-0 flex-1 flex-col gap-4 overflow-y-auto pb-4" style={{ width: width.width }}>
          {isOpen &&
            sections.map(({ keys, title }) => <FilterSection key={title} title={title} facets={keys} {...line} />)}
        </div>
        {isOpen && (
          <div className="pb-4 empty:hidden" style={{ width: width.width }}>
            <FilterFooter {...line} onClearWords={onClearWords} />
          </div>
        )}
      </aside>
    </>
  );
}

function FilterSection({ facets: keys, title, ...line }: FilterLineProps & { title: string; facets: FacetKey[] }) {
  // optionsOf also lists values whose count is 0, so picks and words do not make a row vanish. A
  // row goes only when no idea in the view has a value for its facet.
  const rows = keys.filter((key) => optionsOf(line.view, line.picks, key).length > 0);
  if (rows.length === 0) return null;
  return (
    <section aria-label={title} className="flex flex-col gap-3">
      <h3 className="px-2 text-tool text-ink-3">{title}</h3>
      {rows.map((key) => (
        <div key={key}>
          <p aria-hidden className="px-2 pb-1 text-tool font-strong">
            {facets[key].label}
          </p>
          {key === 'motion' ? <MotionChips {...line} /> : <FacetChips facet={key} {...line} />}
        </div>
      ))}
    </section>
  );
}

const keyStep = 16;
const farStep = 64;

function FilterPanelResizer({ isOpen, onClose, width }: Pick<FilterPanelProps, 'isOpen' | 'onClose' | 'width'>) {
  const { animate, least, max, reset, resize, width: now } = width;

  function drag(event: PointerEvent<HTMLDivElement>) {
    if (event.button !== 0) return;
    const { currentTarget: handle, clientX: from, pointerId } = event;
    // Capture keeps the moves coming once the pointer has left the thin handle. It is lost on
    // release and on cancel alike, so one listener ends the drag in both cases.
    handle.setPointerCapture(pointerId);
    // `now` and `from` stay as they were when the drag began, so each move is measured from the
    // start and nothing adds up. The panel lies right of the handle: from 300 wide, moving from x
    // 900 to 860 asks for 340, which resize then clamps.
    const move = ({ clientX }: globalThis.PointerEvent) => resize(now + from - clientX);
    handle.addEventListener('pointermove', move);
    handle.addEventListener(
      'lostpointercapture',
      () => {
        handle.removeEventListener('pointermove', move);
        animate();
      },
      { once: true },
    );
  }
  function press(event: KeyboardEvent) {
    const step = event.shiftKey ? farStep : keyStep;
    // Left widens, as in dragging: Shift+ArrowLeft at 300 asks for 364. Steps past a limit are
    // clamped in resize.
    const widths: Record<string, number> = { ArrowLeft: now + step, ArrowRight: now - step, Home: max, End: least };
    if (event.key === 'Escape') onClose();
    else if (Object.hasOwn(widths, event.key)) resize(widths[event.key]!);
    else return;
    // Reached only by handled keys, so Tab still moves the focus, while arrows do not scroll and
    // Escape goes no further up.
    event.preventDefault();
    event.stopPropagation();
  }
  return (
    <div
      role="separator"
      aria-orientation="vertical"
      aria-label="Resize filters"
      aria-valuemin={least}
      aria-valuemax={max}
      aria-valuenow={now}
      tabIndex={0}
      hidden={!isOpen}
      onPointerDown={drag}
      onDoubleClick={reset}
      onKeyDown={press}
      onKeyUp={animate}
      className="mx-1.5 mb-4 w-1.5 flex-none cursor-col-resize rounded-pill transition-colors hover:bg-line focus-visible:bg-line"
    />
  );
}
