/*
 * Shows the keys of an open film in a popover, grouped by where they work, followed by gestures
 * made with a key held down. Whether it is open lives in a small store of its own, so a menu item
 * elsewhere can open it without holding the component. The key rows come from the person's current
 * key map, while the pointer gestures are a fixed list written out here.
 */
import { shortcutRows } from '@vantora/kit/keys/shortcutRows.ts';
import { comboCaps, showCombo } from '@vantora/kit/keys/showCombo.ts';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { RefObject } from 'react';
import { create } from 'zustand';
import { useKeyMap } from '../../frame/personKeys.ts';

/**
 * The popover has no trigger: others open it with `setState({ open: true })`, and it writes its
 * own closing back here.
 */
export const useShortcutSheet = create<{ open: boolean }>(() => ({ open: false }));

/**
 * Scope of the rows and heading for it, in the order shown. A row whose scope is not listed here
 * does not appear in the sheet.
 */
const places = [
  ['timeline', 'Timeline'],
  ['grid', 'On a clip'],
  ['film', 'Player'],
  ['stage', 'Picture'],
  ['project', 'Everywhere'],
] as const;

/** What the hand does with a key held down. */
const drags: [label: string, held: string[], what: string][] = [
  ['Move a cut: both clips change', ['alt'], 'drag an end'],
  ['Show another part of a recording', ['mod', 'alt'], 'drag a clip'],
  ['Move a clip without its linked sound', ['alt'], 'drag a clip'],
  ['Choose a stretch of the film', ['shift'], 'drag the ruler'],
];
/**
 * Gives the cap for a modifier alone. Enter only completes the combination, and the first cap is
 * the one kept, so "alt" is looked up as "alt+Enter".
 */
const capOf = (modifier: string) => comboCaps(`${modifier}+Enter`)[0];

/** All keys of an open film, by where they work. */
export function ShortcutSheet({ anchor }: { anchor: RefObject<Element | null> }) {
  // The anchor is passed in, since the sheet stands beside a button that belongs to another
  // component.
  const open = useShortcutSheet((sheet) => sheet.open);
  return (
    <Popover
      aria-label="Shortcuts and tools"
      anchor={anchor}
      side="top"
      align="end"
      open={open}
      onOpenChange={(wanted) => useShortcutSheet.setState({ open: wanted })}
      className="max-h-[min(70vh,560px)] w-[560px] max-w-[calc(100vw-32px)] overflow-y-auto"
    >
      <Keys />
    </Popover>
  );
}

function Keys() {
  // The rows are made once for all sections and filtered by scope below. `Keys` is a component of
  // its own inside the popover, so the key map is read where the rows are drawn.
  const rows = shortcutRows({ map: useKeyMap(), placeKey: () => ({}), offersShortcuts: true });
  return (
    <div className="columns-2 gap-6">
      {places.map(([scope, name]) => (
        <section key={scope} className="mb-3 break-inside-avoid">
          <h3 className="mb-1 font-title">{name}</h3>
          <dl>
            {rows
              .filter((row) => row.scope === scope)
              .map(({ id, label, text }) => (
                <div key={id} className="flex items-baseline gap-3 py-0.5 text-ink-2">
                  <dt className="min-w-0 flex-1">{label}</dt>
                  <dd className="flex-none text-ink">{showCombo(text)}</dd>
                </div>
              ))}
          </dl>
        </section>
      ))}
      <section className="mb-3 break-inside-avoid">
        <h3 className="mb-1 font-title">With the pointer</h3>
        <dl>
          {drags.map(([label, held, what]) => (
            <div key={label} className="flex items-baseline gap-3 py-0.5 text-ink-2">
              <dt className="min-w-0 flex-1">{label}</dt>
              <dd className="flex-none text-ink">{[...held.map(capOf), what].join(' + ')}</dd>
            </div>
          ))}
        </dl>
      </section>
    </div>
  );
}
