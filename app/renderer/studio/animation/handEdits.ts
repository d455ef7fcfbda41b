import type { GsapMutation } from '@vantora/core/gsap/mutations.ts';
import type { Saved } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { GestureEnd, LayerMotion } from '@vantora/studio-contracts/preview/requests.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { PreviewLink } from '../../player/previewLink.ts';
import { fileOf } from '../clipKey.ts';
import type { EditRoad } from '../edits/editRoad.ts';
import { editOfLayers } from '../edits/layerSteps.ts';
import type { FilmPicture } from '../preview/filmPicture.ts';
import { useStudio } from '../store/studioStore.ts';
import {
  GESTURES,
  planLayers,
  writeHandEdit,
  type GestureKind,
  type HandEditChanges,
  type HandledLayer,
} from './handEditText.ts';

interface HandEditParts {
  edit: EditRoad;
  picture: Pick<FilmPicture, 'read' | 'reload'>;
  tell: (sentence: string) => void;
}

/** What a hand has hold of, with its animations. */
export interface HeldLayers {
  /** Why it cannot be done, in a sentence. `alt`: the key that takes the whole animation along. */
  refusal: (alt: boolean) => string | null;
  /** The film shows the gesture's end already. */
  commit: (ends: readonly GestureEnd[], alt: boolean) => Saved;
}

const STILL: LayerMotion = { time: 0, tweens: [], values: {} };

/** Movements of the hand on the picture, written where the animations of the moved things leave room for them. */
export function createHandEdits({ edit, picture, tell }: HandEditParts) {
  /** Whoever means the whole of it would else find the thing back at its old place a moment later. */
  let isTold = false;
  const tellOfKeyframes = () => {
    if (!isTold) tell('Moved at this moment alone. Hold Alt to move the whole animation.');
    isTold = true;
  };

  return async function hold(
    link: PreviewLink,
    selections: readonly DomEditSelection[],
    kind: GestureKind,
  ): Promise<HeldLayers> {
    const lives = await Promise.all(selections.map(({ handle }) => link.request('layer-motion', handle)));
    const layers = selections.map((of, at) => ({ of, live: lives[at] ?? STILL }));
    const paths = [...new Set(selections.map(fileOf))];
    const texts = new Map(await Promise.all(paths.map(async (path) => [path, await picture.read(path)] as const)));
    const isWhole = (alt: boolean) => alt || selections.length > 1 || !useStudio.getState().autoKeyframeEnabled;
    const inFile = (path: ProjectPath, ends: ReadonlyMap<string, HandledLayer['end']>) =>
      layers.flatMap(({ of, live }): HandledLayer[] => {
        const end = ends.get(of.handle);
        return end && fileOf(of) === path ? [{ of, live, end }] : [];
      });

    return {
      refusal(alt) {
        // A first step in each direction tells whether there is a way.
        const end = { changes: [], by: { x: 1, y: 1, angle: 1 } };
        const ends = new Map(selections.map(({ handle }) => [handle, end]));
        try {
          for (const path of paths) planLayers(texts.get(path)!, inFile(path, ends), kind, isWhole(alt));
          return null;
        } catch (failure) {
          if (failure instanceof Refusal) return failure.message;
          throw failure;
        }
      },

      commit(all, alt) {
        const ends = new Map(all.map(({ handle, ...end }) => [handle, end]));
        const plan = (path: ProjectPath, html: string) => planLayers(html, inFile(path, ends), kind, isWhole(alt));
        const mutations = paths.flatMap((path) => mutationsOf(() => plan(path, texts.get(path)!)));
        const isScripted = mutations.length > 0;
        if (kind === 'move' && mutations.some((mutation) => mutation?.type === 'convert-to-keyframes'))
          tellOfKeyframes();
        const label = `${GESTURES[kind].verb} ${selections.length > 1 ? `${selections.length} layers` : 'layer'}`;
        return edit({
          ...editOfLayers(label, selections, (html, [first]) => writeHandEdit(html, plan(fileOf(first!), html))),
          // A new script is shown as it will run; what lies beneath it is where the hand has left it.
          ...(isScripted ? { revert: picture.reload } : { shown: true }),
        });
      },
    };
  };
}

/** What is refused is refused on the road of every edit, which tells the person; null stands for it. */
function mutationsOf(plan: () => HandEditChanges): (GsapMutation | null)[] {
  try {
    return plan().mutations;
  } catch (failure) {
    if (failure instanceof Refusal) return [null];
    throw failure;
  }
}

export type HoldLayers = ReturnType<typeof createHandEdits>;
