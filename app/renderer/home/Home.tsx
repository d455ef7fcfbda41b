import { HomeFrame } from './HomeFrame.tsx';
import { StartArea } from './start/StartArea.tsx';
import { StartFrom } from './start/StartFrom.tsx';
import { TopBar } from './TopBar.tsx';
import { ProjectsWall } from './wall/ProjectsWall.tsx';

/** Where a film begins: what it is about on the left, the films there are on the right. */
export function Home() {
  return (
    <HomeFrame>
      <main className="flex min-w-0 flex-1 flex-col px-7 narrow:px-[22px]">
        <TopBar />
        <StartFrom />
        <div className="isolate grid min-h-0 flex-1 grid-cols-[minmax(400px,5fr)_7fr] grid-rows-1 gap-9 narrow:grid-cols-[minmax(360px,6fr)_5fr] narrow:gap-[26px]">
          <StartArea />
          <ProjectsWall />
        </div>
      </main>
    </HomeFrame>
  );
}
