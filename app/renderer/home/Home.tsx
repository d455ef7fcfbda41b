import { HomeFrame } from './HomeFrame.tsx';
import { homeDrag } from './landing/homeDrag.ts';
import { Landing } from './landing/Landing.tsx';
import { TopBar } from './topBar/TopBar.tsx';

/** Where a film begins: what it is about on the left, the films there are on the right. */
export function Home() {
  return (
    <HomeFrame>
      <div {...homeDrag} className="flex min-w-0 flex-1 flex-col px-7 narrow:px-[22px]">
        <TopBar />
        <Landing />
      </div>
    </HomeFrame>
  );
}
