import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import { Tab } from '@vantora/kit/controls/Tab.tsx';
import { TabList } from '@vantora/kit/controls/TabList.tsx';
import { useFilm, useFilmState } from '../studio/FilmContext.ts';

/** Above the picture: what is shown, and whether an agent is changing it. */
export function StageTop() {
  const { show } = useFilm();
  const locks = useFilmState((state) => state.locks);
  const scene = useFilmState((state) => state.scene);
  return (
    <>
      <TabList
        label="What the stage shows"
        value={scene ? 'scene' : 'film'}
        onChange={(shown) => shown === 'film' && show(null)}
      >
        <Tab value="film">Film</Tab>
        {scene && <Tab value="scene">{scene.label}</Tab>}
      </TabList>
      <span className="flex-1" />
      {locks.runEditing && (
        <span role="status" className="flex items-center gap-2 pr-1 text-ink-2">
          <LiveDiamond beats={!locks.runWaiting} />
          {locks.runWaiting ? 'Waiting for you' : 'Editing'}
        </span>
      )}
    </>
  );
}
