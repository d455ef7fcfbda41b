/*
 * Plans the edits that join clips, part them or bring them into sync, and works out which of these
 * a clip can be offered. `linkOffers` builds entries whose `wish` has the shape that `onLinkEdit`
 * takes, so an entry can be handed on unchanged. `planClipLinkEdit` turns a wish into an `Edit`:
 * the two sync kinds set times, the others rewrite the page's markup in a function that the edit
 * carries. Detaching also changes the store while it is being planned, before `edit` is called.
 */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { linkClips, planDetachAudio, planMergeAudio } from '@vantora/core/source/linkClips.ts';
import { findLinkedPartner, proposeSync } from '@vantora/core/timing/clipSync.ts';
import type { EditCallbacks, LinkEdit } from '@vantora/studio-contracts/edits/callbacks.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { keyOf, targetOf } from '../clipKey.ts';
import { changeFields, type ClipsAhead } from '../store/clipsSlice.ts';
import { useStudio } from '../store/studioStore.ts';
import { comingClip, editOfClips, notInItsFile, setAttributes, withLinked } from './clipSteps.ts';
import type { EditParts } from './editParts.ts';
import type { Edit } from './edit.ts';
import { changeClips } from './changeClips.ts';
import { createIdFinder } from './newIds.ts';
import { placeClips, type Placing } from './placeClips.ts';
import { editOfTimes } from './timelineEdits.ts';

/** Clips that go together: a video and its sound above all. */
export function createLinkEdits({
  edit,
  pageKnown,
}: Pick<EditParts, 'edit' | 'pageKnown'>): Pick<EditCallbacks, 'onLinkEdit'> {
  return {
    // Elements and page are read at the moment of the call, so ids and rows are chosen against the
    // current state.
    onLinkEdit: (wish) =>
      edit({ ...planClipLinkEdit(wish, useStudio.getState().elements, pageKnown()), about: { kind: 'group' } }),
  };
}

/** The sound stands on the timeline at once, so that whoever drags the video next takes it along. */
function showDetached(video: TimelineElement, sound: TimelineElement, renumbers: Placing['renumbers']): ClipsAhead {
  const { linkId, syncOrigin } = sound;
  const change = changeFields(
    new Map<string, Partial<TimelineElement>>([
      ...renumbers.map(({ clip, track }) => [keyOf(clip), { authoredTrack: track }] as const),
      [keyOf(video), { linkId, syncOrigin, hasAudio: false }],
    ]),
  );
  const { showAhead, select, selectedElementIds, selectedElementId, linkedSelection } = useStudio.getState();
  // The sound is added only where no clip has its key yet, so running this over a list that
  // already holds it makes no double.
  const ahead = showAhead((all) => [
    ...change(all),
    ...(all.some((one) => keyOf(one) === keyOf(sound)) ? [] : [sound]),
  ]);
  // Only a selection that already holds the video grows; the main selected clip stays the same.
  if (linkedSelection && selectedElementIds.has(keyOf(video)))
    select([...selectedElementIds, keyOf(sound)], selectedElementId);
  return ahead;
}

