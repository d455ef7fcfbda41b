/*
 * Turns what is done to clips on the timeline into edits: moves, trims, closed gaps, cuts and
 * locks. Changes of time go through `editOfTimes`, which shows them at once and pairs them with
 * the function that writes them into the html. Cuts go through `splitAt`, which picks the new ids
 * first, so that the halves shown by `halvesOf` and those written by `split` carry the same ones.
 * The current clips are read from the studio store at the moment of the call.
 */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { cutElement } from '@vantora/core/source/cutElement.ts';
import { assignEditIds } from '@vantora/core/source/editIds.ts';
import { linkClips } from '@vantora/core/source/linkClips.ts';
import type { ClipMove, ClipTiming, EditCallbacks, Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { runsOver } from '../tracks/clipMoves.ts';
import { planCloseAllGaps, planCloseGap } from '../tracks/gaps.ts';
import { keyOf, targetOf } from '../clipKey.ts';
import { cutFacts } from '../reports/editReports.ts';
import { useStudio } from '../store/studioStore.ts';
import { changeClips, timesAhead, type ClipChange } from './changeClips.ts';
import { comingClip, editOfClips, nameStep, setAttributes, showOnTimeline, withLinked } from './clipSteps.ts';
import { refuse, type EditParts } from './editParts.ts';
import type { Edit } from './edit.ts';
import { createIdFinder } from './newIds.ts';

type TimelineEdits = Pick<
  EditCallbacks,
  | 'onMoveElement'
  | 'onMoveElements'
  | 'onResizeElement'
  | 'onResizeElements'
  | 'onCloseTrackGap'
  | 'onCloseAllTrackGaps'
  | 'onSplitElement'
  | 'onBlockedEditAttempt'
> & {
  onToggleLocked(clips: readonly TimelineElement[], locked: boolean): Saved;
  /** Cuts every clip that runs at a time. */
  onSplitAll(time: Seconds): Saved;
};

/** When clips play, and on which row. */
export function createTimelineEdits({
  edit,
  pageKnown,
  tell,
  blockReason,
}: Pick<EditParts, 'edit' | 'pageKnown' | 'tell' | 'blockReason'>): TimelineEdits {
  function move(moves: readonly ClipMove[], coalesceKey?: string) {
    // The row that is written is `persistTrack`, or the update's own `track` where that is left
    // out. With neither, the change has no `track` key at all, and the row shown is not touched.
    const changes = moves.map(({ element, updates: { track, ...updates }, persistTrack = track }) => ({
      clip: element,
      ...updates,
      ...(persistTrack !== undefined && { track: persistTrack }),
    }));
    const label = nameStep('Move', clipsOf(changes));
    return edit({
      ...editOfTimes(label, changes),
      ...together(coalesceKey),
      about: { kind: 'move' },
    });
  }

  function resize(trims: readonly (ClipTiming & { element: TimelineElement })[], coalesceKey?: string) {
    // What was not changed is not written: the film may say something else by now.
    const changes = trims.map(({ element, start, duration, playbackStart }) => ({
      clip: element,
      ...(start !== element.start && { start }),
      ...(duration !== element.duration && { duration }),
      ...(playbackStart !== undefined && playbackStart !== element.playbackStart && { playbackStart }),
    }));
    // A clip at 2 for 4 seconds, trimmed to the same start and duration but another
    // `playbackStart`, keeps only that last key: other material plays in the same place, which is
    // a slip. One changed start or duration among the clips makes the whole edit a resize.
    const isSlip = changes.every((change) => !('start' in change) && !('duration' in change));
    // Those that only close the gap were not resized.
    const count = changes.filter((change) => 'duration' in change).length;
    const label = isSlip
      ? nameStep('Slip', clipsOf(changes))
      : count > 1
        ? 'Resize timeline clips'
        : 'Resize timeline clip';
    return edit({ ...editOfTimes(label, changes), ...together(coalesceKey), about: { kind: 'resize' } });
  }

  async function splitAt(clips: readonly TimelineElement[], at: Seconds, kind: 'split' | 'razor'): Saved {
    // The small addend makes up for floating point: 1.005 * 1000 gives 1004.9999999999999, which
    // would be floored to 1.004. A time between milliseconds still goes down, so 2.3456 becomes
    // 2.345.
    const time = Math.floor(at * 1000 + 1e-6) / 1000; // rounded up, the picture that is shown would go to the first half
    const [first] = clips;
    if (!first) return refuse(tell, 'There is no clip to cut here.');
    const { elements, showAhead } = useStudio.getState();
    const freeId = createIdFinder(pageKnown(), elements);
    // Chosen once, before the edit starts, and keyed by clip: the timeline and the html both look
    // their ids up here, so a second half that is shown ahead can be matched with the one that is
    // written.
    const newIds = new Map(clips.map((clip) => [keyOf(clip), freeId(clip.domId ?? 'clip')]));
    const skipped = new Set<string>();
    const saved = await edit({
      ...editOfClips(nameStep('Split', clips), clips, (html, own) => split(html, own, { time, newIds, skipped })),
      clips: showAhead((all) => all.flatMap((clip) => halvesOf(clip, time, newIds.get(keyOf(clip))))),
      about: { kind, cut: cutFacts(first, time) },
    });
    // `split` fills `skipped` while the edit is being made, so it can be read only after the
    // await. An edit that was not saved says nothing of animations, as no half exists then.
    if (saved.status === 'saved' && skipped.size > 0)
      tell(`The animation of ${[...skipped].join(', ')} moves other things too, and stays with the first half.`);
    return saved;
  }

  // Locked clips drop out without a word. That suits cutting everything at a time, and partners of
  // a clip; a clip that is cut by itself is refused aloud in `onSplitElement`.
  const isCutAt = (time: Seconds) => (clip: TimelineElement) => !clip.timelineLocked && runsOver(clip, time);

  return {
    onMoveElement: (element, updates) => move([{ element, updates }]),
    onMoveElements: (moves, coalesceKey) => move(moves, coalesceKey),
    onResizeElement: (element, to) => resize([{ element, ...to }]),
    onResizeElements: (changes, options) => resize(changes, options?.coalesceKey),
    onCloseTrackGap: (track, at) => move(planCloseGap(useStudio.getState().elements, track, at)),
    onCloseAllTrackGaps: (track) => move(planCloseAllGaps(useStudio.getState().elements, track)),
    onBlockedEditAttempt: ({ label }, intent) =>
      tell(blockReason() ?? `“${label}” is locked. Unlock it to ${intent} it.`),

    async onSplitElement(clip, time) {
      if (clip.timelineLocked) return refuse(tell, `“${clip.label}” is locked. Unlock it first.`);
      // The clip itself is taken out by key and put back in front, because `splitAt` reports the
      // facts of the first one. It is not tested against `time` here, while partners that do not
      // run then are left whole.
      const partners = withLinked([clip]).filter((other) => keyOf(other) !== keyOf(clip));
      return splitAt([clip, ...partners.filter(isCutAt(time))], time, 'split');
    },
    onSplitAll: (time) => splitAt(useStudio.getState().elements.filter(isCutAt(time)), time, 'razor'),

    onToggleLocked: (clips, locked) =>
      edit(
        editOfClips(nameStep(locked ? 'Lock' : 'Unlock', clips), clips, (html, own) =>
          setAttributes(html, own, () => ({ [names.locked]: locked ? '' : null })),
        ),
      ),
  };
}

/** However long the second edit takes to follow the first. */
const together = (coalesceKey: string | undefined) => coalesceKey !== undefined && { coalesceKey, coalesceMs: null };

const clipsOf = (changes: readonly ClipChange[]) => changes.map(({ clip }) => clip);

/** The timeline shows the new times at once; they go back when the edit was not saved. */
export function editOfTimes(label: string, changes: readonly ClipChange[]): Edit {
  // Keyed by the clip object and not by its key: the lookups below find a change only if they are
  // handed the very objects that came in with `changes`. Where one clip is listed twice, the later
  // change is the one found.
  const changeOf = new Map(changes.map((change) => [change.clip, change]));
  const clips = showOnTimeline(clipsOf(changes), (clip) => {
    const { start, playbackStart, track, audioGroup, ...change } = changeOf.get(clip)!;
    // Behind its old end the film cuts a clip off, until it knows that it is longer now.
    const { duration = start === undefined ? undefined : clip.duration } = change;
    // Fields without a finite number are dropped, so the spread does not blank what the clip has.
    // `audioGroup` is no number and goes separately: undefined leaves it alone, null clears it. A
    // new row is shown as `authoredTrack`.
    const fields = Object.entries({ start, duration, playbackStart, authoredTrack: track });
    return {
      ...Object.fromEntries(fields.filter(([, value]) => Number.isFinite(value))),
      ...(audioGroup !== undefined && { audioGroup: audioGroup ?? undefined }),
    };
  });
  const write = (html: string, own: readonly TimelineElement[]) =>
    changeClips(
      html,
      own.map((clip) => changeOf.get(clip)!),
    );
  // `clips` stands after the spread so that the times prepared above are the ones that count.
  return { ...editOfClips(label, clipsOf(changes), write), clips, ahead: changes.flatMap(timesAhead) };
}

/**
 * The two clips that a cut makes of one, shown until the film has loaded them. A clip that the cut does not touch
 * stays.
 */
function halvesOf(clip: TimelineElement, time: Seconds, newId: string | undefined): TimelineElement[] {
  // A clip from 2 to 8 cut at 5 gives 2 to 5 and 5 to 8. With a `playbackStart` of 1 and a rate of
  // 2, the second half starts at 1 + 3 * 2 = 7 in its material. A cut exactly on either end leaves
  // the clip whole.
  const first = time - clip.start;
  if (newId === undefined || first <= 0 || first >= clip.duration) return [clip];
  const played = clip.playbackStart !== undefined && {
    playbackStart: clip.playbackStart + first * (clip.playbackRate ?? 1),
  };
  return [
    { ...clip, duration: first },
    { ...comingClip(clip, newId), start: time, duration: clip.duration - first, ...played },
  ];
}

interface Cut {
  time: Seconds;
  /** The ids that the second halves get, by the key of their clip. */
  newIds: ReadonlyMap<string, string>;
  /** Gets the selectors of animations that were left alone. */
  skipped: Set<string>;
}

/**
 * Each cut works on the text that the one before it returned. A refusal throws, so the cuts
 * already made in that text are dropped with it and no clip is split alone.
 */
function split(html: string, clips: readonly TimelineElement[], { time, newIds, skipped }: Cut): string {
  const halves = new Map<string, { id: string }[]>();
  let text = html;
  for (const clip of clips) {
    // Clip times count from the start of the film, those in the source from the start of the
    // parent composition. With a parent at 10, a clip at 12 cut at 13.5 is handed over as start 2
    // and split time 3.5.
    const offset = clip.parentCompositionStart ?? 0;
    const result = cutElement(text, {
      target: targetOf(clip) ?? {},
      splitTime: roundForSource(time - offset),
      newId: newIds.get(keyOf(clip))!,
      elementStart: clip.start - offset,
      elementDuration: clip.duration,
    });
    if (!result) throw new Refusal(`Put the playhead inside “${clip.label}” to split it.`);
    text = result.html;
    for (const selector of result.skippedSelectors) skipped.add(selector);
    // Collected by old link and joined only after the loop, when all second halves are in the
    // text.
    if (clip.linkId) halves.set(clip.linkId, [...(halves.get(clip.linkId) ?? []), { id: result.newId }]);
  }
  // The second halves go together, and no longer with the first.
  for (const together of halves.values()) text = linkClips(text, together, false) ?? text;
  // Comes last so that it sees the elements which the cuts have added.
  return assignEditIds(text);
}
