/*
 * Opens the key popup for the current ask and decides what happens to the work behind it. A save
 * with a usable key, or the way on without one, closes the popup and runs a callback from the ask.
 * Other ways out just close it, except that a reference ask has the key looked at once more. The
 * popup also measures the sidebar, so that it can sit in the space beside it.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { ExternalLinkButton } from '@vantora/kit/controls/ExternalLinkButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Dialog } from '@vantora/kit/popups/Dialog.tsx';
import { useEffect, useState } from 'react';
import { closeKeyAsk, type KeyFor, useKeyFor } from '../../frame/keyAsk.ts';
import { track } from '../../frame/reports.ts';
import { KeyHeroCard } from './KeyHeroCard.tsx';
import { isUsable } from './keyStatus.ts';
import { useMakerPages } from './makerPages.ts';
import { ZentrikKeyField } from './ZentrikKeyField.tsx';

/** Asks for the person's own key wherever something needs it, and takes up what waited for it. */
export function KeyAskHost() {
  const keyFor = useKeyFor();
  // Its dialog fades with the words that it had.
  const [last, setLast] = useState<KeyFor>();
  // Setting state while rendering makes React render again at once. The comparison keeps this from
  // looping: as soon as last is the ask, nothing more is set.
  if (keyFor && keyFor !== last) setLast(keyFor);
  const shown = keyFor ?? last;
  return shown ? <KeyPopup open={keyFor !== null} keyFor={shown} /> : null;
}

function KeyPopup({ keyFor, open }: { keyFor: KeyFor; open: boolean }) {
  const { chat = false, goOn = false, skip, then } = keyFor;
  const from = keyFor.from ?? (chat ? 'card' : 'viral');
  // goOn alone is enough for the text to promise that the work goes on, even when the ask brings
  // no callback to run here.
  const goesOn = then !== undefined || goOn;
  const pages = useMakerPages();
  // With an edge of 260 in a window 900 wide the popup is 592 wide, 900 less 260 and 48. In a
  // window of 1200 there would be room for 892, so the limit of 720 holds.
  const edge = useSidebarEdge(open);
  useEffect(() => {
    if (!open) return;
    track(`zentrik_key_hero_shown:${from}`);
    if (from === 'viral') track('viral_clone_key_step_shown');
  }, [from, open]);

  // The ask is cleared first, so that one opened by the next step is left standing. next comes
  // from this render's ask and outlives the clearing.
  function goAhead(next = then) {
    closeKeyAsk();
    next?.();
  }
  async function close() {
    closeKeyAsk();
    // Somebody may have saved the key in the settings of another window meanwhile.
    if (from !== 'reference' || !then) return;
    const key = await desktop.zentrikKey.peek().catch(() => undefined);
    if (isUsable(key)) then();
  }

  return (
    <Dialog
      open={open}
      onOpenChange={(next) => void (next || close())}
      finalFocus={() => keyFor.focus?.() ?? true}
      title={
        <span className="flex items-start gap-3">
          <span className="flex-1">Bring your own Zentrik key</span>
          <IconButton label="Close key popup" className="-mt-1 -mr-1" onClick={() => void close()}>
            <Icon name="close" />
          </IconButton>
        </span>
      }
      description={
        goesOn
          ? 'What you asked for is paid with it, and goes on as soon as the key is saved.'
          : 'What Zentrik makes for your films is then paid with it.'
      }
      className="max-h-[calc(100vh-48px)] overflow-y-auto"
      style={{ marginLeft: edge, width: `min(720px, 100vw - ${edge}px - 48px)` }}
    >
      <div data-key-hero className="mt-5 grid gap-3">
        <ZentrikKeyField
          at="popup"
          onSaved={(key) => {
            track(`zentrik_key_saved:${from}:${goesOn ? 'yes' : 'no'}`);
            // A key that was saved but isn't usable leaves the popup open, so the field can say
            // what is wrong with it.
            if (isUsable(key)) goAhead();
          }}
        />
        <span className="flex gap-2 empty:hidden">
          {pages && <ExternalLinkButton href={pages.apiKeys}>Create Zentrik API key</ExternalLinkButton>}
          {skip && <Button onClick={() => goAhead(skip)}>Go on without a key</Button>}
        </span>
        <KeyHeroCard />
      </div>
    </Dialog>
  );
}

/** Where the list of projects ends, to the pixel; 0 while it is folded or not there. */
function useSidebarEdge(isNeeded: boolean): number {
  const [edge, setEdge] = useState(0);
  useEffect(() => {
    const sidebar = document.querySelector('[data-session-sidebar]');
    // While the popup is closed the last edge is kept, so it doesn't jump sideways as it fades.
    if (!isNeeded || !sidebar) return;
    const measure = () => {
      const { right, width } = sidebar.getBoundingClientRect();
      setEdge(width > 0 ? Math.round(right) : 0);
    };
    // A ResizeObserver reports once as soon as it observes, so measure needs no first call. The
    // document is watched as well, so that a new window size measures again.
    const observer = new ResizeObserver(measure);
    observer.observe(sidebar);
    observer.observe(document.documentElement);
    return () => observer.disconnect();
  }, [isNeeded]);
  return edge;
}
