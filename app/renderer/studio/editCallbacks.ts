/*
 * Builds the editing functions for one open project by handing the same `parts` to a row of
 * factories. Most of what they return is spread into one flat `edits` object, while the animation,
 * hand, draft, media, aspect, variable, slide and code editors are returned beside it. The
 * factories that others depend on run first: `stage` before the drafts that commit through it,
 * `animation` and `hold` before the layer callbacks that use them.
 */
import type { EditCallbacks } from '@vantora/studio-contracts/edits/callbacks.ts';
import type { Player } from '../player/player.ts';
import { createAnimationEdits } from './animation/animationEdits.ts';
import { createHandEdits } from './animation/handEdits.ts';
import { createLayerCallbacks } from './animation/layerCallbacks.ts';
import { createArrangeEdits } from './edits/arrangeEdits.ts';
import { createAspectEdits } from './edits/aspectEdits.ts';
import { createAttributeEdits } from './edits/attributeEdits.ts';
import { createCaptionEdits } from './edits/captionEdits.ts';
import { createClipboardEdits } from './edits/clipboardEdits.ts';
import { createCodeEdits } from './edits/codeEdits.ts';
import { createDeleteEdits } from './edits/deleteEdits.ts';
import { createDropEdits } from './edits/dropEdits.ts';
import type { EditParts } from './edits/editParts.ts';
import { createFontEdits } from './edits/fontEdits.ts';
import { createFreezeEdit } from './edits/freezeEdit.ts';
import { createGradeEdits } from './edits/gradeEdits.ts';
import { createLinkEdits } from './edits/linkEdits.ts';
import { createMediaReplace } from './edits/mediaReplace.ts';
import { createSceneEdits } from './edits/sceneEdits.ts';
import { createSlideEdits } from './edits/slideEdits.ts';
import { createStageEdits } from './edits/stageEdits.ts';
import { createStyleDrafts } from './edits/styleDrafts.ts';
import { createTimelineEdits } from './edits/timelineEdits.ts';
import { createTransitionEdits } from './edits/transitionEdits.ts';
import { createWordEdits } from './edits/wordEdits.ts';
import { createVariableEdits } from './edits/variableEdits.ts';
import type { FilmPicture } from './preview/filmPicture.ts';
import { readProjectFile } from './saves/projectFiles.ts';
import type { SaveQueue } from './saves/saveQueue.ts';

/** Every way in which a person can change the open film. All of them end on the one road, `parts.edit`. */
export function createEditCallbacks(parts: EditParts & { player: Player; picture: FilmPicture; queue: SaveQueue }) {
  // Taken off the queue, it is called without the queue as its `this`.
  const { expect } = parts.queue;
  const animation = createAnimationEdits({ ...parts, expect });
  const hold = createHandEdits(parts);
  const stage = createStageEdits(parts);
  // Drafts commit through the same function that `edits` exposes by way of `...stage`.
  const drafts = createStyleDrafts({ link: parts.link, commit: stage.handleDomStyleCommitForSelection });
  const { hasCopy, ...clipboard } = createClipboardEdits(parts);

  // Where two factories return the same name, the later spread wins, so the order counts.
  const edits = {
    timelineBlockReason: parts.blockReason,
    onNotice: parts.tell,
    onSeekToTime: parts.player.seek,
    ...createTimelineEdits(parts),
    ...createCaptionEdits(parts),
    ...createDeleteEdits(parts),
    ...createLinkEdits(parts),
    ...createTransitionEdits(parts),
    ...createAttributeEdits(parts),
    ...createFreezeEdit(parts),
    ...createDropEdits({ ...parts, expect }),
    ...createSceneEdits({ ...parts, expect }),
    ...clipboard,
    // A getter asks `hasCopy` at each read. A plain property, or a spread of `edits` into another
    // object, would freeze the answer of that moment.
    get canPasteClip() {
      return hasCopy();
    },
    ...stage,
    ...createArrangeEdits(parts),
    ...createFontEdits(parts),
    ...createGradeEdits(parts),
    ...createLayerCallbacks({ ...parts, animation, hold, expect }),
    words: createWordEdits({
      ...parts,
      // Looked up at each call, not when the callbacks are built.
      service: () => desktop.words,
      readSaved: (path) => parts.queue.between(() => readProjectFile(parts.projectId, path)),
      expect,
      catchUp: (paths) => parts.queue.between(() => parts.picture.follow(paths)),
    }),
  };

  // `satisfies` checks `edits` against the contract but keeps its own inferred type.
  return {
    edits: edits satisfies EditCallbacks,
    animation,
    /** Takes hold of things of the picture, with their animations. */
    hold,
    drafts,
    replace: createMediaReplace(parts),
    aspect: createAspectEdits(parts),
    variables: createVariableEdits(parts),
    slides: createSlideEdits(parts),
    code: createCodeEdits(parts),
  };
}
