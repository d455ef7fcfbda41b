import { COMPOSITION_ATTRIBUTES as names } from '@vantora/core/contract/names.ts';
import { patchElements } from '@vantora/core/source/patchElement.ts';
import { openSource } from '@vantora/core/source/openSource.ts';
import { parseHtmlFragment } from '@vantora/parsers/html/document.ts';
import type { EditCallbacks, Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { DomEditChange } from '@vantora/studio-contracts/edits/domEditChange.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { StepInfo } from '@vantora/studio-contracts/history/write.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { FILM_PAGE } from '../clipKey.ts';
import { useStudio } from '../store/studioStore.ts';
import type { EditRoad } from './editRoad.ts';

type Target = Pick<DomEditSelection, 'id' | 'vnaId' | 'selector' | 'selectorIndex' | 'sourceFile' | 'label'>;

type StageEdits = Pick<
  EditCallbacks,
  'handleDomStyleCommit' | 'handleDomStyleCommitForSelection' | 'handleDomRichTextCommit' | 'handleDomEditElementDelete'
> & {
  /** Also of things that nobody can choose, such as the film itself. */
  handleDomAttributesCommit(of: Target, changes: DomEditChange[]): Saved;
  /** Words that were typed into the picture. The film shows them already. */
  commitWords(of: Target, html: string): Saved;
};

/** Edits of what is seen on the picture. */
export function createStageEdits(edit: EditRoad): StageEdits {
  function patch(label: string, changes: readonly { of: Target; changes: DomEditChange[] }[]): Saved {
    const paths = new Set(changes.map(({ of }) => of.sourceFile ?? FILM_PAGE));
    const files = [...paths].map((path): [string, (html: string) => string] => [
      path,
      (html) => {
        const own = changes.filter(({ of }) => (of.sourceFile ?? FILM_PAGE) === path);
        const patches = own.map(({ of, changes: operations }) => ({ target: of, operations }));
        const { html: after, matched } = patchElements(html, patches);
        const lost = own[matched.indexOf(false)];
        if (lost) throw new Refusal(`“${lost.of.label}” is made by the film’s script. Ask the agent to change it.`);
        return after;
      },
    ]);
    const step = stepFor(
      label,
      changes.map(({ of }) => of),
    );
    return edit({ ...step, files: new Map(files) });
  }

  const style = (of: Target, styles: Record<string, string>) =>
    patch(`Restyle ${of.label}`, [
      {
        of,
        changes: Object.entries(styles).map(([property, value]) => ({
          type: 'inline-style',
          property,
          value: value === '' ? null : value,
        })),
      },
    ]);

  const retype = (of: Target, html: string, shown: boolean) =>
    edit({
      ...stepFor(`Retype ${of.label}`, [of]),
      files: new Map([[of.sourceFile ?? FILM_PAGE, (text) => setInner(text, of, html)]]),
      shown,
    });

  const chosen = (): DomEditSelection => {
    const { stageSelection } = useStudio.getState();
    if (!stageSelection) throw new Refusal('Choose something on the picture first.');
    return stageSelection;
  };

  return {
    handleDomAttributesCommit: (of, changes) => patch(`Edit ${of.label}`, [{ of, changes }]),
    handleDomStyleCommit: (styles) => style(chosen(), styles),
    handleDomStyleCommitForSelection: style,
    commitWords: (of, html) => retype(of, html, true),
    handleDomRichTextCommit: (html) => retype(chosen(), html, false),
    handleDomEditElementDelete: (of) =>
      edit({
        ...stepFor(`Delete ${of.label}`, [of]),
        files: new Map([
          [
            of.sourceFile ?? FILM_PAGE,
            (html) => {
              const source = openSource(html);
              const element = source.find(of);
              if (!element)
                throw new Refusal(`“${of.label}” is made by the film’s script. Ask the agent to change it.`);
              source.remove(element);
              return source.text();
            },
          ],
        ]),
      }),
  };
}

/** How the history calls an edit, and what it was about. */
export function stepFor(label: string, targets: readonly Target[]): StepInfo {
  return {
    label,
    targets: targets.map(({ id, vnaId, selector, selectorIndex, sourceFile = FILM_PAGE, label: name }) => ({
      ...(id && { id }),
      ...(vnaId && { vnaId }),
      ...(selector && { selector }),
      ...(selectorIndex !== undefined && { selectorIndex }),
      file: sourceFile,
      name,
    })),
  };
}

function setInner(html: string, of: Target, inner: string): string {
  const source = openSource(html);
  const element = source.find(of);
  if (!element) throw new Refusal(`“${of.label}” is made by the film’s script. Ask the agent to change it.`);
  const words = (text: string) => text.replaceAll(/\s+/g, ' ').trim();
  const named = element.getAttribute(names.label);
  source.setInner(element, inner);
  // A clip that was named after its words still is.
  if (named !== null && words(named) === words(element.textContent)) {
    const typed = parseHtmlFragment(`<p>${inner.replaceAll(/<br[^>]*>/g, ' ')}</p>`)[0]?.textContent;
    if (typed) source.setAttribute(element, names.label, words(typed));
  }
  return source.text();
}
