/** What all edits of clips share: who is meant, in which files, and how the history calls it. */
import { openSource } from '@vantora/core/source/openSource.ts';
import type { StepInfo } from '@vantora/studio-contracts/history/write.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { TimelineElement } from '@vantora/studio-contracts/timeline/timelineElement.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { fileOf, keyOf, targetOf } from '../clipKey.ts';
import { useStudio } from '../store/studioStore.ts';
import type { Edit } from './editRoad.ts';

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
    for (const [name, value] of Object.entries(writesOf(clip))) source.setAttribute(element, name, value);
  }
  return source.text();
}

/** Shows fields of clips on the timeline at once. Answers the way back. */
export function showOnTimeline(
  clips: Clips,
  fieldsOf: (clip: TimelineElement) => Partial<TimelineElement>,
): () => void {
  const { updateElements } = useStudio.getState();
  const after = new Map(clips.map((clip) => [keyOf(clip), fieldsOf(clip)]));
  const before = (clip: TimelineElement) =>
    Object.fromEntries(
      Object.keys(after.get(keyOf(clip))!).map((field) => [field, clip[field as keyof TimelineElement]]),
    );
  updateElements(after);
  return () => updateElements(new Map(clips.map((clip) => [keyOf(clip), before(clip)])));
}

/** Shows clips on the timeline until the film has told of them. No edit finds them before. Answers the way back. */
export function showComing(clips: Clips): () => void {
  const { elements, setElements } = useStudio.getState();
  const coming = clips.map(({ domId: _id, vnaId: _vnaId, selector: _selector, linkId: _link, ...clip }) => ({
    ...clip,
    key: crypto.randomUUID(),
    track: clip.authoredTrack ?? clip.track,
  }));
  setElements([...elements, ...coming]);
  return () => setElements(useStudio.getState().elements.filter((clip) => !coming.some(({ key }) => key === clip.key)));
}
