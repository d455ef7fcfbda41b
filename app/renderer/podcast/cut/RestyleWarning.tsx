import type { ReactNode } from 'react';
import { Told } from '../Told.tsx';

/** Before an episode is cut anew that the person has worked on. `children`: the ways on from there. */
export function RestyleWarning({ children }: { children: ReactNode }) {
  return (
    <Told data-podcast-restyle-warning tone="waiting" title="A restyle makes the episode again" actions={children}>
      <p>What you changed in the Script since it was made (cuts and retyped words) is dropped.</p>
      <p className="text-micro">Undo brings them back.</p>
    </Told>
  );
}
