import { useEffect, useState } from 'react';

type RendererState = 'checking' | 'available' | 'damaged' | 'unknown';

/** Whether the programs that make videos run on this computer. */
export function useRendererCheck() {
  const [state, setState] = useState<RendererState>('checking');
  useEffect(() => {
    if (state !== 'checking') return;
    desktop.render.ffmpegStatus().then(
      ({ ok }) => setState(ok ? 'available' : 'damaged'),
      () => setState('unknown'),
    );
  }, [state]);
  return { state, again: () => setState('checking') };
}
