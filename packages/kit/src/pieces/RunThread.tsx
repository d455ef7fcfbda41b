import type { ReactNode } from 'react';

/** What an agent did, one `RunStep` after the other on one thread. */
export function RunThread({ children }: { children: ReactNode }) {
  return (
    <ol
      data-run-thread
      className="relative pl-5 text-read before:absolute before:top-2.5 before:bottom-3 before:left-[5.5px] before:w-px before:bg-line-strong"
    >
      {children}
    </ol>
  );
}
