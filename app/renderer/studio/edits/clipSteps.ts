/** What all edits of clips share: who is meant, in which files, and how the history calls it. */
import { readableText } from '@vantora/core/lanes/unreadableSound.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import type { StepInfo } from '@vantora/studio-contracts/history/write.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { fileOf, keyOf, targetOf } from '../clipKey.ts';
import { changeFields, type ClipsAhead } from '../store/clipsSlice.ts';
import { useStudio } from '../store/studioStore.ts';
import type { Edit } from './edit.ts';
import type { Placing } from './placeClips.ts';

type Clips = readonly TimelineElement[];
export type AttributeWrites = Record<string, string | null>;

export function chosenClips(): TimelineElement[] {
  const { elements, selectedElementIds } = useStudio.getState();
  return elements.filter((element) => selectedElementIds.has(keyOf(element)));
}

/** A picture goes with the sound that was recorded with it. */
export function withLinked(clips: Clips, elements: Clips = useStudio.getState().elements): TimelineElement[] {
  const [keys, links] = [new Set(clips.map(keyOf)), new Set(clips.flatMap(({ linkId }) => linkId ?? []))];
  return elements.filter((element) => keys.has(keyOf(element)) || links.has(element.linkId ?? ''));
}

export function nameStep(verb: string, clips: Clips): string {
  return clips.length === 1 ? `${verb} ${clips[0]!.label}` : `${verb} ${clips.length} clips`;
}

/** One step about these clips; `change` gets each of their files with its own among them. */
export function editOfClips(label: string, clips: Clips, change: (html: string, own: Clips) => string): Edit {
  const files = new Map<ProjectPath, TimelineElement[]>();
  for (const clip of clips) files.set(fileOf(clip), [...(files.get(fileOf(clip)) ?? []), clip]);
  const targets: StepInfo['targets'] = clips.map((clip) => ({
    ...targetOf(clip),
    file: fileOf(clip),
    name: clip.label,
  }));
  return { label, targets, files: new Map([...files].map(([path, own]) => [path, (html) => change(html, own)])) };
}

export const notInItsFile = ({ label }: Pick<TimelineElement, 'label'>): Refusal =>
  new Refusal(`“${label}” is not in its file any more.`);

export function setAttributes(
  html: string,
  clips: Clips,
  writesOf: (clip: TimelineElement) => AttributeWrites,
): string {
  const source = openSource(html);
  for (const clip of clips) {
    const element = source.find(targetOf(clip) ?? {});
    if (!element) throw notInItsFile(clip);
    for (const [name, value] of Object.entries(writesOf(clip))) {
      readableText(name, element.getAttribute(name));
      source.setAttribute(element, name, value);
    }
  }
  return source.text();
}

/** Shows fields of clips on the timeline at once. */
export function showOnTimeline(
  clips: Clips,
  fieldsOf: (clip: TimelineElement) => Partial<TimelineElement>,
): ClipsAhead {
  const change = changeFields(new Map(clips.map((clip) => [keyOf(clip), fieldsOf(clip)])));
  return useStudio.getState().showAhead((all) => {
    const there = new Set(all.map(keyOf));
    // Until the film knows that it is longer now, it does not tell of a clip behind its end.
    return change([...all, ...clips.filter((clip) => !there.has(keyOf(clip)))]);
  });
}

/**
 * Shows clips on the timeline that the film has yet to load, and chooses them. They go by the ids that the file will give
 * them. Others have made room. `later`: the person has gone on to something else, which stays chosen.
 */
export function showComing(clips: Clips, renumbers: Placing['renumbers'], { later = false } = {}): ClipsAhead {
  const { select, selectedElementIds, showAhead } = useStudio.getState();
  const makeRoom = changeFields(new Map(renumbers.map(({ clip, track }) => [keyOf(clip), { authoredTrack: track }])));
  const ahead = showAhead((all) => {
    const there = new Set(all.map(keyOf));
    return [...makeRoom(all), ...clips.filter((clip) => !there.has(keyOf(clip)))];
  });
  if (!later || selectedElementIds.size === 0) select(clips.map(keyOf));
  return ahead;
}

/** A clip that a file is about to hold under an id of its own, as the film will tell it. */
export function comingClip(like: Omit<TimelineElement, 'key' | 'id'>, id: string): TimelineElement {
  const { vnaId: _vnaId, selector: _selector, selectorIndex: _index, linkId: _link, ...rest } = like;
  return { ...rest, key: `${fileOf(like)}#${id}`, id, domId: id };
}
