import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { assignEditIds } from '@vantora/core/source/editIds.ts';
import { unwrapGroup, wrapElements } from '@vantora/core/source/groupElements.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { parseDeclarations } from '@vantora/parsers/css/classRules.ts';
import type { EditCallbacks, Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { roundForSource } from '@vantora/studio-contracts/roundForSource.ts';
import { fileOf, keyOf, targetOf } from '../clipKey.ts';
import { elementWithId, groupAround } from '../layers/selectElement.ts';
import type { FilmPicture } from '../preview/filmPicture.ts';
import { handlesOf, restyleLive } from '../preview/restyleLive.ts';
import type { ClipsAhead } from '../store/clipsSlice.ts';
import { useStudio } from '../store/studioStore.ts';
import { showOnTimeline } from './clipSteps.ts';
import { refuse, type EditParts } from './editParts.ts';
import { fixedSize, giveSizesBack, keepOwnSizes, SIDES, type SizedMember } from './groupSizes.ts';
import { changeLayers, editOfLayers, styleChanges, type Layer } from './layerSteps.ts';

type ArrangeEdits = Pick<EditCallbacks, 'readZIndex' | 'onStackingPatches' | 'handleDomZIndexReorderCommit'> & {
  /** Before or behind all that stands beside it. */
  onRestack(of: DomEditSelection, to: 'front' | 'back'): Saved;
  groupSelection(members: readonly DomEditSelection[]): Saved;
  ungroupSelection(group: DomEditSelection): Saved;
};

type Stacked = Layer & { zIndex: number };
type ArrangeParts = Pick<EditParts, 'edit' | 'link' | 'tell'> & { picture: Pick<FilmPicture, 'whenCurrent'> };

/** What lies in front of what, and what moves as one. */
export function createArrangeEdits({ edit, link, tell, picture }: ArrangeParts): ArrangeEdits {
  async function stylesOf(target: PatchTarget, properties: string[]) {
    const [handle] = await handlesOf(link(), target);
    return handle === undefined ? null : ((await link()?.request('computed-styles', handle, properties)) ?? null);
  }
  /** The sizes that it would lose if it hung on its parent's top left alone. Only the browser can tell. */
  async function stretchedSides(member: PatchTarget, box: LayoutBox) {
    const [film, [handle]] = [link(), await handlesOf(link(), member)];
    if (!film || handle === undefined) return SIDES;
    const styles = { left: `${box.left}px`, top: `${box.top}px`, right: 'auto', bottom: 'auto' };
    const trial = restyleLive(film, handle, { styles });
    const loose = boxIn((await film.request('computed-styles', handle, [...SIDES])) ?? {});
    trial.restore();
    return SIDES.filter((side) => Math.abs(loose[side] - box[side]) >= 1);
  }
  const zIndexIn = (styles: Record<string, string> | null) => Number.parseInt(styles?.['z-index'] ?? '', 10) || 0;

  /** Half an order is none: undefined where one of them is not in the picture. */
  async function stack(
    entries: readonly Stacked[],
    label: string,
    { coalesceKey, clips }: { coalesceKey?: string; clips?: ClipsAhead } = {},
  ) {
    const styles = await Promise.all(entries.map((entry) => stylesOf(entry, ['z-index', 'position'])));
    if (styles.includes(null)) {
      clips?.takenBack();
      return undefined;
    }
    const moved = entries
      .map((entry, at) => ({ ...entry, isStatic: styles[at]!.position === 'static' }))
      .filter(({ zIndex }, at) => zIndex !== zIndexIn(styles[at]!));
    const changesOf = ({ zIndex, isStatic }: (typeof moved)[number]) =>
      styleChanges({ ...(isStatic && { position: 'relative' }), 'z-index': String(zIndex) });
    const step = editOfLayers(label, moved, (html, own) => changeLayers(html, own, changesOf));
    useStudio.setState(({ zEditVersion }) => ({ zEditVersion: zEditVersion + 1 }));
    return {
      saved: await edit({ ...step, ...(clips && { clips }), ...(coalesceKey && { coalesceKey, coalesceMs: null }) }),
      changed: moved.length > 0,
    };
  }
  const gone = () => refuse(tell, 'That is not in the picture any more.');

  /** What has become one is moved next, unless the person has gone on to something else. */
  async function chooseGroupOf({ vnaId }: PatchTarget) {
    await picture.whenCurrent();
    const [film, { elements }] = [link(), useStudio.getState()];
    const member = film && vnaId ? await elementWithId(film, vnaId, elements) : null;
    const found = member && (await groupAround(film!, member, undefined, elements));
    const { stageSelection, selectedElementId, selectOnStage } = useStudio.getState();
    if (found && !stageSelection && selectedElementId === null)
      selectOnStage(found.selection, found.clip ? keyOf(found.clip) : null);
  }

  return {
    readZIndex: async (clip) => zIndexIn(await stylesOf(targetOf(clip) ?? {}, ['z-index'])),

    async onStackingPatches(patches, coalesceKey) {
      const clips = new Map(useStudio.getState().elements.map((clip) => [keyOf(clip), clip]));
      const entries = patches.flatMap(({ key, zIndex }) => {
        const clip = clips.get(key);
        return clip?.tag === 'audio' ? [] : [{ ...(clip && targetOf(clip)), label: clip?.label ?? key, zIndex }];
      });
      // The next move asks at once who lies in front of whom.
      const levels = new Map(patches.map(({ key, zIndex }) => [key, zIndex]));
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
      return done && { durable: done.saved.status === 'saved', changed: done.changed && done.saved.status === 'saved' };
    },

    async onRestack(of, to) {
      const answer = await link()?.request('z-family', of.handle);
      if (!answer) return gone();
      if (answer.locked) return refuse(tell, `“${of.label}” is locked. Unlock it first.`);
      const levels = answer.family.filter(({ handle }) => handle !== of.handle).map(({ zIndex }) => zIndex);
      if (to === 'front')
        return (await stack([{ ...of, zIndex: Math.max(0, ...levels) + 1 }], 'Bring to front'))?.saved ?? gone();
      // Below zero it would go behind its parent's background too, unless that keeps its children to itself.
      const [parent] = (await link()?.request('ancestors', [of.handle]))?.[0] ?? [];
      const around = parent === undefined ? undefined : (await link()?.request('describe', [parent]))?.[0];
      const parentId = around?.attributes.find(([name]) => name === names.editId)?.[1];
      const zIndex = Math.min(0, ...levels) - 1;
      const position = (await stylesOf(of, ['position']))?.position === 'static' && { position: 'relative' };
      return edit(
        editOfLayers('Send to back', [of], (html) => {
          const behind = changeLayers(html, [of], () => styleChanges({ ...position, 'z-index': String(zIndex) }));
          const holder =
            parentId && openSource(html).find({ vnaId: parentId }) ? [{ vnaId: parentId, label: of.label }] : [];
          return changeLayers(behind, holder, () => styleChanges({ isolation: 'isolate' }));
        }),
      );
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
      useStudio.getState().selectOnStage(null, null);
      const saved = await edit({
        ...editOfLayers('Group elements', placed, group),
        failing: 'Failed to group elements',
        about: { kind: 'group' },
      });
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

const boxIn = (styles: Record<string, string>) =>
  Object.fromEntries(BOX.map((name) => [name, Number.parseFloat(styles[name] ?? '') || 0])) as LayoutBox;

function group(html: string, members: readonly (Layer & SizedMember)[]): string {
  const boxes = members.map(({ box }) => box);
  const [left, top] = [Math.min(...boxes.map((box) => box.left)), Math.min(...boxes.map((box) => box.top))];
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
  return assignEditIds(keepOwnSizes(wrapped.html, `group-${number}`, html, members));
}

function ungroup(html: string, of: Layer): string {
  // A hand has moved the group by its `translate`; its members go on from its place.
  const styles = parseDeclarations(openSource(html).find(of)?.getAttribute('style') ?? '');
  const [x = 0, y = 0] = (styles.get('translate') ?? '').split(/\s+/).map((part) => Number.parseFloat(part) || 0);
  const moved = (side: string, by: number) =>
    `${roundForSource((Number.parseFloat(styles.get(side) ?? '') || 0) + by)}px`;
  const placed = changeLayers(html, [of], () => styleChanges({ left: moved('left', x), top: moved('top', y) }));
  const result = unwrapGroup(placed, of);
  if (!result.unwrapped) throw new Refusal(`“${of.label}” is no group.`);
  return giveSizesBack(result.html, placed, of);
}
