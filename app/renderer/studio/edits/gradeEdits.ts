/*
 * Writes colour grades as an attribute on pictures: on the chosen one, on the chosen one together
 * with an imported colour table, or on all pictures of a page or project. Single grades go through
 * `grade`, which hands the present text to an update function and writes back what it returns.
 * Grades for many go through `filesOf` and `picturesIn`, which also serve the count, so that both
 * cover the same pictures. Each way ends in one call of `edit`.
 */
import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { parseCubeLut } from '@vantora/core/grading/cubeLut.ts';
import { readGrade } from '@vantora/core/grading/normalizeGrading.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import type { EditCallbacks, Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import { projectAddress, type ProjectAnswer } from '@vantora/studio-contracts/projects/projectRoutes.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { failureSentence } from '../../frame/reports.ts';
import { fileOf } from '../clipKey.ts';
import { addressFrom } from '../saves/filmFiles.ts';
import { importFiles } from '../saves/importFiles.ts';
import { readPage } from '../animation/layerTweens.ts';
import type { EditParts } from './editParts.ts';
import { changeLayers, chosenLayer, editOfLayers } from './layerSteps.ts';

/** The page that holds the chosen picture, or every composition of the project. */
export type GradeScope = 'page' | 'project';

type GradeEdits = Pick<EditCallbacks, 'onCommitColorGrading'> & {
  /** The same with a colour table of the person's own, which comes into the project in the same step. */
  importLut(file: File, update: (text: string, address: string) => string): Saved;
  /** Gives all pictures the same grade, or takes theirs from them, as one step. */
  gradeAll(scope: GradeScope, grade: string | null): Promise<{ changedFiles: number; changedElements: number }>;
  /** How many pictures can be graded. */
  countPictures(scope: GradeScope): Promise<number>;
};

/**
 * Becomes one selector list, as `join` without an argument puts commas between its parts. Locked
 * pictures are left out of the count and of grading everything.
 */
const PICTURES = ['video', 'img', 'canvas'].map((tag) => `${tag}:not([${names.locked}])`).join();
/**
 * Elements without a place in the source text are passed over, since there is no tag to write the
 * attribute to.
 */
const picturesIn = (source: ReturnType<typeof openSource>) =>
  [...source.page.querySelectorAll(PICTURES)].filter((element) => element.sourceCodeLocation);

/** How pictures are graded. */
export function createGradeEdits(
  parts: Pick<EditParts, 'projectId' | 'edit' | 'read' | 'blockReason' | 'tell'>,
): GradeEdits {
  const { projectId, edit, read, blockReason, tell } = parts;

  const grade = (update: (text: string) => string, join: { coalesceKey?: string; coalesceMs?: null } = {}) => {
    // Taken once, so that the edit stays with this picture even if the selection changes before
    // `change` runs.
    const of = chosenLayer();
    const change = (html: string) => {
      // Reads the grade from the text that is being edited, not from the selection, so the update
      // builds on what the file says at that moment. A picture without a grade gives an empty
      // text.
      const text = update(readPage(html).source.find(of)?.getAttribute(names.colorGrading) ?? '');
      // An empty grade is written as no attribute at all, not as `{}`.
      const value = text === '{}' ? null : text;
      return changeLayers(html, [of], () => [{ type: 'attribute', property: names.colorGrading, value }]);
    };
    return edit({ ...editOfLayers('Colour grade', [of], change), ...join });
  };

  async function filesOf(scope: GradeScope): Promise<ProjectPath[]> {
    // The chosen picture may lie in a scene that the shown page plays; its colour table is addressed from there.
    if (scope === 'page') return [fileOf(chosenLayer())];
    const answer = await fetch(projectAddress(projectId, ''));
    if (!answer.ok) throw new Error(`The project's files could not be listed (${answer.status}).`);
    return ((await answer.json()) as ProjectAnswer<''>).compositions;
  }

  return {
    // `grade` throws at once when nothing is chosen; `async` turns that into a rejected promise.
    onCommitColorGrading: async (update) => grade(update),

    async importLut(file, update) {
      const reason = blockReason();
      try {
        if (reason !== null) throw new Error(reason);
        // Parsed only for its errors: a table that cannot be read is refused before anything is
        // imported.
        parseCubeLut(await file.text());
        const undo = { key: `lut:${crypto.randomUUID()}`, label: 'Colour grade' };
        const { files, note } = await importFiles(projectId, [file], undo);
        if (files.length === 0) throw new Error(note || `${file.name} was not imported.`);
        // The address is relative to the file that holds the picture, which may be another than
        // the shown page.
        const address = addressFrom(fileOf(chosenLayer()), files[0]!);
        // The import's key is used again, so that the table and the grade are undone together.
        // `await` keeps a failing edit within this `catch`.
        return await grade((text) => update(text, address), { coalesceKey: undo.key, coalesceMs: null });
      } catch (failure) {
        const sentence = failureSentence(failure);
        tell(sentence, 'error');
        return { status: 'refused', reason: sentence };
      }
    },

    async countPictures(scope) {
      const texts = await Promise.all((await filesOf(scope)).map((path) => read(path)));
      return texts.reduce((sum, html) => sum + picturesIn(openSource(html)).length, 0);
    },

    async gradeAll(scope, value) {
      const none = { changedFiles: 0, changedElements: 0 };
      const lut = (readGrade(value)?.lut ?? null) as string | { src?: string } | null;
      const table = typeof lut === 'string' ? lut : lut?.src;
      // A relative address means a different file from each folder, so it cannot be given to all
      // compositions. `luts/warm.cube` is stopped here, while `https:`, `data:` and a leading
      // slash pass. Clearing has no table and passes too.
      if (scope === 'project' && table !== undefined && !/^(?:[a-z][a-z\d+.-]*:|\/)/i.test(table)) {
        tell(
          'Project-wide color grading cannot copy relative LUT paths. Apply to this file or use a URL/data LUT.',
          'error',
        );
        return none;
      }
      try {
        const counts = new Map<ProjectPath, number>();
        const change = (path: ProjectPath) => (html: string) => {
          const source = openSource(html);
          // Pictures that already have this very grade are neither written nor counted. When
          // clearing, those are the ones without the attribute.
          const others = picturesIn(source).filter((element) => element.getAttribute(names.colorGrading) !== value);
          // Set for each path, not added up, so a change that is run again for the same file
          // replaces its count.
          counts.set(path, others.length);
          for (const element of others) source.setAttribute(element, names.colorGrading, value);
          return source.text();
        };
        const files = new Map((await filesOf(scope)).map((path) => [path, change(path)]));
        const { status } = await edit({ label: `${value === null ? 'Clear' : 'Apply'} color grading`, files });
        // The counts are filled while the changes run, so they mean something only after a
        // successful save.
        if (status !== 'saved') return none;
        // Files in which nothing differed are left out: counts of 2, 0 and 3 make two files and
        // five elements.
        const changed = [...counts.values()].filter((count) => count > 0);
        const changedElements = changed.reduce((sum, count) => sum + count, 0);
        const done = value === null ? 'Cleared' : 'Applied';
        tell(
          changedElements === 0
            ? 'No color grading changed'
            : `${done} color grading on ${changedElements} media item${changedElements === 1 ? '' : 's'}`,
        );
        return { changedFiles: changed.length, changedElements };
      } catch (failure) {
        tell(`Couldn't apply color grading: ${failureSentence(failure)}`, 'error');
        return none;
      }
    },
  };
}