function planClipLinkEdit(wish: LinkEdit, elements: readonly TimelineElement[], page: string): Edit {
  const target = (clip: TimelineElement) => targetOf(clip) ?? {};
  // Makes a planner's "cannot" (null or undefined) into a thrown refusal. An empty string would
  // pass, since only null and undefined are tested.
  const or = (html: string | null | undefined, refusal: Refusal) => {
    if (html == null) throw refusal;
    return html;
  };
  switch (wish.kind) {
    case 'move-into-sync':
      return editOfTimes('Move into Sync', [{ clip: wish.element, start: wish.start }]);
    case 'slip-into-sync':
      return editOfTimes('Slip into Sync', [{ clip: wish.element, playbackStart: wish.mediaStart }]);
    case 'unlink':
      return editOfClips('Unlink clips', withLinked(wish.elements, elements), (html, own) =>
        setAttributes(html, own, () => ({ [names.link]: null })),
      );
    case 'link': {
      // True for exactly one sound and one video, in either order: a sound and two videos give
      // 'audio,video,video' and fail.
      const synced =
        wish.elements
          .map(({ tag }) => tag)
          .toSorted()
          .join() === 'audio,video';
      // Both must also name the same `src`, so a video with a separately recorded sound is linked
      // without counting as one recording.
      const isOneRecording = synced && new Set(wish.elements.map(({ src }) => src)).size === 1;
      return editOfClips('Link clips', wish.elements, (html, own) =>
        or(linkClips(html, own.map(target), isOneRecording), notInItsFile(own[0]!)),
      );
    }
    case 'detach': {
      const { element: video } = wish;
      const { start, duration } = video;
      const { tracks, renumbers } = placeClips(elements, [{ tag: 'audio', start, duration }]);
      // Searches page and timeline alike: a video with the id `intro` gives `intro-audio`, or
      // `intro-audio-2` if that is taken.
      const audioId = createIdFinder(page, elements)(`${video.domId ?? 'video'}-audio`);
      const linkId = `link-${crypto.randomUUID().slice(0, 8)}`;
      // This is the clip for the timeline, while `detach` writes the one in the file. Both use the
      // same `audioId`, `linkId` and row, and have to agree for the shown clip to match the
      // written one.
      const sound = {
        ...comingClip({ ...video, tag: 'audio', kind: 'audio', hasAudio: true }, audioId),
        ...{ linkId, syncOrigin: linkId, authoredTrack: tracks[0]! },
      };
      // Existing clips get their new rows first, in the same text, so that the row chosen for the
      // sound is free when it is written.
      const detach = (html: string) => {
        const place = { target: target(video), track: tracks[0]!, ids: { audioId, linkId } };
        return or(planDetachAudio(changeClips(html, renumbers), place)?.html, notInItsFile(video));
      };
      return { ...editOfClips('Detach audio', [video], detach), clips: showDetached(video, sound, renumbers) };
    }
    case 'merge': {
      const targets = { videoTarget: target(wish.video), audioTarget: target(wish.audio) };
      const refusal = new Refusal(
        'Only the sound of the same recording, shown or hidden with it, goes back into a video.',
      );
      return editOfClips('Merge audio back into video', [wish.video, wish.audio], (html) =>
        or(planMergeAudio(html, targets), refusal),
      );
    }
  }
}

/**
 * An offer with `blocked` set is still listed, together with its reason.
 */
export interface LinkOffer {
  label: string;
  /** Its action in the key map. */
  key?: 'detachAudio' | 'linkToggle';
  wish: LinkEdit;
  /** Why it cannot be done now. */
  blocked?: string | undefined;
}

/** What can be done about a clip's sound and partners, for its menu and its keys. */
export function linkOffers(
  clip: TimelineElement,
  chosen: readonly TimelineElement[],
  elements: readonly TimelineElement[],
): LinkOffer[] {
  const offers: LinkOffer[] = [];
  const group = withLinked([clip], elements);
  const partner = findLinkedPartner(clip, elements);
  // An unknown `hasAudio` counts as having sound; only an explicit false rules detaching out.
  if (clip.tag === 'video' && clip.hasAudio !== false && !partner)
    offers.push({ label: 'Detach audio', key: 'detachAudio', wish: { kind: 'detach', element: clip } });
  // The group includes the clip itself, hence more than one. Unlinking goes before linking, so the
  // shared key `linkToggle` stands for one offer at a time.
  if (group.length > 1) {
    const others = group.filter((one) => one !== clip);
    const label = `Unlink from ${others.length > 1 ? `${others.length} clips` : `“${others[0]?.label}”`}`;
    offers.push({ label, key: 'linkToggle', wish: { kind: 'unlink', elements: group } });
  } else if (chosen.length > 1)
    offers.push({ label: 'Link', key: 'linkToggle', wish: { kind: 'link', elements: [...chosen] } });
  if (!partner) return offers;

  const sync = proposeSync(clip, partner);
  // An offset of 0 means the two already run together, so neither sync offer is made.
  if (sync && sync.offset !== 0) {
    const { moveStart, slipMediaStart } = sync;
    // The `?? 0` only fills the wish where the proposal is null, and in that same case `blocked`
    // is set.
    offers.push(
      {
        label: 'Move into Sync',
        wish: { kind: 'move-into-sync', element: clip, start: moveStart ?? 0 },
        blocked: moveStart === null ? 'Would move the clip before 0:00' : undefined,
      },
      {
        label: 'Slip into Sync',
        wish: { kind: 'slip-into-sync', element: clip, mediaStart: slipMediaStart ?? 0 },
        blocked: slipMediaStart === null ? 'Would slip before the start of the file' : undefined,
      },
    );
  }
  const [video, audio] = clip.tag === 'video' ? [clip, partner] : [partner, clip];
  // What was trimmed off the sound alone would be heard again.
  const isSameStretch = Math.abs(video.start - audio.start) + Math.abs(video.duration - audio.duration) < 0.01;
  // Without a sync proposal the offset is undefined, which is not 0 either, so merging is then
  // blocked as well.
  const blocked =
    sync?.offset !== 0 ? 'Move into Sync first' : isSameStretch ? undefined : 'Trim both to the same stretch first';
  return [...offers, { label: 'Merge audio back into video', wish: { kind: 'merge', video, audio }, blocked }];
}
