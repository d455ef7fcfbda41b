/*
 * Carries out what is asked of Zibbo on the desktop: choosing files, starting a project with a
 * request, or sending to the chat of a project that exists. Each ask gets its own abort
 * controller, kept by id until it is answered, so that a cancel reaches the right one. Failures on
 * the way become answers of kind `error`. Apart from the asks, the open project and its playhead
 * are reported when the window loses the focus.
 */
import type { PresenceAnswer, PresenceAsk } from '@vantora/studio-contracts/bridge/areas/presence.ts';
import type { GuideRequest } from '@vantora/studio-contracts/chat/projectChat.ts';
import { currentProject } from '../../frame/project/projectSession.ts';
import { copyFromDisk } from '../draft/attachFiles.ts';
import { createProjectAndSend } from '../newProject/createAndSend.ts';
import { sendToProjectChat } from '../send/sendRequest.ts';
import { whereaboutsOf } from '../send/startRun.ts';

const MOST_FILES = 32;

/** What the person asks of Zibbo on the desktop is done here: this page has the projects, the agents and the pickers. */
export function followPresence(): () => void {
  const asked = new Map<string, AbortController>();
  async function hear(ask: PresenceAsk) {
    const stop = new AbortController();
    // Entered before the wait, so that a cancel finds the controller while the ask is under way.
    asked.set(ask.id, stop);
    desktop.presence.answer(await answerPresenceAsk(ask, stop.signal));
    asked.delete(ask.id);
  }
  /** He shows the film as the person has left it. */
  function leave() {
    const path = currentProject()?.path;
    desktop.presence.report(path === undefined ? null : { path, at: whereaboutsOf(path).playhead ?? 0 });
  }
  const stops = [
    desktop.presence.onAsk((ask) => void hear(ask)),
    desktop.presence.onCancel((id) => asked.get(id)?.abort()),
    () => window.removeEventListener('blur', leave),
  ];
  window.addEventListener('blur', leave);
  return () => stops.forEach((stop) => stop());
}

export async function answerPresenceAsk(ask: PresenceAsk, signal: AbortSignal): Promise<PresenceAnswer> {
  const { id } = ask;
  try {
    if (ask.kind === 'pick-files') {
      const files = await desktop.projects.chooseFiles({});
      // Of 40 chosen files the first 32 are answered and the rest dropped.
      return { kind: 'files', id, files: files.slice(0, MOST_FILES) };
    }
    const guide: GuideRequest = { id, signal };
    if (ask.kind === 'new-video') {
      await createProjectAndSend(ask.words, { guide, files: ask.files, onOpened: () => undefined });
    } else {
      // The files must be in the project before the request can name them.
      const files = await copyFromDisk(ask.projectPath, ask.files);
      await sendToProjectChat(ask.projectPath, ask.words, { files, guide });
    }
    // Sending may end without a failure although the ask was stopped meanwhile; throwing here
    // turns that into `Stopped.` instead of `sent`.
    signal.throwIfAborted();
    return { kind: 'sent', id };
  } catch (failure) {
    const otherwise = failure instanceof Error ? failure.message : 'Could not send. Open Vantora to try again.';
    return { kind: 'error', id, message: signal.aborted ? 'Stopped.' : otherwise };
  }
}
