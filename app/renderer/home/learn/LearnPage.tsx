/*
 * Puts the lessons section into the frame of Home, in an area that scrolls by itself.
 */
import { HomeFrame } from '../HomeFrame.tsx';
import { LearnSection } from './LearnSection.tsx';

export function LearnPage() {
  return (
    <HomeFrame>
      <main className="min-w-0 flex-1 overflow-y-auto px-7 pt-11 narrow:px-[22px]">
        <LearnSection />
      </main>
    </HomeFrame>
  );
}
