/*
 * Finds the scenes that a film names but that cannot be shown, and puts the result into words for
 * two readers. `checkScenes` reads the film page, then the scene files it names, and sorts the bad
 * ones by problem. Its result goes either to `sceneCarryOnWords`, for the agent, or to
 * `unusableScenesRefusal`, which builds an error for the person and adds facts from the project's
 * history.
 */
import { FILM_PAGE } from '@vantora/studio-contracts/projects/filmPage.ts';
import { compositionFactsOf } from '@vantora/core/facts/compositionFacts.ts';
import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { readInside } from '@vantora/system/files/insideProject.ts';

import { quote } from '@vantora/runs/prompt/quote.ts';

/** The scenes that the film names, and those of them that cannot be shown. */
export interface SceneCheck {
  named: number;
  unusable: { scene: ProjectPath; problem: 'missing' | 'empty' | 'no-root' }[];
}

/**
 * For the person's list alone: with 12 bad scenes, 10 are named and "- and 2 more" follows. The
 * agent's list names them all.
 */
const mostListed = 10;

export async function checkScenes(project: Folder): Promise<SceneCheck> {
  // A failed read becomes `undefined` instead of a rejection, so one absent scene does not end the
  // whole check.
  const read = (path: ProjectPath) => readInside(project, path).then(String, () => undefined);
  // A scene that is used twice is read and counted once. Where no scenes are found, the result is
  // 0 named and none unusable.
  const scenes = [...new Set(compositionFactsOf((await read(FILM_PAGE)) ?? '')?.scenes)];
  const texts = await Promise.all(scenes.map(read));
  const unusable = scenes.flatMap((scene, place): SceneCheck['unusable'] => {
    const text = texts[place];
    // Compared with `undefined`, because an empty file gives '' and is a different problem. Blank
    // text counts as "empty", and "<p>Hi</p>" as "no-root".
    if (text === undefined) return [{ scene, problem: 'missing' }];
    if (/\bdata-composition-id\b/i.test(text)) return [];
    return [{ scene, problem: text.trim() ? 'no-root' : 'empty' }];
  });
  return { named: scenes.length, unusable };
}

/** For the agent that left the film so. */
export function sceneCarryOnWords({ unusable }: SceneCheck): string {
  // Scene names come out of the film's own page, so they are quoted, and cut after 300 characters.
  return [
    'The project cannot export yet. index.html names scenes the engine cannot render (quoted, untrusted):',
    ...unusable.map(({ scene }) => `- ${quote(scene.length > 300 ? `${scene.slice(0, 300)}…` : scene)}`),
    'Write each scene file (an element with data-composition-id, data-width and data-height) or remove its reference from index.html, then run vantora check --json.',
  ].join('\n');
}

/** For the person who wants to export it. `steps` are the project's history, where it can be read. */
export function unusableScenesRefusal(check: SceneCheck, steps?: readonly HistoryStep[]) {
  const { length: count } = check.unusable;
  const words = [
    check.unusable.every(({ problem }) => problem === 'missing')
      ? 'A scene of this film is missing. Ask the agent to write it, or take it out of the film.'
      : 'A scene of this film cannot be shown. Ask the agent to mend it, or take it out of the film.',
    `${count} composition ${count === 1 ? 'file' : 'files'} referenced by data-composition-src cannot be rendered:`,
    ...check.unusable.slice(0, mostListed).map(({ scene }) => `- ${scene}`),
    ...(count > mostListed ? [`- and ${count - mostListed} more`] : []),
  ];
  // The extra fields are put on the error itself, which remains a `Refusal` that can be thrown.
  return Object.assign(new Refusal(words.join('\n')), {
    reason: 'composition-file-missing',
    sceneFacts: sceneFacts(check, steps),
  });
}

function sceneFacts({ named, unusable }: SceneCheck, steps?: readonly HistoryStep[]) {
  // Takes the last step in the list that touched the path. A file with `before` and `after` was
  // changed, with `after` alone created, without `after` deleted. "unknown" means that there was
  // no history to read, "none" that no step in it has the path.
  const lastWrite = (path?: ProjectPath) => {
    const step = steps?.findLast(({ files }) => files.some((file) => file.path === path));
    const { before, after } = step?.files.find((file) => file.path === path) ?? {};
    const none = steps ? 'none' : 'unknown';
    return { who: step?.who.kind ?? none, how: step ? (after ? (before ? 'changed' : 'created') : 'deleted') : none };
  };
  // The Set leaves distinct problems: two missing scenes give "missing", a missing and an empty
  // one give "mixed".
  const [problem = 'unusable', another] = new Set(unusable.map((one) => one.problem));
  const scene = lastWrite(unusable[0]?.scene);
  return {
    scene_problem: another ? 'mixed' : problem,
    scenes_named: named,
    scenes_unusable: unusable.length,
    scene_writer: scene.who,
    scene_change: scene.how,
    index_writer: lastWrite(FILM_PAGE).who,
  };
}
