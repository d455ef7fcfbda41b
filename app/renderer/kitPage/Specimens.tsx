/*
 * Layout pieces for pages of samples: a titled block, a grid of three columns, and one sample with
 * its caption. They keep no state and draw whatever children they are given, so they can be nested
 * freely.
 */
import type { ReactNode } from 'react';

export function Section({ title, words, children }: { title: string; words: string; children: ReactNode }) {
  return (
    <section className="pt-[26px]">
      <header className="mb-3">
        <h2 className="cut-wide text-title">{title}</h2>
        <p className="mt-px text-ink-2">{words}</p>
      </header>
      {children}
    </section>
  );
}

export function Thirds({ children }: { children: ReactNode }) {
  return <div className="grid grid-cols-3 gap-x-4 gap-y-3.5">{children}</div>;
}

export function Specimen({ name, children }: { name: ReactNode; children: ReactNode }) {
  // The row has a least height, so captions under low samples stand level; a taller sample pushes
  // its own caption down.
  return (
    <div className="flex min-w-0 flex-col gap-1.5">
      <div className="flex min-h-7 flex-wrap items-center gap-x-3 gap-y-1">{children}</div>
      <small className="text-micro text-ink-3">{name}</small>
    </div>
  );
}
