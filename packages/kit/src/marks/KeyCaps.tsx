import type { ReactNode } from 'react';
import { comboCaps } from '../keys/showCombo.ts';

/** The keys to press, one cap each. `combo` is a combination's text, such as "mod+k". */
export function KeyCaps({ combo }: { combo: string }) {
  return (
    <span className="inline-flex gap-1">
      {comboCaps(combo).map((cap) => (
        <KeyCap key={cap}>{cap}</KeyCap>
      ))}
    </span>
  );
}

/** For a key that is held while the hand does something. */
export const KeyCap = ({ children }: { children: ReactNode }) => (
  <kbd className="inline-grid h-[17px] min-w-[17px] place-items-center rounded-clip bg-hover px-1 font-sans text-micro text-ink-2 inset-ring inset-ring-line">
    {children}
  </kbd>
);
