/*
 * Shows the first failure the player reports, the number of others, and what can be done about
 * them. If the first one names a missing media file, the person can look for it; otherwise all the
 * sentences go to the draft of the project's chat. Failed preview copies add a button to try
 * again.
 */
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import type { ListedMedia } from '@vantora/studio-contracts/media/mediaRecord.ts';
import { useEffect, useState } from 'react';
import { projectChat } from '../composer/projectChat.ts';
import { FindMissing } from '../media/FindMissing.tsx';
import { listProjectMedia } from '../media/projectMedia.ts';
import { NO_ANSWER } from '../player/player.ts';
import { useFilm, usePlayer } from '../studio/FilmContext.ts';

/** What is wrong in the film. A picture that only stands still does not say why. */
export function FilmFaults() {
  const film = useFilm();
  const { path, player } = film;
  const copyFailed = usePlayer(({ copies }) => copies.failed > 0);
  // A film whose only failure is `NO_ANSWER` shows nothing here.
  const [first, ...more] = usePlayer(({ failures }) => failures).filter((sentence) => sentence !== NO_ANSWER);
  // Stands before the early return because hooks must run in the same order on each render, so it
  // has to accept undefined.
  const gone = useGoneFile(first);
  if (!first) return null;
  const sentences = [first, ...more].join('\n');
  const ask = () => projectChat(path).draft.add(`Fix this: ${sentences}`);
  return (
    <span role="alert" data-film-faults className="flex min-w-0 items-center gap-2">
      <span title={sentences} className="truncate text-failed">
        {first}
      </span>
      {more.length > 0 && <span className="figures flex-none text-ink-3">and {more.length} more</span>}
      {copyFailed && (
        <TextButton className="flex-none" onClick={() => player.link()?.send('retry-preview-copies', {})}>
          Try again
        </TextButton>
      )}
      {gone ? (
        <FindMissing item={gone} project={film}>
          <TextButton className="flex-none">Find it</TextButton>
        </FindMissing>
      ) : (
        <TextButton className="flex-none" onClick={ask}>
          Ask for a fix
        </TextButton>
      )}
    </span>
  );
}

/** The file that the sentence names, if it is no longer there: no agent can bring it back. */
function useGoneFile(sentence: string | undefined): ListedMedia | undefined {
  const { id } = useFilm();
  const [gone, setGone] = useState<readonly ListedMedia[]>([]);
  // The files are listed anew for each new first sentence; an answer that comes after cleanup is
  // dropped.
  useEffect(() => {
    if (sentence === undefined) return;
    let isOver = false;
    listProjectMedia(id).then(
      (files) => !isOver && setGone(files.filter(({ missing }) => missing)),
      () => undefined, // the shelf tells of it
    );
    return () => {
      isOver = true;
    };
  }, [id, sentence]);
  // The name must stand in double quotes in the sentence. The quotes also keep "a.png" from being
  // found within "data.png".
  return gone.find(({ name }) => sentence?.includes(`"${name}"`));
}
