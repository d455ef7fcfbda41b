import { topmostDialog } from '@vantora/kit/surfaces/openSurfaces.ts';
import { watchDialogs } from '@vantora/kit/surfaces/watchDialogs.ts';
import { useLayoutEffect, useState } from 'react';

/**
 * What the notices are drawn into. An open dialog keeps the keyboard inside itself, so while there are notices their
 * holder goes with it; on the page's top layer they stay in the window's corner all the same, also over a full screen.
 */
export function useNoticeHolder(hasNotices: boolean): HTMLElement {
  const [holder] = useState(() => {
    const element = Object.assign(document.createElement('div'), { popover: 'manual' });
    element.className = 'size-0 overflow-visible bg-transparent';
    // A dialog hides all else from those who listen, but for what announces itself.
    element.setAttribute('aria-live', 'polite');
    return element;
  });

  useLayoutEffect(() => {
    function place(isRaised = false) {
      const home = (hasNotices && (topmostDialog() ?? document.fullscreenElement)) || document.body;
      if (holder.parentElement === home && !isRaised) return;
      if (holder.parentElement === home) holder.hidePopover?.();
      else home.append(holder);
      holder.showPopover?.();
    }
    place();
    if (!hasNotices) return;
    const raise = () => place(true);
    const stop = watchDialogs(place);
    document.addEventListener('fullscreenchange', raise);
    return () => {
      stop();
      document.removeEventListener('fullscreenchange', raise);
    };
  }, [hasNotices, holder]);
  useLayoutEffect(() => () => holder.remove(), [holder]);
  return holder;
}
