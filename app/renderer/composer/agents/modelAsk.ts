import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { create } from 'zustand';
import { showChat } from '../../studio/layout/layout.ts';
import { engineInUse, goneModel, pickInUse, readModels, useAgentChoice } from './agentChoice.ts';

interface ModelAsk {
  /** Set while a request waits for the person to choose a model or an agent: the picker stands open, and says why. */
  note: string | null;
  /** Lets the request go without what it waits for, where that is possible. */
  sendNow?: (() => void) | undefined;
}

export const useModelAsk = create<ModelAsk>(() => ({ note: null }));

/** After which the person is told what their request waits for. */
const slowMs = 8000;

/**
 * Answers whether the request can go: at once, or once the person has replaced a model that is gone, or an agent that
 * does not tell its models.
 */
export async function modelForSend(project: Folder | null): Promise<boolean> {
  const choice = useAgentChoice.getState();
  const engine = engineInUse(choice, project);
  const isAnotherChosen = () => engineInUse(useAgentChoice.getState(), project)?.id !== engine?.id;
  if (engine && pickInUse(choice, project).model && !(await areModelsRead(engine, project)))
    return isAnotherChosen() && modelForSend(project);
  const gone = () => goneModel(useAgentChoice.getState(), project);
  if (gone() === undefined) return true;
  await askInPicker(project, { note: `“${gone()}” is no longer offered. Choose a model, and your message goes.` });
  return isAnotherChosen() ? modelForSend(project) : gone() === undefined;
}

/** A sign-in and an update may change what an agent offers. Answers no when the person has closed the picker meanwhile. */
function areModelsRead(engine: EngineRow, project: Folder | null): Promise<boolean> {
  return new Promise((resolve) => {
    let isAsked = false;
    const sendNow = () => resolve(true);
    const timer = setTimeout(() => {
      isAsked = true;
      const note = `${engine.label} takes long to tell its models. Your message waits; or choose another agent.`;
      void askInPicker(project, { note, sendNow }).then(() => resolve(false));
    }, slowMs);
    void readModels(engine.id).then(() => {
      clearTimeout(timer);
      resolve(true);
      if (isAsked) useModelAsk.setState({ note: null });
    });
  });
}

/** Answers when the picker is closed, with what was chosen in the same press. */
function askInPicker(project: Folder | null, ask: ModelAsk): Promise<void> {
  if (project !== null) showChat();
  useModelAsk.setState(ask);
  return new Promise((resolve) => {
    const stop = useModelAsk.subscribe(({ note }) => {
      if (note !== null) return;
      stop();
      useModelAsk.setState({ sendNow: undefined });
      queueMicrotask(resolve);
    });
  });
}
