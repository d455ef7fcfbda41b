import type { ReactNode } from 'react';

/** What leads on stays in sight, however long the question is. */
export const Foot = ({ children }: { children: ReactNode }) => (
  <div className="sticky -bottom-3 z-1 -mx-3.5 -mb-3 flex flex-wrap gap-1 bg-ground px-3.5 py-2.5">{children}</div>
);
