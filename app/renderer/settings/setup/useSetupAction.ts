import { useState } from 'react';
import { checkAgents, useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { appearanceStore } from '../../frame/appearance/appearanceStore.ts';
import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { systemWords } from '../../frame/platform.ts';
import { failureSentence } from '../../frame/reports.ts';
import { searchPersonalFolders } from '../../home/found/foundProjects.ts';
import { useFound } from '../../home/found/foundStore.ts';
import type { SetupAction, SetupRow } from './setupRows.ts';

const notShown = 'No notification came. Allow them here';
const told = (answer: 'shown' | 'refused' | null) => (answer === 'shown' ? undefined : notShown);

const showGuide = (visible: boolean) => appearanceStore.write({ ...appearanceStore.read(), presence: { visible } });

/** A sentence when it did not go well. */
const runs: Record<SetupAction, () => Promise<unknown>> = {
  turnOnNotice: async () => told(await desktop.notifications.turnOn()),
  testNotice: async () => told(await desktop.notifications.test()),
  openNoticeSettings: () => desktop.notifications.openSettings(),
  guideOn: async () => showGuide(true),
  guideOff: async () => showGuide(false),
  checkAgents: checkAgents,
  addFolder: async () => {
    await searchPersonalFolders();
    return useFound.getState().failed && 'Vantora could not look for projects. Try again.';
  },
  openChatApps: async () => {
    await navigateTo({ kind: 'settings', section: 'agent' });
  },
};

/** Runs what a row offers, and keeps how that went for as long as the row is shown. */
export function useSetupAction({ action: own, label }: SetupRow, onDone: () => void) {
  const [busy, setBusy] = useState(false);
  const [problem, setProblem] = useState<string>();
  /** Whoever comes back from the system's settings wants to see whether it helped. */
  const [isTesting, setTesting] = useState(false);
  const action = isTesting ? 'testNotice' : own;

  async function act() {
    if (busy) return;
    setBusy(true);
    setProblem(undefined);
    const ending = await runs[action]().catch((failure: unknown) => failureSentence(failure));
    const isWell = typeof ending !== 'string';
    setProblem(isWell ? undefined : ending);
    setTesting((isTesting || action === 'openNoticeSettings') && isWell);
    setBusy(false);
    onDone();
  }

  // One look, whoever asked for it, is one at all of them.
  const isLooking = useAgentChoice(({ checking }) => checking) && action === 'checkAgents';
  const hint = busy && action === 'turnOnNotice' ? systemWords.noticePrompt : undefined;
  return { act, busy: busy || isLooking, problem, hint, label: isTesting ? 'Send a test' : label };
}
