/*
 * Renders the card for an agent that is too old, then starts the update from outside it through
 * renewAgent. The card has to follow that shared state: its button goes while the update runs and
 * returns once it has failed.
 */
import { act, cleanup, render, screen } from '@testing-library/react';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { expect, onTestFinished, test } from 'vitest';
import { renewAgent } from '../../composer/agents/agentUpdates.ts';
import { fakeDesktop } from '../../composer/desktop.testkit.ts';
import { AgentUpdateCard } from './AgentUpdateCard.tsx';

test('an update that was begun elsewhere on the page is seen on the card, which does not offer it again', async () => {
  // Holds the resolver of the pending update, so that it stays open until the test gives the
  // answer.
  let give = (_answer: object) => {};
  const updateAgent = () => new Promise((settle) => (give = settle));
  fakeDesktop({ agent: { updateAgent } });
  const failure = { kind: 'too-old', engine: 'claude', message: 'Too old.', have: '1.0', need: '2.0' };
  const job = { id: 'old', projectPath: '/film', engine: 'claude', failure } as unknown as AgentJob;
  onTestFinished(cleanup);
  render(<AgentUpdateCard job={job} failure={job.failure!} row={undefined} actions={[]} settled={false} />);
  const offers = () => screen.queryAllByRole('button', { name: 'Update' }).length;
  expect(offers()).toBe(1);
  let renewing: Promise<unknown> | undefined;
  act(() => void (renewing = renewAgent('claude')));
  expect([offers(), screen.queryByText('Updating claude') !== null]).toEqual([0, true]);
  await act(async () => {
    give({ ok: false, kind: 'offline', message: 'No connection.' });
    await renewing;
  });
  // The card's own attempt never left 'need', since the failure went to the outside caller; hence
  // Update is offered again.
  expect(offers()).toBe(1);
});
