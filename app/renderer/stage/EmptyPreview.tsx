/*
 * Covers the preview with suggestions while the film is empty. An empty timeline is not proof
 * enough: the player is then asked for its layers, and again at each change, and the sheet waits
 * until that list is empty too. It stays away while work is going on or a tool other than "select"
 * is in hand. Choosing a moment sends a request to start from it.
 */
import type { Moment } from '@vantora/studio-contracts/bridge/areas/moments.ts';
import { useEffect, useRef, useState } from 'react';
import { sendOrTell } from '../composer/send/sendRequest.ts';
import { useCreationKinds } from '../making/creationHistory.ts';
import { useFilm, useFilmState } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { StarterCards } from './starters/StarterCards.tsx';
import { useSide } from '../frame/useWidth.ts';

/** A film that has nothing in it yet is a black box: here it says how to begin. Media can be dropped on it. */
export function EmptyPreview() {
  const { player } = useFilm();
  const atWork = useFilmState((state) => state.atWork || state.arriving);
  const noClips = useStudio(({ elements, timelineReady }) => timelineReady && elements.length === 0);
  const isPointing = useStudio(({ previewTool }) => previewTool !== 'select');
  const [blank, setBlank] = useState(false);

  useEffect(() => {
    if (!noClips) return;
    // Set on cleanup, so that an answer still on its way is not written afterwards.
    let late = false;
    // Not all that a page shows is a clip.
    const look = async () => {
      // Without a link the answer is undefined, which does not count as an empty list, so the
      // sheet stays hidden.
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

  // `blank` keeps its last answer when clips arrive, so `noClips` has to be asked here as well.
  return noClips && blank && !atWork && !isPointing && <WaysToBegin />;
}

function WaysToBegin() {
  const { path } = useFilm();
  const sheet = useRef<HTMLDivElement>(null);
  const room = { width: useSide(sheet, 'width'), height: useSide(sheet, 'height') };
  const [moments, setMoments] = useState<Moment[]>([]);
  useEffect(() => void desktop.moments.list().then(setMoments, () => {}), []); // without a feed there are the words alone
  const canMake = useCreationKinds().length > 0;
  // With cards the sheet is split into rows of 31% and 69%; without them the words stand in the
  // middle.
  const hasCards = moments.length > 0 || canMake;
  // The name is for the words of the request, the id goes along in `momentIds`.
  const begin = ({ id, name }: Moment) =>
    void sendOrTell({ project: path, words: `Start from the moment “${name}”.`, more: { momentIds: [id] } });
  return (
    <div
      ref={sheet}
      data-preview="empty"
      data-drop-zone="preview"
      className={`pointer-events-none absolute inset-0 z-3 grid justify-center bg-stage/85 text-center content-center ${hasCards ? 'grid-rows-[31%_69%] items-end' : ''}`}
    >
      <div className="mx-6 grid justify-items-center gap-1.5">
        <b className="cut-wide text-title">Nothing to preview yet</b>
        <p className="text-read text-ink-2">Ask for a first scene, or drop pictures, videos and sounds here.</p>
      </div>
      <StarterCards picture={room} moments={moments} onMoment={begin} canMake={canMake} />
    </div>
  );
}
