import { idSelector } from '../contract/idSelector.ts';
import { COMPOSITION_ATTRIBUTES as names } from '../contract/names.ts';

const SCENE = `[${names.compositionFile}]`;

/** A scene's own group comes before those of the film around it, which may have the same name. */
export function groupNamed(member: Element, tag: string, id: string | null): Element | null {
  if (!id) return null;
  const groups = [...member.ownerDocument.querySelectorAll(tag + idSelector(id))];
  let scene = member.closest(SCENE);
  for (;;) {
    const own = groups.find((group) => group.closest(SCENE) === scene);
    if (own || !scene) return own ?? null;
    scene = scene.parentElement?.closest(SCENE) ?? null;
  }
}

/** Tells groups of the same name in several scenes apart. */
export const groupKey = (group: Element, id = group.id): string =>
  `${group.closest(SCENE)?.getAttribute(names.compositionId) ?? ''} ${id}`;
