import type { StageAct } from '@vantora/studio-contracts/stage/stageElement.ts';
import { reducedMotion } from '../../frame/motionPreference.ts';
import { claimGuide } from '../../guide/guideHand.ts';
import { useRuns } from '../../runs/runList.ts';
import type { ClipDifference } from '../../studio/clipDifferences.ts';
import type { Film } from '../../studio/film.ts';
import { timelineViewport } from '../../timeline/view/timelineGeometry.ts';
import { followClips } from '../../timeline/flights/followClips.ts';
import { actOnStage } from './actOnStage.ts';
import { dimAround } from './dimAround.ts';
import { homeOfGuide } from './homeOfGuide.ts';
import { onPersonBusy } from './personBusy.ts';
import { clipsOf, playBeats, prepareBeats } from './timelineBeats.ts';

/**
 * Zibbo acts out what an agent has written: on the timeline, then on the picture. It is a show over a film that has the
 * change already. The person ends it by doing anything, and nothing of it is left behind.
 */
export function createEditActor({ player }: Pick<Film, 'player'>) {
  let current: AbortController | undefined;
  const stop = () => current?.abort();
  /** The run whose first change has been shown. */
  let greeted: string | undefined;

  /** Before a change is shown. `gone`: edit ids that the film will have no more. Null where nobody would see it. */
  function note(gone: string[]) {
    stop();
    let link = player.link();
    if (!link || reducedMotion() || document.hidden || player.store.getState().playing) return null;
    const over = new AbortController();
    const { signal } = over;
    current = over;
    const noting = link;
    void noting.request('act-note', gone);
    let begun: Promise<StageAct[] | null> | undefined;
    player.beforeNext((next) => {
      link = next;
      begun = noting.request('act-noted').then((before) => before && next.request('act-begin', before));
      // It takes the place of the other with that picture, not with the one before.
      return begun.then(() => next.request('presented'));
    });
    const stopWatching = onPersonBusy(player, stop);
    /** To the film that is on the screen by now, or about to be. */
    const giveBack = () => void link?.request('act-end');
    signal.addEventListener('abort', () => {
      stopWatching();
      player.beforeNext(undefined);
      giveBack();
    });

    return {
      /**
       * In the task in which the film has told its clips, so that none is painted at its end first. `isElsewhere`: the film
       * goes to another moment, where nobody has seen the picture as it was.
       */
      async act(differences: readonly ClipDifference[], isElsewhere: boolean): Promise<void> {
        const beats = signal.aborted ? [] : prepareBeats(differences, signal);
        if (isElsewhere) giveBack();
        else begun ??= link?.request('act-begin', null);
        const acts = isElsewhere ? [] : ((await begun) ?? []);
        if (signal.aborted) return;
        if (beats.length + acts.length > 0) await show(beats, acts, signal);
        over.abort();
      },
    };
  }

  async function show(beats: ReturnType<typeof prepareBeats>, acts: readonly StageAct[], signal: AbortSignal) {
    const guide = claimGuide(homeOfGuide());
    const follow = followClips(player.store.getState().duration, signal);
    const flown = new Set(beats.map(({ difference }) => difference.kind !== 'removed' && difference.after.vnaId));
    // Its last change is often written just before it ends.
    const runId = [...useRuns.getState().runs.values()].toSorted((one, other) => other.startedAt - one.startedAt)[0]
      ?.id;
    if (greeted !== runId) guide.say('On it!');
    greeted = runId;
    try {
      await follow.show(clipsOf(beats));
      if (beats.length > 0)
        await playBeats(beats, { guide, follow, runId, signal }).finally(dimAround('[aria-label="Timeline"]'));
      // What flies on the timeline is told there.
      const left = acts.map((act) => !act.keys.some((key) => flown.has(key)));
      await actOnStage({ player, acts, isActed: (place) => left[place]!, guide, runId, signal });
    } finally {
      guide.release();
      void follow.end(timelineViewport()?.matches(':hover') ?? false);
    }
  }

  return { note, stop };
}
