/*
 * Drives the question cards through their buttons and checks what reaches the agent. `ask` puts a
 * run into the shared run store and renders `DockedQuestion`, `press` clicks through it, and mocks
 * put in by `fakeDesktop` record the answer or correction. The approval test takes another way:
 * its job arrives as an event, and it renders `KitApprovalCard` itself. The waits for buttons and
 * results go up to 30 s.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { QuestionItem } from '@vantora/studio-contracts/runs/question.ts';
import { afterEach, expect, test, vi } from 'vitest';
import { fakeDesktop } from '../../composer/desktop.testkit.ts';
import { bindChatHost } from '../../frame/hosts/hosts.ts';
import { followProjectRuns } from '../../runs/projectRuns.ts';
import { useRuns } from '../../runs/runList.ts';
import { DockedQuestion, KitApprovalCard } from './DockedQuestion.tsx';

afterEach(cleanup);

/**
 * The question text comes from the id, so `look` asks `look?`, which the correction test expects
 * word for word.
 */
const item = (id: string, labels: string[], more: Partial<QuestionItem> = {}): QuestionItem => ({
  id,
  header: '',
  question: `${id}?`,
  options: labels.map((label) => ({ label, description: '' })),
  multiple: false,
  other: false,
  secret: false,
  ...more,
});

function ask(job: Partial<AgentJob>) {
  const id = crypto.randomUUID();
  const own = { kind: 'run', id, status: 'running', startedAt: 1, ...job } as AgentJob;
  // It started later than the run under test and carries no question, so the card has to find the
  // right run beside it.
  const outside = { kind: 'run', id: 'outside', status: 'waiting', startedAt: 2 } as AgentJob;
  useRuns.setState({ runs: new Map([own, outside].map((one) => [one.id, one])) });
  render(<DockedQuestion />);
}
const press = async (name: string) => fireEvent.click(await screen.findByRole('button', { name }, { timeout: 30_000 }));
const patient = { timeout: 30_000 };

test('an answer that is not taken comes back with all that was chosen, and can be sent again', async () => {
  const answer = vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true);
  fakeDesktop({ agent: { answer } });
  ask({ question: { id: 'q', items: [item('look', ['Warm']), item('shapes', ['Wide', 'Tall'], { multiple: true })] } });
  for (const name of ['Warm', 'Tall', 'Send answer']) await press(name);
  expect((await screen.findByRole('alert', {}, patient)).textContent).toBe(
    'The agent no longer waits for this answer.',
  );
  await press('Send answer');
  // Nothing was chosen again before the second send, so both answers come from the kept progress.
  expect(answer.mock.calls[1]![2]).toEqual({ look: ['Warm'], shapes: ['Tall'] });
});

test('an agent that does not wait is answered by a correction, which holds no secret, also while another program asks', async () => {
  const steer = vi.fn(async (_job: string, _words: string) => 'job');
  fakeDesktop({ agent: { steer } });
  // The secret item comes first, yet `Warm` can be pressed at once and the correction holds
  // nothing about `code`.
  ask({ asyncQuestion: { items: [item('code', [], { secret: true, other: true }), item('look', ['Warm'])] } });
  await press('Warm');
  await expect.poll(() => steer.mock.calls[0]?.[1], patient).toBe('look?\nWarm');
});

test('an approval takes no press that began elsewhere, nor the second of a double one', async () => {
  const answer = vi.fn(async () => true);
  const items = [item('make', ['Make it', 'Not now'], { makes: {}, kitIds: ['kit'] })];
  const job = { id: 'elsewhere', status: 'awaiting-permission', question: { id: 'q', items } };
  // Hands the job over during the subscription itself, so the function returned by
  // `followProjectRuns` can be called right away.
  const onJobEvent = (hear: (event: unknown) => void) => (hear({ job }), () => {});
  fakeDesktop({ agent: { answer, onJobEvent } });
  followProjectRuns()();
  render(<KitApprovalCard kitId="kit" />);
  const button = screen.getByRole('button', { name: 'Make it' });
  // No pointer press came before this click, so it doesn't count. The next one has its press but
  // detail 2, the second click of a double. The last, with detail 1 after that press, is the one
  // that answers.
  fireEvent.click(button, { detail: 1 });
  fireEvent.pointerDown(button);
  fireEvent.click(button, { detail: 2 });
  expect(answer).not.toHaveBeenCalled();
  await act(async () => fireEvent.click(button, { detail: 1 }));
  expect(answer).toHaveBeenCalledOnce();
});

test('an avatar is answered with the model that was chosen last', async () => {
  const answer = vi.fn(async (..._asked: unknown[]) => true);
  const presenters = {
    list: async () => ({ at: 'ready', value: [{ id: 'm', name: 'Mara' }], next: null }),
    picture: async () => null,
  };
  fakeDesktop({ agent: { answer }, presenters });
  ask({ question: { id: 'q', items: [item('who', [], { avatar: { seconds: 20 } })] } });
  await press('Mara');
  fireEvent.click(screen.getByRole('radio', { name: '5' }));
  // `getByText` throws when nothing matches, so this line is itself a check that the model
  // changed.
  screen.getByText('Orrery 5 · 600 credits');
  await press('Send answer');
  expect(answer.mock.calls[0]![2]).toEqual({ who: ['avatar:m:orrery_5:20'] });
});

/**
 * Without a status the voice isn't active, so the step has to ask `clone`, whose first reply is
 * active; no 3 s pause is reached.
 */
const made = { voice_id: 'v', name: 'Mara' };
const none = { at: 'ready', value: [] };

test.each([
  { why: 'voices that cannot be read hold nothing up', list: { at: 'refused' }, presses: [], is: 'Your own voice' },
  {
    why: 'a new voice is held once it speaks',
    list: none,
    presses: ['Make a new voice', 'Made', 'Mara', 'Next'],
    is: /voice id v/,
  },
])('$why', async ({ is, list, presses }) => {
  const answer = vi.fn(async (_job: string, _question: string, _answers: { voice: string[] }) => true);
  const clone = async () => ({ at: 'ready', value: { ...made, status: 'ACTIVE' } });
  fakeDesktop({ agent: { answer }, voices: { list: async () => list, clone } });
  bindChatHost({ VoiceMaker: ({ onMade }) => <button onClick={() => onMade(made)}>Made</button> });
  ask({ question: { id: 'q', items: [item('voice', ['Your own voice'])] } });
  // The refused list needs no press after the first, because the step then answers by itself and a
  // single item is sent as soon as it is picked.
  for (const name of ['Your own voice', ...presses]) await press(name);
  await expect.poll(() => answer.mock.calls[0]?.[2].voice[0], patient).toMatch(is);
});
