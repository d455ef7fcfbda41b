/*
 * Turns changes of style, attributes and words into edits of the page's text. Styles and
 * attributes go through `change`, which gives `changeLayers` a list of changes; typed markup goes
 * through `retype`, which cleans it before `setWords`. Handlers that are given no layer ask
 * `chosenLayer` for it when they are called. Each returns what `edit` reports.
 */
import { readableText } from '@vantora/core/lanes/unreadableSound.ts';
import { assignEditIds } from '@vantora/core/source/editIds.ts';
import { sanitizeHtmlFragment } from '@vantora/core/source/sanitizeMarkup.ts';
import { setCompositionLook } from '@vantora/sdk/session/look.ts';
import type { EditCallbacks, Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { DomEditChange } from '@vantora/studio-contracts/edits/domEditChange.ts';
import type { DomEditSelection, TextField } from '@vantora/studio-contracts/edits/selection.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { animatedStyle } from '../animation/animatedStyle.ts';
import { readPage } from '../animation/layerTweens.ts';
import type { EditParts } from './editParts.ts';
import { changeLayers, chosenLayer, editOfLayers, styleChanges, type Layer } from './layerSteps.ts';
import { setTextFields, setWords } from './setTexts.ts';

type StageEdits = Pick<
  EditCallbacks,
  | 'handleDomStyleCommit'
  | 'handleDomStyleCommitForSelection'
  | 'handleDomRichTextCommit'
  | 'onSetStyle'
  | 'onSetAttribute'
  | 'onSetAttributes'
  | 'commitAttribute'
> & {
  handleDomAttributesCommit(of: Layer, changes: DomEditChange[]): Saved;
  /** Words that were typed into the picture. The film shows them already, and not yet what goes with them. */
  commitWords(of: Layer, html: string): Saved;
  /** Its texts as they are to be: changed, restyled, left out or new. */
  commitTextFields(of: DomEditSelection, fields: readonly TextField[]): Saved;
  /** Looks of several things as one step; `styles` has those of each. */
  restyleTogether(
    all: readonly DomEditSelection[],
    styles: readonly Readonly<Record<string, string>>[],
    coalesceKey: string,
  ): Saved;
  /** One of the looks that the shown page offers. */
  onSetLook(look: string): Saved;
};

/** How things of the picture look, and what they say. */
export function createStageEdits({ edit, page }: Pick<EditParts, 'edit' | 'page'>): StageEdits {
  // `changesIn` gets the text that is being edited, so what it checks or computes rests on that
  // text and not on what the panel showed.
  const change = (of: Layer, label: string, changesIn: (html: string) => DomEditChange[]) =>
    edit(editOfLayers(label, [of], (html) => changeLayers(html, [of], () => changesIn(html))));

  // Throws for the layer as a whole instead of dropping single properties: one animated property
  // among three means that none of the three is returned as a change.
  function stylesOf(html: string, of: DomEditSelection, styles: Readonly<Record<string, string>>) {
    if (!of.capabilities.canEditStyles)
      throw new Refusal(of.capabilities.reasonIfDisabled ?? `“${of.label}” is locked.`);
    const animated = animatedStyle(html, of, Object.keys(styles));
    if (animated) throw new Refusal(`${of.label}'s ${animated} changes with an animation, so the agent changes it.`);
    return styleChanges(styles);
  }
  const style = (of: DomEditSelection, styles: Record<string, string>) =>
    change(of, `Restyle ${of.label}`, (html) => stylesOf(html, of, styles));

  // Being async, it turns a throw from `chosenLayer` into a rejected promise, as the callers
  // expect a `Saved`. A null value is passed on as null.
  const setAttributes = async (values: Record<string, string | null>) => {
    const of = chosenLayer();
    const changes = Object.entries(values).map(([property, value]) => ({
      type: 'attribute' as const,
      property,
      value,
    }));
    return change(of, `Edit ${of.label}`, () => changes);
  };

  /** What comes out of the frame is a stranger's markup until it is cleaned. */
  const retype = (of: Layer, inner: string, field?: TextField) =>
    editOfLayers(`Retype ${of.label}`, [of], (html) => setWords(html, of, sanitizeHtmlFragment(inner), field));

  return {
    handleDomAttributesCommit: (of, changes) => change(of, `Edit ${of.label}`, () => changes),
    handleDomStyleCommitForSelection: style,
    // Layers and styles are paired by position: the third of `all` takes `styles[2]`. The lookup
    // goes by identity, so `own` has to hold the very objects of `all`, and `styles` needs an
    // entry for each.
    restyleTogether: (all, styles, coalesceKey) =>
      edit({
        ...editOfLayers(`Restyle ${all.length} things`, all, (html, own) =>
          changeLayers(html, own, (of) => stylesOf(html, of, styles[all.indexOf(of)]!)),
        ),
        coalesceKey,
      }),
    handleDomStyleCommit: async (styles) => style(chosenLayer(), styles),
    onSetStyle: async (property, value) => style(chosenLayer(), { [property]: value }),
    onSetAttribute: (name, value) => setAttributes({ [name]: value }),
    onSetAttributes: (values) => setAttributes(values),
    async commitAttribute(name, update, label) {
      // Both spellings are accepted: `start` becomes `data-start`, and `data-start` stays as it
      // is.
      const [of, property] = [chosenLayer(), name.startsWith('data-') ? name : `data-${name}`];
      const valueIn = (html: string) => readPage(html).source.find(of)?.getAttribute(property) ?? null;
      // `update` works from the value in the text being edited, so a change that depends on the
      // old value does not start from a stale one. An absent attribute is read as null.
      return change(of, label, (html) => [
        { type: 'attribute', property, value: update(readableText(property, valueIn(html))) },
      ]);
    },

    // `shown` stands after the spread, so it holds whatever `retype` returns.
    commitWords: (of, html) => edit({ ...retype(of, html), shown: 'partly' }),
    // The fields of the selection serve as the old state, and only differences from them are
    // written. New fields become new elements, so edit ids are assigned after the texts are set.
    commitTextFields: (of, fields) =>
      edit(
        editOfLayers(`Retype ${of.label}`, [of], (html) =>
          assignEditIds(setTextFields(html, of, of.textFields, fields)),
        ),
      ),
    // With a key that matches no field, `field` is undefined and `setWords` replaces everything
    // inside the element.
    async handleDomRichTextCommit(html, key) {
      const of = chosenLayer();
      return edit(
        retype(
          of,
          html,
          of.textFields.find((field) => field.key === key),
        ),
      );
    },
    // This concerns the page and no layer, so it names its file itself, as shown at the time of
    // the call.
    onSetLook: (look) =>
      edit({ label: 'Change the look', files: new Map([[page(), (html) => setCompositionLook(html, look)]]) }),
  };
}
