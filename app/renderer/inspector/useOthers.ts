/*
 * Gives the further selections beside the first. Those made on the stage are returned as they are;
 * otherwise the chosen timeline clips are resolved to elements asynchronously, and again whenever
 * the picture reports `onShown`.
 */
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { useEffect, useState } from 'react';
import { keyOf } from '../studio/clipKey.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { elementOfClip } from '../studio/layers/selectElement.ts';
import { useStudio } from '../studio/store/studioStore.ts';

const none: readonly DomEditSelection[] = [];

/** What was chosen together with the first thing, on the picture or on the timeline. A clip's own sound is no other thing. */
export function useOthers(): readonly DomEditSelection[] {
  const { picture, player } = useFilm();
  const first = useStudio((studio) => studio.stageSelection);
  const onStage = useStudio((studio) => studio.stageOthers);
  const keys = useStudio((studio) => studio.selectedElementIds);
  const [found, setFound] = useState<{ of: typeof keys; others: readonly DomEditSelection[] }>();
  const isAsked = first !== null && onStage.length === 0 && keys.size > 1;

  useEffect(() => {
    if (!isAsked) return;
    let latest = 0;
    async function find() {
      // Numbers each search so that a slower, older one cannot overwrite a newer result.
      const own = ++latest;
      const link = player.link();
      const { elements, selectedElementId } = useStudio.getState();
      // Starts with the link of the first clip. Audio is sorted last, so of a linked video and its
      // sound the video claims the link and the sound is dropped.
      const links = new Set(elements.flatMap((clip) => (keyOf(clip) === selectedElementId && clip.linkId) || []));
      const clips = elements
        .filter((clip) => keys.has(keyOf(clip)) && keyOf(clip) !== selectedElementId)
        .toSorted((one, other) => Number(one.tag === 'audio') - Number(other.tag === 'audio'))
        .filter(({ linkId = '' }) => linkId === '' || (!links.has(linkId) && links.add(linkId)));
      if (!link) return;
      const things = await Promise.all(clips.map((clip) => elementOfClip(link, clip, elements)));
      if (own === latest) setFound({ of: keys, others: things.flatMap((thing) => thing?.selection ?? []) });
    }
    void find();
    const stop = picture.onShown(() => void find());
    return () => {
      // No search still pending has this number, so its result is discarded.
      latest = Infinity;
      stop();
    };
  }, [isAsked, keys, picture, player]);

  if (!isAsked) return onStage;
  // Compared by identity: a result found for an earlier set of keys is not shown for the present
  // one.
  return found?.of === keys ? found.others : none;
}
