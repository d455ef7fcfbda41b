/*
 * Deletes clips and parts of them, and hides or shows clips by an attribute that leaves them in
 * their files. Deletes from the timeline, the stage or a pick end in `removeClips` for whole clips
 * or `removePart` for a single part. Both check for refusals first, then hide the things in the
 * live picture, clear the stage selection and hand `edit` a rewrite built on `removeFrom`, with a
 * way to bring the picture back.
 */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { assignEditIds } from '@vantora/core/source/editIds.ts';
import { endsWithFootage, endWithClips } from '@vantora/core/source/filmSize.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { editComposition } from '@vantora/sdk/session/compositionSession.ts';
import type { EditCallbacks, Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import { track } from '../../frame/reports.ts';
import type { Player } from '../../player/player.ts';
import { elementWithSelector, type Found } from '../layers/selectElement.ts';
import { fileOf, keyOf, targetOf } from '../clipKey.ts';
import { handlesOf, restyleLive } from '../preview/restyleLive.ts';
import { timedDelete } from '../reports/editReports.ts';
import { useStudio } from '../store/studioStore.ts';
import { pinScale } from '../tracks/timelineScale.ts';
import { chosenClips, editOfClips, nameStep, setAttributes, showOnTimeline, withLinked } from './clipSteps.ts';
import { refuse, type EditParts } from './editParts.ts';
import { editOfLayers, madeByScript } from './layerSteps.ts';

type DeleteEdits = Pick<
  EditCallbacks,
  | 'onDeleteElement'
  | 'onDeleteElementOnly'
  | 'onDeleteSelection'
  | 'onDeletePick'
  | 'onPicksIntent'
  | 'handleDomEditElementDelete'
  | 'onToggleElementHidden'
  | 'onToggleTrackHidden'
  | 'onShowClip'
>;
/**
 * Where a delete was started from; it goes into the reports only and does not change what is
 * removed.
 */
type Route = 'clip' | 'selection' | 'pick';
type Named = PatchTarget & { label: string };

type DeleteParts = Pick<EditParts, 'edit' | 'link' | 'tell' | 'blockReason'> & { player: Pick<Player, 'store'> };

/** Takes things out of the film, for good or from sight. */
export function createDeleteEdits(parts: DeleteParts): DeleteEdits {
  const { edit, link, tell, blockReason, player } = parts;

  /** A page without them has to be loaded anew; the one on the screen loses them at once. */
  function hideLive(targets: readonly PatchTarget[]): () => void {
    // Finding the elements takes time, so the returned function waits for every lookup before it
    // restores. A revert that comes early therefore still undoes styles that are set after it was
    // called. Opacity leaves the layout as it is, so nothing else in the picture jumps.
    const film = link();
    const hiding = targets.map(async (target) =>
      (await handlesOf(film, target)).map((handle) =>
        restyleLive(film!, handle, { styles: { opacity: '0 !important' } }),
      ),
    );
    return () => void Promise.all(hiding).then((all) => all.flat().forEach(({ restore }) => restore()));
  }

  // One locked clip refuses the whole group, before anything is hidden or deselected. A reason
  // from `blockReason` comes before the lock, in the message as in the report.
  async function removeClips(route: Route, clips: readonly TimelineElement[]): Saved {
    const blocked = blockReason();
    const locked = clips.find(({ timelineLocked }) => timelineLocked);
    if (blocked !== null || locked) {
      track(`timeline_delete_press:${route}:refused-${blocked === null ? 'other' : 'run'}:under-1s`);
      return refuse(tell, blocked ?? `“${locked!.label}” is locked. Unlock it first.`);
    }
    const { elements, selectOnStage, showAhead } = useStudio.getState();
    const keys = new Set(clips.map(keyOf));
    // The next first clip is seen whole again.
    if (keys.size < elements.length) pinScale(player.store.getState().duration);
    const named = (clip: TimelineElement) => ({ ...targetOf(clip), label: clip.label });
    const showAgain = hideLive(clips.map(named));
    const shown = showAhead((all) => all.filter((one) => !keys.has(keyOf(one))));
    selectOnStage(null, null);
    // The callback runs once per file with that file's own clips, at least one, so the first of
    // them tells whether this is the film's page.
    const step = editOfClips(nameStep('Delete', clips), clips, (html, own) =>
      removeFrom(html, own.map(named), fileOf(own[0]!) === FILM_PAGE),
    );
    return timedDelete(route, edit({ ...step, clips: shown, revert: showAgain, about: { kind: 'delete' } }));
  }

  // Takes one element out of its file without touching the list of clips. Only an explicit false
  // in `existsInSource` refuses; an undefined one goes on.
  async function removePart(of: DomEditSelection): Saved {
    // What cannot be deleted stays chosen, and in sight.
    const blocked = blockReason();
    if (blocked !== null) return refuse(tell, blocked);
    if (of.isInsideLockedComposition) return refuse(tell, `“${of.label}” is locked. Unlock it first.`);
    if (of.existsInSource === false) return refuse(tell, madeByScript(of).message);
    if (of.isCompositionRoot)
      return refuse(tell, `All that is here lies in “${of.label}”, so it stays. Delete what is in it instead.`);
    useStudio.getState().selectOnStage(null, null);
    return edit({
      ...editOfLayers('Delete element', [of], (html, own) => removeFrom(html, own, false)),
      revert: hideLive([of]),
      about: { kind: 'delete' },
    });
  }

  /** Clips go together; a part of one goes alone. */
  async function removePicks(route: Route, picks: readonly Found[], chosen: readonly TimelineElement[]): Saved {
    // Two clips go together and one part goes alone, but a part with a clip, or two parts, is
    // refused. A clip that is both chosen and picked is removed once, because `withLinked` filters
    // the timeline's own list.
    const inside = picks.filter((pick) => !isClip(pick));
    const clips = [...chosen, ...picks.filter(isClip).map(({ clip }) => clip!)];
    if (inside.length === 0) return removeClips(route, withLinked(clips));
    if (inside.length === 1 && clips.length === 0) return removePart(inside[0]!.selection);
    track(`timeline_delete_press:${route}:spread:under-1s`);
    return refuse(tell, 'Remove the picked parts one at a time.');
  }

  // The result says whether anything was chosen, not whether it was deleted: a refusal comes
  // later, through `tell`.
  function onDeleteSelection(): boolean {
    const { stageSelection, stageOthers, stageClip, selectedElementId, elements } = useStudio.getState();
    // What is chosen on the stage counts only while it belongs to the clip chosen on the timeline,
    // or while both are null.
    const onStage = stageSelection && stageClip === selectedElementId ? [stageSelection, ...stageOthers] : [];
    // Several clips may play the same scene file, so a root matches only the clip it was chosen
    // in. If `a` and `b` both play `s.html` and `stageClip` is `b`, then `b` goes and `a` stays.
    const picks = onStage.map((selection) => ({
      selection,
      clip: elements.find(
        (clip) => isClipOf(selection, clip) && (!selection.isCompositionRoot || keyOf(clip) === stageClip),
      ),
    }));
    // The clip that a chosen part lies in is shown as chosen, and is not meant.
    const chosen = chosenClips().filter((clip) => picks.length === 0 || keyOf(clip) !== stageClip);
    if (picks.length + chosen.length > 0) void removePicks('selection', picks, chosen);
    return picks.length + chosen.length > 0;
  }

  // An empty value sets the attribute and null removes it. On the timeline, a shown clip gets
  // undefined instead of false.
  function hide(label: string, clips: readonly TimelineElement[], hidden: boolean): Saved {
    return edit({
      ...editOfClips(label, clips, (html, own) =>
        setAttributes(html, own, () => ({ [names.hidden]: hidden ? '' : null })),
      ),
      clips: showOnTimeline(clips, () => ({ hidden: (hidden || undefined) as true })),
    });
  }

  // Takes one key or a list. Keys without a clip are passed over, and it refuses only if none is
  // left.
  async function onToggleElementHidden(keys: string | string[], hidden: boolean): Saved {
    const wanted = new Set([keys].flat());
    const clips = useStudio.getState().elements.filter((element) => wanted.has(keyOf(element)));
    if (clips.length === 0)
      return refuse(tell, 'This element is inside a sub-composition and has no timeline row to hide.');
    return hide(
      `${hidden ? 'Hide' : 'Show'} ${clips.length === 1 ? 'element' : `${clips.length} elements`}`,
      clips,
      hidden,
    );
  }

  // All or nothing: without a film, or with one selector that finds nothing, it tells so and gives
  // null.
  async function findPicks(selectors: readonly string[]): Promise<Found[] | null> {
    const [film, { elements }] = [link(), useStudio.getState()];
    const picks =
      film && (await Promise.all(selectors.map((selector) => elementWithSelector(film, selector, elements))));
    if (picks?.every((pick) => pick !== null)) return picks;
    tell('That is not in the picture any more.');
    return null;
  }

  return {
    onDeleteElement(clip) {
      // A clip that is among the chosen ones takes all of them along; any other goes without them.
      // Linked clips follow in both cases.
      const chosen = chosenClips();
      return removeClips('clip', withLinked(chosen.some((one) => keyOf(one) === keyOf(clip)) ? chosen : [clip]));
    },
    // Leaves linked clips in place, so a picture can go while its sound stays.
    onDeleteElementOnly: (clip) => removeClips('clip', [clip]),
    onDeleteSelection,
    handleDomEditElementDelete: removePart,
    onDeletePick: (selector) => void findPicks([selector]).then((picks) => picks && removePicks('pick', picks, [])),
    onPicksIntent(selectors, intent) {
      // The selectors are not looked at here: what the store holds as chosen is removed.
      if (intent === 'remove') return void onDeleteSelection();
      // Picked parts that are no clips drop out; if nothing is left, the toggle refuses with its
      // own message.
      const keysOf = (picks: Found[]) => picks.filter(isClip).map(({ clip }) => keyOf(clip!));
      void findPicks(selectors).then((picks) => picks && onToggleElementHidden(keysOf(picks), true));
    },

    onToggleElementHidden,
    onShowClip: (clip) => void onToggleElementHidden(keyOf(clip), false),
    onToggleTrackHidden(row, hidden) {
      const clips = useStudio.getState().elements.filter((clip) => clip.track === row);
      // The verb is picked by `hidden` as 0 or 1: true on a row of sounds gives “Mute”, on a mixed
      // row “Hide”. Rows count from 0, so row 2 is called track 3.
      const verbs = clips.every(({ tag }) => tag === 'audio') ? ['Unmute', 'Mute'] : ['Show', 'Hide'];
      return hide(`${verbs[Number(hidden)]} track ${row + 1}`, clips, hidden);
    },
  };
}

/**
 * Having a clip is not enough: the selection must be that clip itself, or the root of the scene it
 * plays.
 */
const isClip = ({ selection, clip }: Found) => clip !== undefined && isClipOf(selection, clip);

/** The ground of a scene goes with the clip that plays it: without it the scene's file would show nothing anywhere. */
const isClipOf = ({ isCompositionRoot, sourceFile, vnaId }: DomEditSelection, clip: TimelineElement): boolean =>
  clip.vnaId !== undefined && (clip.vnaId === vnaId || (isCompositionRoot && clip.compositionSrc === sourceFile));

/**
 * Every target is looked up before the first is removed, so a missing one throws and the file
 * keeps all of them.
 */
function removeFrom(html: string, targets: readonly Named[], isFilm: boolean): string {
  const removed = editComposition(html, (session) => {
    const lost = targets.find((target) => !session.has(target));
    if (lost) throw madeByScript(lost);
    session.dispatch({ type: 'removeElement', target: targets });
  });
  // What has stayed behind for a script gets its edit ids within this step.
  const source = openSource(removed);
  // Whether the film ended with its footage is read from the text before the removal, since the
  // removed clip may be the very one that decided it.
  endWithClips(source, isFilm && endsWithFootage(openSource(html)));
  return assignEditIds(source.text());
}
