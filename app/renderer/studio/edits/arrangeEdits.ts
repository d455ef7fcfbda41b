/*
 * Changes which elements lie in front of others, and wraps elements into groups or takes groups
 * apart. Current styles and boxes are read from the running picture through `link()`, and the
 * change itself is a function from html to html that `edit` receives. Explicit z-index levels go
 * through `stack`, while sending something below its whole family and grouping make edits of their
 * own. Measuring comes before the edit, because a missing element has to stop the whole change.
 * The studio store supplies the clips and holds the selection, which grouping clears first and
 * sets again afterwards.
 */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { assignEditIds } from '@vantora/core/source/editIds.ts';
import { unwrapGroup, wrapElements } from '@vantora/core/source/groupElements.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { parseDeclarations } from '@vantora/parsers/css/classRules.ts';
import type { EditCallbacks, Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { Handle } from '@vantora/studio-contracts/preview/handle.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import type { Box } from '@vantora/studio-contracts/units.ts';
import { fileOf, keyOf, targetOf } from '../clipKey.ts';
import { elementWithId, groupAround } from '../layers/selectElement.ts';
import type { FilmPicture } from '../preview/filmPicture.ts';
import { handlesOf, restyleLive } from '../preview/restyleLive.ts';
import { reportUnmatched } from '../reports/editReports.ts';
import type { ClipsAhead } from '../store/clipsSlice.ts';
import { useStudio } from '../store/studioStore.ts';
import { showOnTimeline } from './clipSteps.ts';
import { refuse, type EditParts } from './editParts.ts';
import { fixedSize, giveSizesBack, keepOwnSizes, SIDES, type SizedMember } from './groupSizes.ts';
import { changeLayers, editOfLayers, styleChanges, type Layer } from './layerSteps.ts';
import { overlap, zOrderStep, type ZOrderAction } from './zOrder.ts';

type ArrangeEdits = Pick<EditCallbacks, 'readZIndex' | 'onStackingPatches' | 'handleDomZIndexReorderCommit'> & {
  /** Before or behind what it overlaps: the next such thing, or all that stands beside it. What goes `along` is not passed. */
  onRestack(
    of: DomEditSelection,
    action: ZOrderAction,
    coalesceKey: string,
    along: readonly Handle[],
  ): Promise<Restacked>;
  /**
   * Members have to share one file and be absolutely positioned, else nothing is written and a
   * refusal comes back.
   */
  groupSelection(members: readonly DomEditSelection[]): Saved;
  ungroupSelection(group: DomEditSelection): Saved;
};

/**
 * `crossed` is filled in whether or not the save went through, so `saved` has to be read first.
 */
interface Restacked {
  saved: Awaited<Saved>;
  /** The thing that it has passed, where it has passed one. */
  crossed?: { box: Box; vnaId: string | undefined };
  /** Why there was none to pass, which nobody has been told yet. */
  atEnd?: string;
}

const RESTACKED: Record<ZOrderAction, string> = {
  'bring-forward': 'Bring forward',
  'send-backward': 'Send backward',
  'bring-to-front': 'Bring to front',
  'send-to-back': 'Send to back',
};

/**
 * `zIndex` is the level wanted, not the one the element has now.
 */
type Stacked = Layer & { zIndex: number };
type ArrangeParts = Pick<EditParts, 'edit' | 'link' | 'tell'> & { picture: Pick<FilmPicture, 'whenCurrent'> };

/** What lies in front of what, and what moves as one. */
export function createArrangeEdits({ edit, link, tell, picture }: ArrangeParts): ArrangeEdits {
  // Null means that no element or no answer was found. `stack` and `groupSelection` look for
  // exactly that null to give up as a whole.
  async function stylesOf(target: PatchTarget, properties: string[]) {
    const [handle] = await handlesOf(link(), target);
    return handle === undefined ? null : ((await link()?.request('computed-styles', handle, properties)) ?? null);
  }
  /** The sizes that it would lose if it hung on its parent's top left alone. Only the browser can tell. */
  async function stretchedSides(member: PatchTarget, box: LayoutBox) {
    const [film, [handle]] = [link(), await handlesOf(link(), member)];
    // With nothing to measure, all of `SIDES` count as stretched.
    if (!film || handle === undefined) return SIDES;
    const styles = { left: `${box.left}px`, top: `${box.top}px`, right: 'auto', bottom: 'auto' };
    // The trial changes the live picture, so it is restored as soon as the loose box has been
    // read.
    const trial = restyleLive(film, handle, { styles });
    const loose = boxIn((await film.request('computed-styles', handle, [...SIDES])) ?? {});
    trial.restore();
    // Under one pixel counts as the same size. A box held 400 wide by its left and right that
    // shrinks to 250 when loose differs by 150, so its width is listed; 400 against 400.4 is not.
    return SIDES.filter((side) => Math.abs(loose[side] - box[side]) >= 1);
  }
  // `auto`, a missing value and null styles all read as 0.
  const zIndexIn = (styles: Record<string, string> | null) => Number.parseInt(styles?.['z-index'] ?? '', 10) || 0;

  /** Half an order is none: undefined where one of them is not in the picture. */
  async function stack(
    entries: readonly Stacked[],
    label: string,
    { coalesceKey, clips }: { coalesceKey?: string; clips?: ClipsAhead } = {},
  ) {
    const styles = await Promise.all(entries.map((entry) => stylesOf(entry, ['z-index', 'position'])));
    // The clips may already show their new order on the timeline, so that is taken back before
    // giving up.
    if (styles.includes(null)) {
      reportUnmatched(entries.filter((_, at) => styles[at] === null));
      clips?.takenBack();
      return undefined;
    }
    // `map` keeps the length, so `at` still points to the right styles in the filter after it.
    // Entries that already have their level drop out, and `changed` is false when none is left.
    const moved = entries
      .map((entry, at) => ({ ...entry, isStatic: styles[at]!.position === 'static' }))
      .filter(({ zIndex }, at) => zIndex !== zIndexIn(styles[at]!));
    // A z-index has no effect on most static elements, so those become `relative` along with it.
    const changesOf = ({ zIndex, isStatic }: (typeof moved)[number]) =>
      styleChanges({ ...(isStatic && { position: 'relative' }), 'z-index': String(zIndex) });
    const step = editOfLayers(label, moved, (html, own) => changeLayers(html, own, changesOf));
    useStudio.setState(({ zEditVersion }) => ({ zEditVersion: zEditVersion + 1 }));
    return {
      saved: await edit({ ...step, ...(clips && { clips }), ...(coalesceKey && { coalesceKey, coalesceMs: null }) }),
      changed: moved.length > 0,
    };
  }
  // A function, so that the refusal is made only on the branch that needs it.
  const gone = () => refuse(tell, 'That is not in the picture any more.');

  /** What has become one is moved next, unless the person has gone on to something else. */
  async function chooseGroupOf({ vnaId }: PatchTarget) {
    // The group exists in the picture only once that has caught up with the saved file, so the
    // link and the clips are read after this wait.
    await picture.whenCurrent();
    const [film, { elements }] = [link(), useStudio.getState()];
    const member = film && vnaId ? await elementWithId(film, vnaId, elements) : null;
    const found = member && (await groupAround(film!, member, undefined, elements));
    // Read afresh, since the lookups above took time. `groupSelection` cleared both fields, so a
    // value in either is a newer choice and stays.
    const { stageSelection, selectedElementId, selectOnStage } = useStudio.getState();
    if (found && !stageSelection && selectedElementId === null)
      selectOnStage(found.selection, found.clip ? keyOf(found.clip) : null);
  }

  return {
    readZIndex: async (clip) => zIndexIn(await stylesOf(targetOf(clip) ?? {}, ['z-index'])),

    async onStackingPatches(patches, coalesceKey) {
      const clips = new Map(useStudio.getState().elements.map((clip) => [keyOf(clip), clip]));
      const entries = patches.flatMap(({ key, zIndex }) => {
        // No z-index is written for audio, but `levels` below still carries it for the timeline.
        const clip = clips.get(key);
        return clip?.tag === 'audio' ? [] : [{ ...(clip && targetOf(clip)), label: clip?.label ?? key, zIndex }];
      });
      // The next move asks at once who lies in front of whom.
      const levels = new Map(patches.map(({ key, zIndex }) => [key, zIndex]));
      // Keys without a clip are left out here, which is why `levels.get` finds a level for each
      // clip shown.
      const shown = [...levels.keys()].flatMap((key) => clips.get(key) ?? []);
      const ahead = showOnTimeline(shown, (clip) => ({ zIndex: levels.get(keyOf(clip))! }));
      return (await stack(entries, 'Reorder layers', { coalesceKey, clips: ahead }))?.saved ?? gone();
    },

    async handleDomZIndexReorderCommit(entries, coalesceKey, action) {
      const done = await stack(
        entries.map((entry) => ({ ...entry, label: entry.id ?? entry.key })),
        action,
        { coalesceKey },
      );
      // Undefined when an element was missing; unlike the other callers of `stack`, this one does
      // not call `gone`. Saving levels that were all in place already gives `durable: true` and
      // `changed: false`.
      return done && { durable: done.saved.status === 'saved', changed: done.changed && done.saved.status === 'saved' };
    },

    async onRestack(of, action, coalesceKey, along) {
      const film = link();
      const answer = await film?.request('z-family', of.handle);
      if (!film || !answer) return { saved: gone() };
      if (answer.locked) return { saved: refuse(tell, `“${of.label}” is locked. Unlock it first.`) };
      const handles = answer.family.map(({ handle }) => handle);
      // `styles` follows the order of `handles` and is read by index; the other two answers are
      // searched by handle.
      const [places, described, styles] = await Promise.all([
        film.request('probe', handles),
        film.request('describe', handles),
        Promise.all(handles.map((handle) => film.request('computed-styles', handle, ['position']))),
      ]);
      const placeOf = (handle: Handle) => places?.elements.find((place) => place.handle === handle);
      const own = placeOf(of.handle);
      // Only visible relatives whose box overlaps its own are met, and those that go `along` are
      // not. Without a box of its own, it meets none.
      const family = answer.family.map((entry, at) => {
        const place = placeOf(entry.handle);
        return {
          ...entry,
          isLoose: styles[at]?.position !== 'static',
          isMet: Boolean(own && place?.visible && overlap(own.rect, place.rect)) && !along.includes(entry.handle),
        };
      });
      const label = RESTACKED[action];
      const step = zOrderStep(family, of.handle, action);
      if (!step) {
        // `bring-forward` and `bring-to-front` match; `send-backward` contains neither word.
        const place = /front|forward/.test(action) ? 'in front of' : 'behind';
        const atEnd = `“${of.label}” is ${place} all that it overlaps already.`;
        return { saved: { status: 'refused', reason: atEnd }, atEnd };
      }
      const editIdOf = (handle: Handle) =>
        described?.find((one) => one.handle === handle)?.attributes.find(([name]) => name === names.editId)?.[1];
      const crossed = placeOf(step.crossed);
      const passed = crossed && { crossed: { box: crossed.rect, vnaId: editIdOf(step.crossed) } };
      // With levels, the step is a list of new z-indexes, for neighbours too. Without them, the
      // element goes below its whole family, further down.
      if (step.levels) {
        const entries = [...step.levels].flatMap(([handle, zIndex]): Stacked[] => {
          if (handle === of.handle) return [{ ...of, zIndex }];
          const vnaId = editIdOf(handle);
          // What a script has made has no place in the file that could hold its level.
          return vnaId ? [{ vnaId, sourceFile: of.sourceFile, label: of.label, zIndex }] : [];
        });
        const saved = (await stack(entries, label, { coalesceKey }))?.saved ?? gone();
        return { saved, ...passed };
      }
      // Below zero it would go behind its parent's background too, unless that keeps its children to itself.
      const [parent] = (await film.request('ancestors', [of.handle]))?.[0] ?? [];
      const around = parent === undefined ? undefined : (await film.request('describe', [parent]))?.[0];
      const parentId = around?.attributes.find(([name]) => name === names.editId)?.[1];
      // One below the lowest, and below zero in any case: levels 0, 2 and 5 give -1, levels -3 and
      // 0 give -4.
      const zIndex = Math.min(0, ...answer.family.map((entry) => entry.zIndex)) - 1;
      const position = (await stylesOf(of, ['position']))?.position === 'static' && { position: 'relative' };
      const saved = await edit({
        ...editOfLayers(label, [of], (html) => {
          // Both changes work on one html in turn, so the level and the parent's isolation land in
          // the same edit.
          const behind = changeLayers(html, [of], () => styleChanges({ ...position, 'z-index': String(zIndex) }));
          // A parent that has no edit id, or is not found in this file, is left as it is.
          const holder =
            parentId && openSource(html).find({ vnaId: parentId }) ? [{ vnaId: parentId, label: of.label }] : [];
          // Isolation makes the parent a stacking context, so a child with a negative level still
          // paints above its background.
          return changeLayers(behind, holder, () => styleChanges({ isolation: 'isolate' }));
        }),
        coalesceKey,
        coalesceMs: null,
      });
      return { saved, ...passed };
    },

    async groupSelection(members) {
      if (new Set(members.map(fileOf)).size > 1) return refuse(tell, "Can't group elements from different files");
      const styles = await Promise.all(members.map((member) => stylesOf(member, ['position', ...BOX])));
      if (styles.includes(null)) return gone();
      // Taken out of a row of others, it would move those.
      if (styles.some((style) => style!.position !== 'absolute'))
        return refuse(tell, 'Only things that are placed freely can be grouped.');
      const placed = await Promise.all(
        members.map(async (member, at) => {
          const box = boxIn(styles[at]!);
          return { ...member, box, stretched: await stretchedSides(member, box) };
        }),
      );
      // Cleared before the edit, because `chooseGroupOf` selects the new group only while nothing
      // is selected.
      useStudio.getState().selectOnStage(null, null);
      const saved = await edit({
        ...editOfLayers('Group elements', placed, group),
        failing: 'Failed to group elements',
        about: { kind: 'group' },
      });
      // Any member leads to the group around it, so the first will do.
      if (saved.status === 'saved') await chooseGroupOf(members[0]!);
      return saved;
    },

    ungroupSelection(of) {
      useStudio.getState().selectOnStage(null, null);
      const step = editOfLayers('Ungroup elements', [of], (html) => ungroup(html, of));
      return edit({ ...step, failing: 'Failed to ungroup elements', about: { kind: 'group' } });
    },
  };
}

const BOX = ['left', 'top', 'width', 'height'] as const;
type LayoutBox = Record<(typeof BOX)[number], number>;

/**
 * `120.5px` becomes 120.5; `auto` or a missing value becomes 0.
 */
const boxIn = (styles: Record<string, string>) =>
  Object.fromEntries(BOX.map((name) => [name, Number.parseFloat(styles[name] ?? '') || 0])) as LayoutBox;

function group(html: string, members: readonly (Layer & SizedMember)[]): string {
  const boxes = members.map(({ box }) => box);
  const [left, top] = [Math.min(...boxes.map((box) => box.left)), Math.min(...boxes.map((box) => box.top))];
  // Rounded up so that no member sticks out. Boxes at 10.4 with width 100 and at 50 with width
  // 80.3 reach from 10.4 to 130.3, so 119.9 becomes 120.
  const width = Math.ceil(Math.max(...boxes.map((box) => box.left + box.width)) - left);
  const height = Math.ceil(Math.max(...boxes.map((box) => box.top + box.height)) - top);
  // What hung on its parent's far sides, or was as wide as that allowed, has to keep its size by itself.
  const fixed = changeLayers(html, members, ({ box }) =>
    styleChanges({
      right: 'auto',
      bottom: 'auto',
      width: fixedSize(box.width),
      height: fixedSize(box.height),
    }),
  );
  const { page } = openSource(html);
  let number = page.querySelectorAll(`[${names.group}]`).length + 1;
  // The count alone can hit a taken id: with `group-1` and `group-3` on the page it gives 3, so
  // the number moves on to 4.
  while (page.getElementById(`group-${number}`)) number += 1;
  const wrapped = wrapElements(fixed, {
    targets: members,
    groupId: `group-${number}`,
    bbox: { left, top, width, height },
    rebases: members.map((target) => ({
      target,
      left: roundForSource(target.box.left - left),
      top: roundForSource(target.box.top - top),
    })),
  });
  if ('error' in wrapped) throw new Refusal(`These cannot be grouped: ${wrapped.error}.`);
  // Ids are assigned last, when the page already has its new wrapper.
  return assignEditIds(keepOwnSizes(wrapped.html, `group-${number}`, html, members));
}

function ungroup(html: string, of: Layer): string {
  // A hand has moved the group by its `translate`; its members go on from its place.
  const styles = parseDeclarations(openSource(html).find(of)?.getAttribute('style') ?? '');
  // `12px -4px` gives 12 and -4; a single `12px` leaves y at 0, and `none` gives 0 for both.
  const [x = 0, y = 0] = (styles.get('translate') ?? '').split(/\s+/).map((part) => Number.parseFloat(part) || 0);
  const moved = (side: string, by: number) =>
    `${roundForSource((Number.parseFloat(styles.get(side) ?? '') || 0) + by)}px`;
  // The shift goes into left and top while the group still exists: `left: 100px` with a translate
  // of 12px becomes `112px`.
  const placed = changeLayers(html, [of], () => styleChanges({ left: moved('left', x), top: moved('top', y) }));
  const result = unwrapGroup(placed, of);
  if (!result.unwrapped) throw new Refusal(`“${of.label}” is no group.`);
  // `placed` still contains the group, which `result.html` no longer does, so both are passed on.
  return giveSizesBack(result.html, placed, of);
}
