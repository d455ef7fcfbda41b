import type { LaunchBanner } from '@vantora/studio-contracts/flags/flagAnswer.ts';
import { useEffect, useMemo, useRef, useState } from 'react';
import { useAppearance, useResolvedChrome } from '../../frame/appearance/appearanceStore.ts';
import { useFlagAnswer } from '../../frame/flags.ts';
import { bannerScript, readBannerParts } from './bannerParts.tsx';
import { buildBannerDocument } from './buildBannerDocument.ts';
import { countView } from './countView.ts';
import { readMessage, type BannerAction } from './readMessage.ts';
import type { Turns } from './turns.ts';

/** What banners can lead to in this copy of the app. */
export interface BannerOffers {
  referenceReady: boolean;
  catalogReady: boolean;
}

interface BannerFrameProps {
  banner: LaunchBanner;
  offers: BannerOffers;
  /** Its place among the banners, and their number. */
  at: number;
  of: number;
  turns: Turns;
  /** It has the turn. Before that it loads out of sight, and says nothing. */
  live: boolean;
  /** It stands beside the one that has the turn, and shows how it ends. */
  still?: boolean;
  onLoaded?: () => void;
  onPress?: (on: boolean) => void;
  onAction?: (action: BannerAction) => void;
}

/** A stranger's page, sealed: it has an origin of its own and talks to Home by messages alone. */
export function BannerFrame(props: BannerFrameProps) {
  const { at, banner, live, of, offers, onAction, onLoaded, onPress, still = false, turns } = props;
  const frame = useRef<HTMLIFrameElement>(null);
  const { agent } = useAppearance();
  const { bannerHosts } = useFlagAnswer();
  const chrome = useResolvedChrome();
  const [firstChrome] = useState(chrome);
  const [parts, setParts] = useState<{ faces: string; glyph: string }>();
  const [isLoaded, setLoaded] = useState(false);
  useEffect(() => void readBannerParts().then(setParts), []);

  // Another theme reaches the page as a message: it goes on where it is.
  const page = useMemo(
    () =>
      parts &&
      buildBannerDocument(banner.html, bannerScript, {
        ...parts,
        ...offers,
        hosts: bannerHosts,
        agent: agent.body,
        chrome: firstChrome,
        still,
      }),
    [agent.body, banner.html, bannerHosts, firstChrome, offers, parts, still],
  );

  useEffect(() => {
    if (!live) return;
    function hear({ data, source }: MessageEvent) {
      if (source !== frame.current?.contentWindow) return;
      const message = readMessage(data);
      switch (message?.banner) {
        case 'action':
          return onAction?.(message);
        case 'progress':
          return turns.progress(message.share, message.ms);
        case 'done':
          return turns.done();
        case 'focus':
          return turns.hold({ frameFocus: message.on });
        case 'press':
          return onPress?.(message.on);
        case 'wheel':
          return scrollBelow(frame.current, message);
        case undefined:
          return;
      }
    }
    window.addEventListener('message', hear);
    return () => window.removeEventListener('message', hear);
  }, [live, onAction, onPress, turns]);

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
    () => (isLoaded && live ? countView(frame.current!.parentElement!, banner, { at, of, ...offers }) : undefined),
    [at, banner, isLoaded, live, of, offers],
  );

  if (!page) return null;
  return (
    <iframe
      ref={frame}
      title={banner.label}
      sandbox="allow-scripts"
      referrerPolicy="no-referrer"
      srcDoc={page}
      onLoad={() => {
        setLoaded(true);
        onLoaded?.();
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
