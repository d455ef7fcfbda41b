import { useMemo, useRef, useState, type KeyboardEvent, type MouseEvent, type PointerEvent } from 'react';
import { holdsCommand } from '../../frame/platform.ts';
import { beginShelfMarquee } from './shelfMarquee.ts';

const none: ReadonlySet<string> = new Set();
/** What has presses of its own. A tile's picture is a button too, but pressing it is pressing the tile. */
const CONTROLS = 'button:not([data-opens]), input, textarea, a, [role="menu"]';

/**
 * Several files and folders at once, by Shift, the command key, or a box drawn around them. `shown`: the keys of what the
 * list shows, from top to bottom; `existing` has those too that are out of sight.
 */
export function useMediaSelection(shown: readonly string[], existing: ReadonlySet<string>) {
  const [picked, setPicked] = useState(none);
  const anchor = useRef<string>(undefined);
  /** The click that ends a press which chose something opens nothing. */
  const swallows = useRef(false);
  const chosen = useMemo(() => {
    const left = [...picked].filter((key) => existing.has(key));
    return left.length === picked.size ? picked : new Set(left);
  }, [picked, existing]);
  const choosable = () => shown.filter((key) => existing.has(key));

  function chooseUpTo(key: string) {
    const keys = choosable();
    const [one, other] = [keys.indexOf(anchor.current ?? key), keys.indexOf(key)];
    setPicked(new Set(one < 0 ? [key] : keys.slice(Math.min(one, other), Math.max(one, other) + 1)));
  }

  function toggle(key: string) {
    const next = new Set(chosen);
    if (!next.delete(key)) next.add(key);
    setPicked(next);
  }

  return {
    chosen,
    selectAll: () => setPicked(new Set(choosable())),
    clear: () => setPicked(none),
    /** For the box that scrolls the list. */
    area: {
      onPointerDown(event: PointerEvent<HTMLElement>) {
        swallows.current = false;
        const { clientX, ctrlKey, currentTarget: area, metaKey, shiftKey } = event;
        const target = event.target as Element;
        // A press in an open menu comes by here too, though it is drawn elsewhere.
        if (event.button !== 0 || !area.contains(target) || target.closest(CONTROLS)) return;
        const adds = shiftKey || ctrlKey || metaKey;
        const key = target.closest<HTMLElement>('[data-shelf-item]')?.dataset.shelfItem;
        if (key !== undefined) {
          if (!existing.has(key)) return;
          swallows.current = adds;
          if (shiftKey) return chooseUpTo(key);
          if (adds) toggle(key);
          else if (chosen.size > 0 && !chosen.has(key)) setPicked(new Set([key]));
          anchor.current = key;
          return;
        }
        const isOnScrollBar = clientX > area.getBoundingClientRect().left + area.clientWidth;
        if (isOnScrollBar) return;
        const before = adds ? [...chosen] : [];
        let last = '';
        beginShelfMarquee(event, {
          onTouch(keys) {
            swallows.current = true;
            const touched = keys.filter((one) => existing.has(one));
            if (touched.join('\n') === last) return;
            last = touched.join('\n');
            setPicked(new Set([...before, ...touched]));
          },
          onEnd: (drawn) => drawn || setPicked(none),
        });
      },
      onClickCapture(event: MouseEvent) {
        if (!swallows.current) return;
        swallows.current = false;
        event.preventDefault();
        event.stopPropagation();
      },
      onKeyDown(event: KeyboardEvent<HTMLElement>) {
        const target = event.target as Element;
        if (event.defaultPrevented || !event.currentTarget.contains(target) || target.closest(CONTROLS)) return;
        const isAll = holdsCommand(event) && event.key.toLowerCase() === 'a';
        if (!isAll && (event.key !== 'Escape' || chosen.size === 0)) return;
        event.preventDefault();
        event.stopPropagation();
        setPicked(isAll ? new Set(choosable()) : none);
      },
    },
  };
}
