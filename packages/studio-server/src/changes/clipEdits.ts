import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { COMPOSITION_ATTRIBUTES as ATTRIBUTE } from '@vantora/core/contract/names.ts';
import { scenePathOf } from '@vantora/core/references/projectPaths.ts';
import type { FileEdit } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { ClipPlace, LogEntry } from '@vantora/studio-contracts/runs/logEntry.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { pageElements, type PageElement } from './pageElements.ts';

type Elements = ReadonlyMap<string, PageElement>;
export type ClipEdit = Extract<LogEntry, { kind: 'edit' }>;

const mostEdits = 40;
/** A film of which more has changed is watched as a whole: no pictures are taken of single elements. */
const mostPictured = 4;

/**
 * Where in the film's time a step's changes lie: one entry for each changed element that a clip of the film's page holds,
 * and for each scene whose own file has changed. A start that only the running film can tell gives no entry.
 */
export function clipEdits(
  filmBefore: string,
  filmAfter: string,
  fileEdits: Record<ProjectPath, readonly FileEdit[]>,
): ClipEdit[] {
  const [before, after] = [pageElements(filmBefore).elements, pageElements(filmAfter).elements];
  const edits = new Map<string, ClipEdit>();
  const add = (key: string, [was, now]: (ClipPlace | null)[], more: Partial<ClipEdit>) => {
    const shown = now ?? was;
    if (shown && !edits.has(key)) {
      const range: ClipEdit['range'] = [shown.start, shown.start + shown.duration];
      edits.set(key, { kind: 'edit', key, before: was ?? null, after: now ?? null, range, ...more });
    }
  };
  for (const [path, facts] of Object.entries(fileEdits)) {
    const host = [...after.values()].find(
      ({ attributes }) => scenePathOf(attributes.get(ATTRIBUTE.compositionSrc) ?? '', FILM_PAGE) === path,
    );
    for (const { name } of facts) {
      const id = name.id ?? name.vna;
      if (id === undefined) continue;
      const frame = { selector: `[${name.id ? 'id' : 'data-vna-id'}=${JSON.stringify(id)}]` };
      const own = `${name.id ? 'id' : 'vna'}:${id}`;
      if (path === FILM_PAGE) add(`${path}#${id}`, [placeOf(own, before), placeOf(own, after)], { frame });
      else if (host) {
        const place = placeOf(host.key, after);
        add(`${path}#${id}`, [place, place], { frame, section: { key: path } });
      }
    }
  }
  const isRemade = [...edits.values()].filter(({ section }) => !section).length > mostPictured;
  if (isRemade) for (const edit of edits.values()) delete edit.frame;
  return [...edits.values()].slice(0, mostEdits);
}

/** Where the element itself plays, or the clip that holds it. */
function placeOf(key: string | null, elements: Elements): ClipPlace | null {
  const element = elements.get(key ?? '');
  if (!element || element.isRoot) return null;
  if (!element.isTimed) {
    const place = placeOf(element.parent, elements);
    return place && { ...place, held: true };
  }
  const [start, duration, track] = ['data-start', 'data-duration', 'data-track-index'].map((name) =>
    Number(element.attributes.get(name)),
  );
  return start! >= 0 && duration! > 0 ? { start: start!, duration: duration!, track: track || 0 } : null;
}
