/*
 * Decides which inspector sections apply to a selected element. Each section has one independent
 * rule in `RULES`, and `inspectorSectionsFor` runs them all over the same facts to give a yes or
 * no per section.
 */
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';

export type InspectorSection =
  | 'text'
  | 'media'
  | 'audioFx'
  | 'colorGrading'
  | 'timing'
  | 'animation'
  | 'layout'
  | 'style';

const SOUND_GROUP = 'vna-audio-group';
const GRADED = new Set(['video', 'img', 'canvas', 'svg', 'div', 'section']);

interface Facts {
  selection: Pick<
    DomEditSelection,
    | 'tagName'
    | 'textFields'
    | 'dataAttributes'
    | 'isCompositionHost'
    | 'isCompositionRoot'
    | 'isInsideLockedComposition'
    | 'hasAudio'
  >;
  /**
   * How many animations the element has; 0 rules out the animation section.
   */
  animations: number;
}

/** Which parts of an inspector have something to say about an element. */
const RULES: Record<InspectorSection, (facts: Facts) => boolean> = {
  text: ({ selection }) =>
    selection.textFields.length > 0 && !selection.isCompositionHost && !selection.isInsideLockedComposition,
  media: ({ selection }) => ['video', 'audio', 'img'].includes(selection.tagName),
  // A video whose `hasAudio` is undefined counts as silent.
  audioFx: ({ selection: { tagName, hasAudio } }) =>
    tagName === 'audio' || tagName === SOUND_GROUP || (tagName === 'video' && hasAudio === true),
  colorGrading: ({ selection }) => GRADED.has(selection.tagName),
  // A start attribute is enough, even an empty one; without it, an animation gives the element a
  // timing.
  timing: ({ selection, animations }) =>
    !selection.isCompositionRoot &&
    selection.tagName !== SOUND_GROUP &&
    (selection.dataAttributes.start !== undefined || animations > 0),
  animation: ({ selection, animations }) => animations > 0 && isSeen(selection),
  // The root of a composition gets no layout section, yet it keeps its style section.
  layout: ({ selection }) => isSeen(selection) && !selection.isCompositionRoot,
  style: ({ selection }) => isSeen(selection),
};

/**
 * Defined below `RULES` without harm, because the rules call it later, when they are run.
 */
const isSeen = ({ tagName }: Pick<DomEditSelection, 'tagName'>) => tagName !== 'audio' && tagName !== SOUND_GROUP;

export function inspectorSectionsFor(facts: Facts): Record<InspectorSection, boolean> {
  // `Object.fromEntries` forgets the key names. The cast holds because the type of `RULES` demands
  // an entry for every section.
  return Object.fromEntries(Object.entries(RULES).map(([name, applies]) => [name, applies(facts)])) as Record<
    InspectorSection,
    boolean
  >;
}
