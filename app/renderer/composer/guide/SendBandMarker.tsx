import { useEffect, useRef } from 'react';

/** Tells the guide that its place on the send band still holds. It yields when the chat changes its size. */
export function SendBandMarker({ onYield }: { onYield: () => void }) {
  const marker = useRef<HTMLElement>(null);
  useEffect(() => {
    const column = marker.current!.closest<HTMLElement>('.chat-column')!;
    const { offsetHeight, offsetWidth } = column;
    const sizes = new ResizeObserver(() => {
      if (column.offsetWidth !== offsetWidth || column.offsetHeight !== offsetHeight) onYield();
    });
    sizes.observe(column);
    return () => sizes.disconnect();
  }, [onYield]);
  return <i ref={marker} hidden data-send-band />;
}
