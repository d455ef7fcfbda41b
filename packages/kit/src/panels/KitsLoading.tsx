import type { ReactNode } from 'react';
import { Shimmer } from '../marks/Shimmer.tsx';

/** Stands where brand kits are about to. `lead` is what the list begins with in any case. */
export function KitsLoading({ lead }: { lead?: ReactNode }) {
  return (
    <div role="status">
      <span className="sr-only">Loading your kits…</span>
      <section aria-hidden>
        <Shimmer className="mb-3 h-4 w-28 rounded-control" />
        <ul className="grid grid-cols-[repeat(auto-fill,minmax(180px,1fr))] gap-3">
          {lead && <li>{lead}</li>}
          {[0, 1, 2].map((card) => (
            <li key={card} className="flex flex-col gap-2">
              <Shimmer className="aspect-16/10 rounded-[8px]" />
              <Shimmer className="h-3 w-2/3 rounded-control" />
            </li>
          ))}
        </ul>
      </section>
    </div>
  );
}
