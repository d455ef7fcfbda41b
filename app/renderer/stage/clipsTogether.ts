/*
 * Carries a timeline selection of several clips over to the stage. It finds each clip's element,
 * probes which are visible, and selects those that are seen and movable as one group.
 */
import type { PreviewLink } from '../player/previewLink.ts';
import { keyOf } from '../studio/clipKey.ts';
import { elementOfClip } from '../studio/layers/selectElement.ts';
import { useStudio } from '../studio/store/studioStore.ts';

/** Clips that were chosen together on the timeline are so on the picture too: those that are seen and can be moved. */
export async function holdClipsTogether(link: PreviewLink): Promise<void> {
  const { elements, selectedElementId, selectedElementIds, stageOthers, selectOnStage } = useStudio.getState();
  const clips = elements.filter((clip) => clip.tag !== 'audio' && selectedElementIds.has(keyOf(clip)));
  // A group already held on the stage is left alone.
  if (stageOthers.length > 0 || clips.length < 2) return;
  const found = await Promise.all(
    clips.map(async (clip) => ({
      key: keyOf(clip),
      selection: (await elementOfClip(link, clip, elements))?.selection,
    })),
  );
  const places = await link.request(
    'probe',
    found.flatMap(({ selection }) => selection?.handle ?? []),
  );
  const seen = new Set(places?.elements.flatMap(({ handle, visible }) => (visible ? handle : [])));
  const held = found.flatMap(({ key, selection }) =>
    selection?.capabilities.canApplyManualOffset && seen.has(selection.handle) ? { key, selection } : [],
  );
  // Compares the set by identity: if the selection was replaced during the requests, this result
  // is outdated and dropped.
  if (held.length < 2 || useStudio.getState().selectedElementIds !== selectedElementIds) return;
  // The clip that leads on the timeline leads here too, unless it was filtered out; then the first
  // one held does.
  const first = held.find(({ key }) => key === selectedElementId) ?? held[0]!;
  const others = held.filter((one) => one !== first).map(({ selection }) => selection);
  // All chosen ids are passed on, so clips that cannot be held here, such as hidden ones, are
  // still handed over as chosen.
  selectOnStage(first.selection, first.key, others, [...selectedElementIds]);
}
