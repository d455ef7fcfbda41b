/*
 * Sets the stage on which a kit is made: the found pieces, sparks, rings and Zibbo, with the
 * scan's progress in the middle and a caption for the end. React only renders these elements,
 * mostly invisible and marked by data attributes, while runMakingScene gets the root element and
 * works on it outside React. Its return value is the effect's cleanup, so a scene ends with the
 * view.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Zibbo } from '@vantora/kit/marks/Zibbo.tsx';
import { useReducedMotion } from '@vantora/kit/surfaces/useReducedMotion.ts';
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { useEffect, useEffectEvent, useRef } from 'react';
import type { ScanJob } from '../followScan.ts';
import { KitPiece } from './KitPiece.tsx';
import { kitPieces, pieceId } from './kitPieces.ts';
import { runMakingScene } from './makingScene.ts';
import { ScanChecklist } from './ScanChecklist.tsx';

interface MakingViewProps {
  kit: BrandKit;
  name: string;
  job: ScanJob | null;
  said: string | undefined;
  isDone: boolean;
  onOpen: () => void;
}

const [SPARKS, RINGS] = [8, 6];
/**
 * Gives the numbers from 0 up, so places(3) is [0, 1, 2]; they serve as keys, which is enough as
 * these elements never change order.
 */
const places = (count: number) => Array.from({ length: count }, (_, place) => place);

/** What is found of a brand floats around Zibbo, who makes a kit of it. */
export function MakingView({ isDone, job, kit, name, onOpen, said }: MakingViewProps) {
  const root = useRef<HTMLDivElement>(null);
  const still = useReducedMotion();
  // Lets the running scene ask for the newest isDone. As a dependency of the effect it would tear
  // the scene down and start it anew at the very moment the kit is done; only a change of the
  // reduced motion setting does that.
  const isOver = useEffectEvent(() => isDone);
  useEffect(() => runMakingScene(root.current!, { still, isDone: () => isOver() }), [still]);
  return (
    <div ref={root} data-making-scene className="relative isolate -mx-7 min-h-0 flex-1 overflow-clip narrow:-mx-[22px]">
      <div aria-hidden className="pointer-events-none absolute inset-0">
        {kitPieces(kit, true).map((piece) => (
          <KitPiece key={pieceId(piece)} kit={kit} name={name} piece={piece} />
        ))}
        {places(SPARKS).map((spark) => (
          <i key={spark} data-forge-spark className="absolute top-0 left-0 z-1000 size-1.5 rounded-full opacity-0" />
        ))}
        {places(RINGS).map((ring) => (
          <i key={ring} data-forge-ring className="absolute top-0 left-0 z-1000 rounded-full opacity-0" />
        ))}
        <span data-forge-zibbo className="absolute top-0 left-0 z-1000 opacity-0">
          <Zibbo size={100} />
        </span>
      </div>
      <div className="pointer-events-none absolute inset-0 z-(--layer-sticky) grid place-items-center">
        <ScanChecklist job={job} said={said} />
      </div>
      <ReadyCaption name={name} label="See what's in it" isDone={isDone} onOpen={onOpen} />
    </div>
  );
}

interface ReadyCaptionProps {
  name: string;
  label: string;
  isDone: boolean;
  onOpen: () => void;
}

/**
 * The status element is there from the start and its words come only when the kit is done, because
 * screen readers announce what changes inside a status they already know.
 */
function ReadyCaption({ isDone, label, name, onOpen }: ReadyCaptionProps) {
  return (
    <div
      role="status"
      data-finish-caption
      className="absolute inset-x-0 top-[calc(50%+104px)] z-(--layer-floating) grid justify-items-center gap-3 text-center opacity-0"
    >
      {isDone && (
        <>
          <p className="cut-wide text-[24px] leading-[30px]">{name} is ready</p>
          <Button kind="go" size="home" onClick={onOpen}>
            {label}
          </Button>
        </>
      )}
    </div>
  );
}
