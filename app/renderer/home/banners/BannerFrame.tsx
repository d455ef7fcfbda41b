import type { LaunchBanner } from '@vantora/studio-contracts/flags/flagAnswer.ts';
import { useEffect, useMemo, useRef, useState } from 'react';
import { useAppearance, useResolvedChrome } from '../../frame/appearance/appearanceStore.ts';
import { useFlagAnswer } from '../../frame/flags.ts';
import { bannerScript, readBannerParts } from './bannerParts.tsx';
import { buildBannerDocument } from './buildBannerDocument.ts';
import { countView } from './countView.ts';
import { readMessage } from './readMessage.ts';
import type { Turns } from './turns.ts';

interface BannerFrameProps {
  banner: LaunchBanner;
  /** Its place among the banners, and their number. */
  at: number;
  of: number;
  turns: Turns;
  /** It has the turn. Before that it loads out of sight, and says nothing. */
  live: boolean;
  onLoaded: () => void;
  onAction: (action: string) => void;
}

/** A stranger's page, sealed: it has an origin of its own and talks to Home by messages alone. */
export function BannerFrame({ at, banner, live, of, onAction, onLoaded, turns }: BannerFrameProps) {
  const frame = useRef<HTMLIFrameElement>(null);
  const { agent } = useAppearance();
  const { bannerHosts } = useFlagAnswer();
  const chrome = useResolvedChrome();
  const [firstChrome] = useState(chrome);
  const [parts, setParts] = useState<{ faces: string; glyph: string }>();
  const [isLoaded, setLoaded] = useState(false);
  const [isPressed, setPressed] = useState(false);
  useEffect(() => void readBannerParts().then(setParts), []);

  // Another theme reaches the page as a message: it goes on where it is.
  const page = useMemo(
    () =>
      parts &&
      buildBannerDocument(banner.html, bannerScript, {
        ...parts,
        hosts: bannerHosts,
        agent: agent.body,
        chrome: firstChrome,
      }),
    [agent.body, banner.html, bannerHosts, firstChrome, parts],
  );

  useEffect(() => {
    if (!live) return;
    function hear({ data, source }: MessageEvent) {
      if (source !== frame.current?.contentWindow) return;
      const message = readMessage(data);
      switch (message?.banner) {
        case 'action':
          return onAction(message.action);
        case 'progress':
          return turns.progress(message.share, message.ms);
        case 'done':
          return turns.done();
        case 'focus':
          return turns.hold({ frameFocus: message.on });
        case 'press':
          return setPressed(message.on);
        case 'wheel':
          return scrollBelow(frame.current, message);
        case undefined:
          return;
      }
    }
    window.addEventListener('message', hear);
    return () => window.removeEventListener('message', hear);
  }, [live, onAction, turns]);

  useEffect(() => {
    if (!isLoaded) return;
    const order = (banner: string, fields: object) =>
      frame.current?.contentWindow?.postMessage({ banner, ...fields }, '*');
    order('chrome', { chrome });
    // Until it is seen it does not begin.
    const tellHeld = () => order('hold', { on: !live || turns.isHeld() });
    tellHeld();
    return turns.onHold(tellHeld);
  }, [chrome, isLoaded, live, turns]);

  useEffect(
    () => (isLoaded && live ? countView(frame.current!.parentElement!, banner.featureFlag, { at, of }) : undefined),
    [at, banner.featureFlag, isLoaded, live, of],
  );

  if (!page) return null;
  return (
    <iframe
      ref={frame}
      title={banner.label}
      sandbox="allow-scripts"
      referrerPolicy="no-referrer"
      srcDoc={page}
      data-pressed={isPressed || undefined}
      onLoad={() => {
        setLoaded(true);
        onLoaded();
      }}
      className="pb-html block size-full border-0"
    />
  );
}

/** A turn of the wheel over a banner is meant for what it lies on. */
function scrollBelow(
  frame: HTMLElement | null,
  { ctrl, dx, dy, mode }: { dx: number; dy: number; mode: number; ctrl: boolean },
) {
  if (!frame || ctrl) return;
  // First as if it were turned over the frame itself: the page may have a use for it.
  const turn = { bubbles: true, cancelable: true, deltaX: dx, deltaY: dy, deltaMode: mode };
  if (!frame.dispatchEvent(new WheelEvent('wheel', turn))) return;
  const pixels = mode === WheelEvent.DOM_DELTA_LINE ? 16 : mode === WheelEvent.DOM_DELTA_PAGE ? innerHeight : 1;
  for (let element = frame.parentElement; element; element = element.parentElement) {
    const scrolls =
      /auto|scroll/.test(getComputedStyle(element).overflowY) && element.scrollHeight > element.clientHeight;
    if (scrolls) return element.scrollBy(dx * pixels, dy * pixels);
  }
}
