/** What all edits of things on the picture share. */
import { editComposition } from '@vantora/sdk/session/compositionSession.ts';
import { domEditToSessionOps } from '@vantora/sdk/session/domEdits.ts';
import type { DomEditChange } from '@vantora/studio-contracts/edits/domEditChange.ts';
import type { PatchTarget } from '@vantora/studio-contracts/edits/patchTarget.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { failureSentence } from '../../frame/reports.ts';
import { fileOf } from '../clipKey.ts';
import { useStudio } from '../store/studioStore.ts';
import type { Edit } from './edit.ts';

/** What an edit is written to: an element, or something that cannot be selected, such as the film itself. */
export type Layer = PatchTarget & { label: string };

export const madeByScript = ({ label }: Pick<Layer, 'label'>): Refusal =>
  new Refusal(`“${label}” is made by the film’s script. Ask the agent to change it.`);

export function chosenLayer(): DomEditSelection {
  const { stageSelection } = useStudio.getState();
  if (!stageSelection) throw new Refusal('Choose something on the picture first.');
  return stageSelection;
}

/** One step about these layers; `change` gets each of their files with its own among them. */
export function editOfLayers<Of extends Layer>(
  label: string,
  layers: readonly Of[],
  change: (html: string, own: readonly Of[]) => string,
): Edit {
  const ownOf = (path: string) => layers.filter((layer) => fileOf(layer) === path);
  return {
    label,
    targets: layers.map(({ id, vnaId, selector, selectorIndex, ...layer }) => ({
      ...(id && { id }),
      ...(vnaId && { vnaId }),
      ...(selector && { selector }),
      ...(selectorIndex !== undefined && { selectorIndex }),
      file: fileOf(layer),
      name: layer.label,
    })),
    files: new Map(layers.map(fileOf).map((path) => [path, (html) => change(html, ownOf(path))])),
  };
}

/** All of the changes, or none. */
export function changeLayers<Of extends Layer>(
  html: string,
  layers: readonly Of[],
  changesOf: (layer: Of) => readonly DomEditChange[],
): string {
  return editComposition(html, (session) => {
    for (const layer of layers) {
      if (!session.has(layer)) throw madeByScript(layer);
      try {
        for (const operation of domEditToSessionOps(layer, changesOf(layer))) session.dispatch(operation);
      } catch (cause) {
        // A value that the file cannot take is no failure of the disk.
        throw new Refusal(failureSentence(cause), { cause });
      }
    }
  });
}

/** An empty value removes its property. */
export const styleChanges = (styles: Readonly<Record<string, string>>): DomEditChange[] =>
  Object.entries(styles).map(([property, value]) => ({ type: 'inline-style', property, value: value || null }));
