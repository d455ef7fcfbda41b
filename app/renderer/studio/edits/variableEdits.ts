/*
 * Reads and changes the variables that a composition declares, and binds an element's text or
 * picture to one. Each change is handed to `edit` as a function of the file's html, so its checks
 * run on the text being changed and not on one read earlier. Reading goes through a session of its
 * own that writes nothing.
 */
import type { CompositionVariable } from '@vantora/core/contract/variables.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import {
  createCompositionSession,
  editComposition,
  type CompositionSession,
} from '@vantora/sdk/session/compositionSession.ts';
import type { Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { fileOf } from '../clipKey.ts';
import type { EditParts } from './editParts.ts';
import { changeLayers, madeByScript } from './layerSteps.ts';

/** What of an element a variable can say, and the attribute that names the variable. */
export const BINDINGS = {
  text: { attribute: 'data-var-text', type: 'string' },
  src: { attribute: 'data-var-src', type: 'image' },
} as const;
export type Binding = keyof typeof BINDINGS;

/** The values that make a film a template. */
export function createVariableEdits({ edit, read }: Pick<EditParts, 'edit' | 'read'>) {
  const change = (path: ProjectPath, label: string, work: (session: CompositionSession) => unknown): Saved =>
    edit({ label, files: new Map([[path, (html) => editComposition(html, work)]]) });

  return {
    // Inside, `read` is the function from the edit parts: a method's name is not in scope in its
    // own body, so this does not call itself.
    async read(path: ProjectPath) {
      const session = createCompositionSession(await read(path), { history: false, patches: false });
      return {
        declarations: session.getVariableDeclarations(),
        undeclared: session.getVariableUsage().undeclaredReads,
      };
    },

    setDefault: (path: ProjectPath, id: string, value: unknown) =>
      change(path, `Set default for "${id}"`, (session) => session.setVariableValue(id, value)),

    declare: (path: ProjectPath, declaration: CompositionVariable) =>
      change(path, `Add variable "${declaration.id}"`, (session) => {
        // Thrown from within the edit, so no new text comes out of it. `bind` meets the same clash
        // by numbering the id instead.
        if (session.getVariableDeclarations().some(({ id }) => id === declaration.id))
          throw new Refusal(`There is a variable “${declaration.id}” already. Give this one another id.`);
        session.dispatch({ type: 'declareVariable', declaration });
      }),

    update: (path: ProjectPath, id: string, declaration: CompositionVariable) =>
      change(path, `Update variable "${id}"`, (session) => session.updateVariableDeclaration(id, declaration)),

    remove: (path: ProjectPath, id: string) =>
      change(path, `Remove variable "${id}"`, (session) => session.removeVariableDeclaration(id)),

    /** From now on a variable says it, which begins with what it says now. */
    bind(of: DomEditSelection, binding: Binding, wanted: string, value: string): Saved {
      const path = fileOf(of);
      const { attribute, type } = BINDINGS[binding];
      const bindIn = (html: string) => {
        let id = wanted;
        const declared = editComposition(html, (session) => {
          // Checked before anything is declared, or a variable would be left that no element
          // names.
          if (!session.has(of)) throw madeByScript(of);
          const taken = new Set(session.getVariableDeclarations().map((variable) => variable.id));
          // With “title” and “title-2” taken, a wanted “title” becomes “title-3”.
          for (let number = 2; taken.has(id); number += 1) id = `${wanted}-${number}`;
          // A picture's default is its address as the html has it; `value` steps in only where
          // there is no `src` attribute.
          const address = binding === 'src' ? openSource(html).find(of)?.getAttribute('src') : undefined;
          const declaration = { id, type, label: of.label, default: address ?? value };
          session.dispatch({ type: 'declareVariable', declaration });
        });
        // The second step builds on the text that already holds the declaration, and needs the
        // `id` that was settled while it was made.
        return changeLayers(declared, [of], () => [{ type: 'attribute', property: attribute, value: id }]);
      };
      return edit({
        label: `Bind ${binding === 'text' ? 'text' : 'picture'} to a variable`,
        files: new Map([[path, bindIn]]),
      });
    },
  };
}
