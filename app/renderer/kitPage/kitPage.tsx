/*
 * Mounts a page that draws the same six groups of specimens twice, once in a paper island and once
 * in a night one. The two copies stand side by side from 1100px of width and one above the other
 * below that.
 */
import { createRoot } from 'react-dom/client';
import { ChromeIsland } from '@vantora/kit/popups/ChromeIsland.tsx';
import '../page.css';
import { ControlSpecimens } from './ControlSpecimens.tsx';
import { InspectorSpecimens } from './InspectorSpecimens.tsx';
import { MarkSpecimens } from './MarkSpecimens.tsx';
import { MoreSpecimens } from './MoreSpecimens.tsx';
import { PieceSpecimens } from './PieceSpecimens.tsx';
import { SurfaceSpecimens } from './SurfaceSpecimens.tsx';

/** Every control of the kit in every state, in both chromes: for whoever builds screens, and for pictures to compare. */
function KitPage() {
  return (
    <main className="grid h-full grid-cols-1 overflow-y-auto text-tool min-[1100px]:grid-cols-2">
      {(['paper', 'night'] as const).map((chrome) => (
        <ChromeIsland key={chrome} chrome={chrome} className="min-w-0 bg-ground px-[30px] pt-2.5 pb-9 text-ink">
          <SurfaceSpecimens />
          <ControlSpecimens />
          <MarkSpecimens />
          <PieceSpecimens />
          <InspectorSpecimens />
          <MoreSpecimens />
        </ChromeIsland>
      ))}
    </main>
  );
}

// The assertion only quiets the type checker: without an element whose id is root, createRoot
// throws and nothing is drawn.
createRoot(document.getElementById('root')!).render(<KitPage />);
