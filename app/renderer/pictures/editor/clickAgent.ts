/*
 * Gives the editor a small set of calls on desktop.image for one picture, or null when the project
 * uses another engine; the choice is read once, at the call.
 */
import { engineInUse, useAgentChoice } from '../../composer/agents/agentChoice.ts';
import type { PictureRequest } from '../pictureEdit.ts';
import type { PicturePoint } from '../selection/selection.ts';

/** The agent that looks at what was clicked. Only one of them can. */
export function clickAgentOf({ project, assetPath }: PictureRequest) {
  if (engineInUse(useAgentChoice.getState(), project.path)?.id !== 'claude') return null;
  // A failure of these calls is only logged; ask is left out, so its caller has to handle a
  // rejection.
  const quietly = (work: Promise<unknown>) =>
    void work.catch((failure: unknown) => console.warn('click agent', failure));
  return {
    open: () => quietly(desktop.image.clickAgentOpen()),
    close: () => quietly(desktop.image.clickAgentClose()),
    ask: (at: PicturePoint) => desktop.image.clickAsk({ projectId: project.path, assetPath, at }),
    cancel: () => quietly(desktop.image.clickCancel()),
    onProgress: (hear: (stage: 'looking' | 'refining') => void) =>
      desktop.image.onClickProgress(({ stage }) => hear(stage)),
  };
}
