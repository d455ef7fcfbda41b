/*
 * Checks who may answer a suggestion and which answer counts. The fake emit answers at once, from
 * within suggest, so the cases also prove that the waiting entry is there before anything is sent.
 */
import type { CallEvent } from '@vantora/studio-contracts/bridge/entry.ts';
import { expect, test } from 'vitest';
import type { Emit } from '../host.ts';
import { createScriptSuggestions } from './scriptSuggestions.ts';

const window = { kind: 'window', windowId: 1 };
const agentsLink = { kind: 'tab', projectPath: '/film' };

test.each([
  { why: 'the first answer counts', sender: window, answers: [{ ok: true }, { ok: false }], ends: 'shown' },
  { why: 'a page says why not', sender: window, answers: [{ ok: false, reason: 'Cut since.' }], ends: 'Cut since.' },
  { why: 'half an answer is none', sender: window, answers: [{}, { ok: true, id: 'other' }], ends: 'No window has' },
  { why: 'an agent cannot answer for the person', sender: agentsLink, answers: [{ ok: true }], ends: 'No window has' },
])('$why', async ({ answers, ends, sender }) => {
  const answer = (_channel: string, { id }: { id: string }) => {
    // Goes through the real handler, with the id that suggest made unless a case puts its own in
    // place, as the one with 'other' does.
    for (const given of answers) void handlers['script:suggested']({ sender } as CallEvent, { id, ...given } as never);
  };
  const { handlers, suggest } = createScriptSuggestions(answer as Emit, 1);
  expect(await suggest('/film', []).then(() => 'shown', String)).toContain(ends);
});
