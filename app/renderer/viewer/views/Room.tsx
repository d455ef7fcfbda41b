import { ChromeIsland } from '@vantora/kit/popups/ChromeIsland.tsx';
import type { ReactNode } from 'react';

/** The dark room for what has a picture or a sound. */
export function Room({ children }: { children: ReactNode }) {
  return (
    <ChromeIsland
      chrome="night"
      className="relative flex min-w-0 flex-1 flex-col overflow-hidden rounded-panel bg-stage text-ink"
    >
      {children}
    </ChromeIsland>
  );
}

/** The light place for what is read. */
export function Sheet({ children }: { children: ReactNode }) {
  return <div className="relative flex min-w-0 flex-1 flex-col overflow-hidden rounded-panel bg-field">{children}</div>;
}
