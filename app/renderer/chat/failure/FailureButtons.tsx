/*
 * Turns the list of ways out of a failure into buttons and carries out the one that is pressed.
 * The component decides which actions appear and how they look, and run maps each kind to its
 * effect. All buttons of one list share a single usePress, so they are marked busy together.
 * Offers of the own agent are reported when seen and when pressed, under the same place name.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Zibbo } from '@vantora/kit/marks/Zibbo.tsx';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { use, useEffect } from 'react';
import { useModelAsk } from '../../composer/agents/modelAsk.ts';
import { updateAndResend } from '../../composer/agents/updateAgent.ts';
import { connectAgent } from '../../composer/connect/connectAgent.ts';
import { resend, switchEngine } from '../../composer/send/resend.ts';
import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { track } from '../../frame/reports.ts';
import { AppPartsContext } from '../../frame/screens/AppPartsContext.ts';
import type { FailureAction } from '../model/failureCopy.ts';
import { startChat } from '../../runs/chats.ts';
import { resendOnce } from './retryAfterSignIn.ts';
import { usePress } from '../usePress.ts';

/**
 * Names for the reports on the usage limit card; run reads them only when the failure is a usage
 * limit.
 */
const limitEvents: Partial<Record<FailureAction['kind'], string>> = {
  'snooze-limit': 'snooze',
  'cancel-limit': 'cancel',
  retry: 'retry',
  switch: 'use_other_agent',
};

const offerPlace = ({ failure }: AgentJob) => (failure?.kind === 'usage-limit' ? 'limit_switch' : 'failure_switch');

export function FailureButtons({ actions, job }: { actions: readonly FailureAction[]; job: AgentJob }) {
  const { busy, press } = usePress();
  const hasSettings = use(AppPartsContext)?.settings !== undefined;
  // Either the name of the place or false. Being a plain string, it keeps the effect below from
  // reporting again on every render: a new report needs a new place.
  const offersOwn = actions.some((action) => action.kind === 'switch' && action.own) && offerPlace(job);
  useEffect(() => {
    if (offersOwn) track(`own_agent_offer:seen:${offersOwn}`);
  }, [offersOwn]);
  // The kind serves as the key, so a list may hold each kind only once.
  return actions.map((action) => {
    // Without settings in the surrounding app parts there is nowhere to go, so the button is left
    // out.
    if (action.kind === 'settings' && !hasSettings) return null;
    const isOwnAgent = action.kind === 'switch' && action.own;
    return (
      <Button
        key={action.kind}
        kind={isOwnAgent ? 'solid' : action.kind === 'cancel-limit' ? 'plain' : 'line'}
        size="tool"
        aria-busy={busy || undefined}
        data-failure-action={action.kind}
        data-own-agent-offer={isOwnAgent ? offerPlace(job) : undefined}
        className={
          isOwnAgent ? '@max-[321px]:order-first' : action.kind === 'snooze-limit' ? '@max-[421px]:hidden' : ''
        }
        icon={isOwnAgent ? <Zibbo size={16} /> : action.kind === 'retry' && <Icon name="rerun" size={13} />}
        onClick={() => press(() => run(action, job))}
      >
        {action.label}
      </Button>
    );
  });
}

/**
 * What it returns goes back to press, so a case that returns its promise lets the press last as
 * long as the work.
 */
async function run(action: FailureAction, job: AgentJob): Promise<unknown> {
  const { engine, failure, id, projectPath: project } = job;
  if (failure?.kind === 'usage-limit') track(`usage_limit_card:${limitEvents[action.kind]}`);
  switch (action.kind) {
    // Goes through resendOnce, as useRetryAfterSignIn does: both may notice the same sign-in, and
    // the job must go only once.
    case 'connect':
      // Nobody waits for it: the person may choose another way out meanwhile.
      return void connectAgent({ project, agent: engine, step: action.step }).then((isReady) =>
        isReady ? resendOnce(job) : undefined,
      );
    case 'update':
      return updateAndResend(job);
    case 'retry':
      return resend(job);
    case 'switch':
      if (action.own) track(`own_agent_offer:pressed:${offerPlace(job)}`);
      return switchEngine(job, action.to);
    case 'settings':
      return navigateTo({ kind: 'settings', section: 'agent' });
    case 'fresh':
      return startChat(project);
    case 'model':
      return useModelAsk.setState({ note: 'Choose another model, then send it again.' });
    case 'fullAccess':
      // Access can come back as something other than 'full'; the message goes again only if it was
      // really granted.
      return (await desktop.agent.setAccess('full')) === 'full' && resend(job);
    case 'cancel-limit':
      return desktop.agent.cancelHeld(id);
    case 'snooze-limit':
      // The notice follows the awaited call, so it does not appear when the snooze fails.
      await desktop.projects.snooze(project, action.until);
      return noticeChannel('chat').showNotice('This film stays quiet until your message goes again.');
  }
}
