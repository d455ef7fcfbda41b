/*
 * Lays out a row of cards for the kinds of films, the wall of projects below it, and the launch
 * dialog. A press on a card goes to openProduct, which fills the prompt, changes the way to begin,
 * or opens a list. For the motions it only sets a store, so LaunchList has to be mounted for
 * anything to appear.
 */
import { useReducedMotion } from '@vantora/kit/surfaces/useReducedMotion.ts';
import { useEffect, useRef } from 'react';
import { followInDock } from '../motion/dockRow.ts';
import { ProjectsWall } from '../wall/ProjectsWall.tsx';
import { LaunchList } from './LaunchList.tsx';
import { openProduct, useProducts } from './openProduct.ts';

/** Kinds of films to begin with, above the person's own. */
export function ProductColumn({ live }: { live: boolean }) {
  // Four cards instead of five while the library holds neither moments nor templates; the cards
  // share the width evenly either way.
  const products = useProducts();
  const row = useRef<HTMLUListElement>(null);
  const calm = useReducedMotion();
  // What followInDock returns becomes the effect's cleanup, so turning reduced motion on ends the
  // following, and turning it off begins it anew. The cards take their shift and scale from
  // --dock-x and --dock-s.
  useEffect(() => (calm ? undefined : followInDock(row.current!)), [calm]);
  return (
    <>
      <ul ref={row} aria-label="Kinds of films" className="mb-6 flex flex-none gap-2 pt-3">
        {products.map((product) => (
          <li
            key={product.id}
            className="min-w-0 flex-1 origin-bottom translate-x-(--dock-x) scale-(--dock-s) transition-[translate,scale] duration-75"
          >
            <button
              type="button"
              data-new-home-card={product.id}
              onClick={() => openProduct(product, 'card')}
              className="flex h-full w-full flex-col gap-1.5 rounded-panel bg-sunk p-3 text-left transition-colors hover:bg-hover active:bg-press narrow:items-center narrow:px-0"
            >
              <product.Icon size={18} stroke={1.75} />
              <span className="text-read font-strong narrow:text-micro">{product.label}</span>
              <span className="text-tool text-ink-2 narrow:hidden">{product.line}</span>
            </button>
          </li>
        ))}
      </ul>
      <h2 className="mb-2.5 flex-none text-body leading-8 font-strong">Projects</h2>
      <div data-home-projects className="relative flex min-h-0 flex-1 flex-col">
        <ProjectsWall live={live} />
      </div>
      <LaunchList />
    </>
  );
}
