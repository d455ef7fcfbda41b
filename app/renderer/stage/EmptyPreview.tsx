import type { Moment } from '@vantora/studio-contracts/bridge/areas/moments.ts';
import { useEffect, useRef, useState } from 'react';
import { sendOrTell } from '../composer/send/sendRequest.ts';
import { useFilm, useFilmState, usePlayer } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import type { StageOffers } from './stageOffers.ts';
import { StarterCards } from './starters/StarterCards.tsx';
import { useWidth } from './useWidth.ts';

/** A film that has nothing in it yet is a black box: here it says how to begin. Media can be dropped on it. */
export function EmptyPreview({ generateMedia }: Pick<StageOffers, 'generateMedia'>) {
  const { player } = useFilm();
  const atWork = useFilmState((state) => state.atWork);
  const noClips = useStudio(({ elements, timelineReady }) => timelineReady && elements.length === 0);
  const [blank, setBlank] = useState(false);

  useEffect(() => {
    if (!noClips) return;
    let late = false;
    // Not all that a page shows is a clip.
    const look = async () => {
      const layers = await player.link()?.request('layers');
      if (!late) setBlank(layers?.length === 0);
    };
    void look();
    const stop = player.on('changed', () => void look());
    return () => {
      late = true;
      stop();
    };
  }, [noClips, player]);

  return noClips && blank && !atWork && <WaysToBegin generateMedia={generateMedia} />;
}

function WaysToBegin({ generateMedia }: Pick<StageOffers, 'generateMedia'>) {
  const { path } = useFilm();
  const sheet = useRef<HTMLDivElement>(null);
  const width = useWidth(sheet);
  const film = usePlayer((player) => player.size);
  const [moments, setMoments] = useState<Moment[]>([]);
  useEffect(() => void desktop.moments.list().then(setMoments, () => {}), []); // without a feed there are the words alone
  const hasCards = moments.length > 0 || generateMedia !== undefined;
  const begin = ({ id, name }: Moment) =>
    void sendOrTell({ project: path, words: `Start this film from the moment “${name}”.`, more: { momentIds: [id] } });
  return (
    <div
      ref={sheet}
      data-preview="empty"
      data-drop-zone="preview"
      className={`pointer-events-none absolute inset-0 z-3 grid justify-center px-6 text-center content-center ${hasCards ? 'grid-rows-[42%_58%] items-center' : ''}`}
    >
      {/* The film's ground can be of any colour. */}
      <div className="grid justify-items-center gap-1.5 rounded-panel bg-scrim-film px-5 py-4 text-film">
        <b className="cut-wide text-title">Nothing to preview yet</b>
        <p className="text-read">Ask for a first scene, or drop pictures, videos and sounds here.</p>
      </div>
      <StarterCards
        picture={{ width, height: (width * film.height) / film.width }}
        moments={moments}
        onMoment={begin}
        generate={generateMedia && { ...generateMedia, open: () => generateMedia.open(path) }}
      />
    </div>
  );
}
