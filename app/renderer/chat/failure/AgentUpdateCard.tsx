/*
 * Takes a run that failed on an outdated agent from the offer of an update to the resend. A press
 * leads to renew or tryAgain, and both end in goOn, which sends the request only when the version
 * found fixes the failure. What came of it is kept in attempt, while the version in row and the
 * page-wide updating state come from outside and can overrule what attempt would show. The order
 * of the early returns therefore decides which state wins.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { RunFailure } from '@vantora/studio-contracts/runs/runFailure.ts';
import { useEffect, useState } from 'react';
import { checkAgents, useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { renewAgent, useIsUpdating } from '../../composer/agents/agentUpdates.ts';
import { CommandLine } from '../../composer/connect/CommandLine.tsx';
import { resendAs } from '../../composer/send/resend.ts';
import { fixesFailure, type FailureAction } from '../model/failureCopy.ts';
import { usePress } from '../usePress.ts';
import { FailureButtons } from './FailureButtons.tsx';
import { FailureFrame } from './FailureFrame.tsx';

interface AgentUpdateCardProps {
  job: AgentJob;
  failure: RunFailure;
  row: EngineRow | undefined;
  actions: readonly FailureAction[];
  settled: boolean;
}

type Mended = 'was updated' | 'is up to date' | 'is new enough';
type Attempt = { at: 'need' | 'still' } | { at: 'failed'; why: string } | { at: 'sent'; how: Mended };

/** The agent's program is too old: one press renews it, and the request goes again. */
export function AgentUpdateCard({ actions, failure, job, row, settled }: AgentUpdateCardProps) {
  const { engine, have, modelName, need, update, updateFailed, updateWhy } = failure;
  const label = row?.label ?? engine;
  // A failure that already carries a failed update opens on that reason instead of on the first
  // offer.
  const [attempt, setAttempt] = useState<Attempt>(updateFailed ? { at: 'failed', why: updateFailed } : { at: 'need' });
  // Where space ran out no command is shown, neither here nor after a later attempt with the same
  // answer.
  const [command, setCommand] = useState(updateWhy === 'no_space' ? undefined : update);
  const { busy, press } = usePress((why) => setAttempt({ at: 'failed', why }));

  const isUpdating = useIsUpdating(engine);
  const isNewest = useIsNewest(engine, !settled && fixesFailure(row?.version, failure));

  // The version is checked before anything is sent: one that is still too old stops at 'still',
  // without a resend. 'sent' is set before the resend is awaited, so the card shows it at once and
  // falls back to 'need' if nothing was sent.
  async function goOn(version: string | undefined, how: Mended) {
    if (!fixesFailure(version, failure)) return setAttempt({ at: 'still' });
    setAttempt({ at: 'sent', how });
    // It has been told why not; the card offers another try.
    if ((await resendAs(job, engine)) === undefined) setAttempt({ at: 'need' });
  }

  async function renew() {
    const answer = await renewAgent(engine);
    if (answer.ok) return goOn(answer.version, answer.already ? 'is up to date' : 'was updated');
    // An answer without a command of its own leaves the former one standing.
    setCommand(answer.kind === 'no_space' ? undefined : (answer.command ?? command));
    setAttempt({ at: 'failed', why: answer.message ?? `${label} could not be updated.` });
  }

  /** The person may have renewed it by hand. */
  async function tryAgain() {
    // The engines are read from the store after the check, because row belongs to the render in
    // which the button was pressed and may hold the old version.
    await checkAgents();
    const version = useAgentChoice.getState().engines.find(({ id }) => id === engine)?.version;
    await (fixesFailure(version, failure) ? goOn(version, 'is new enough') : renew());
  }

  // Stands before the test of settled, so a card that sent the message keeps saying so even once
  // it is settled.
  if (attempt.at === 'sent') {
    return (
      <p role="status" data-up-to-date="done" className="text-ink-2">
        {label} {attempt.how}. Your message went again.
      </p>
    );
  }
  if (settled) return <FailureFrame data-failure={failure.kind} mark="over" line={failure.message} />;
  // Either flag is enough: busy covers a press on this card, isUpdating also an update that was
  // begun elsewhere on the page.
  if (busy || isUpdating) return <FailureFrame data-up-to-date="updating" mark="busy" title={`Updating ${label}`} />;
  const again = (
    <Button kind="line" size="tool" onClick={() => press(tryAgain)}>
      Try again
    </Button>
  );
  // Reached when the listed version is already good enough, whatever attempt says. Try again then
  // checks once more and resends without an update if that still holds.
  if (fixesFailure(row?.version, failure)) {
    return (
      <p data-up-to-date="done" className="flex items-center gap-2 text-ink-2">
        {label} is {isNewest ? 'up to date' : 'new enough'}. {again}
      </p>
    );
  }
  const needs = `${modelName ?? 'This'} needs ${need ? `${label} ${need} or newer` : `a newer ${label}`}`;
  // All three texts are built on each render, though one is used; 'why' exists only on a failed
  // attempt, hence the test for it.
  const words = {
    need: { title: `${label} needs an update`, line: `${needs}; you have ${have}.` },
    still: { title: `${label} is still too old`, line: `${needs}; the update brought ${row?.version ?? have}.` },
    failed: { title: `${label} could not be updated`, line: 'why' in attempt ? attempt.why : '' },
  };
  return (
    <FailureFrame
      {...words[attempt.at]}
      data-failure={failure.kind}
      data-up-to-date={attempt.at}
      buttons={
        <>
          {attempt.at === 'need' && (
            <Button kind="solid" size="tool" onClick={() => press(renew)}>
              Update
            </Button>
          )}
          {again}
          <FailureButtons job={job} actions={actions} />
        </>
      }
    >
      {command && <CommandLine command={command} />}
    </FailureFrame>
  );
}

/**
 * Asks for the update offer only while isAsked holds. Until the answer comes, or if the call
 * fails, the result is false and the card says 'new enough', which claims less than 'up to date'.
 */
function useIsNewest(engine: string, isAsked: boolean): boolean {
  const [isNewest, setNewest] = useState(false);
  useEffect(() => {
    if (isAsked)
      desktop.agent
        .updateOffer(engine)
        .then(({ version }) => setNewest(Boolean(version?.latest && !version.behind)), console.warn);
  }, [engine, isAsked]);
  return isNewest;
}
