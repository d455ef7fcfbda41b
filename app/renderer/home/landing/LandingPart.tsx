import { useEffect, useRef, type ReactNode } from 'react';
import { useMotionPreference } from '../../frame/motionPreference.ts';
import { useListView } from '../projects/listView.ts';
import { keepVideosQuiet } from './keepVideosQuiet.ts';

interface LandingPartProps {
  /** Of the way to begin that it belongs to. */
  id: string;
  side: 'left' | 'right';
  /** This way is the chosen one. */
  active: boolean;
  label?: string;
  /** `live`: the person sees it. */
  children: (live: boolean) => ReactNode;
}

/** One half of a way to begin. The others stay as they were left, out of reach until they are chosen again. */
export function LandingPart({ active, children, id, label, side }: LandingPartProps) {
  const part = useRef<HTMLElement>(null);
  const isCovered = useListView((view) => view.gridOpen);
  const still = useMotionPreference() === 'still';
  const live = active && !isCovered;
  const quiet = !live || still;
  useEffect(() => (quiet ? keepVideosQuiet(part.current!) : undefined), [quiet]);
  return (
    <section
      ref={part}
      aria-label={label}
      data-landing-panel={id}
      data-landing-part={side}
      data-landing-state={active ? 'active' : 'idle'}
      inert={!active}
      className="row-start-1 flex min-h-0 min-w-0 flex-col data-[landing-part=left]:col-start-1 data-[landing-part=left]:pb-[22px] data-[landing-part=right]:col-start-2 data-[landing-state=idle]:invisible"
    >
      {children(live)}
    </section>
  );
}
