const [lowest, highest] = [80, 2000];

interface PageListener {
  /** Only what the system's browser would be handed. */
  onOpenAsk: (address: URL) => void;
  onHeight: (pixels: number) => void;
}

/** Hears what the page in one frame wants. The page is a stranger's: nothing else of it is read. Answers the stop. */
export function pageOpenListener(
  frame: Pick<HTMLIFrameElement, 'contentWindow'>,
  { onHeight, onOpenAsk }: PageListener,
) {
  let known = 0;
  function hear({ data, source }: MessageEvent<{ type?: unknown; url?: unknown; height?: unknown } | null>) {
    if (!source || source !== frame.contentWindow) return;
    if (data?.type === 'vantora-page-open' && typeof data.url === 'string') {
      const address = URL.canParse(data.url) && new URL(data.url);
      if (address && address.protocol === 'https:') onOpenAsk(address);
    } else if (data?.type === 'vantora-page-height' && Number.isFinite(data.height)) {
      const height = Math.min(highest, Math.max(lowest, Math.round(data.height as number)));
      if (height !== known) onHeight((known = height));
    }
  }
  addEventListener('message', hear);
  return () => removeEventListener('message', hear);
}
