/*
 * Runs startSetup against a stubbed desktop and hand-set stores to show two cases in which no
 * project may be made. The first goes on to press the notice's action and follows the second
 * attempt as far as projects.create. Both read the outcome from the stores, since startSetup
 * returns nothing.
 */
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import { renderHook } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { useAccount } from '../../account/accountStore.ts';
import { useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { useNoticeStack } from '../../frame/notices/noticeStore.ts';
import { useSetup } from './setupStore.ts';
import { startSetup } from './startSetup.ts';

// Takes back the stubbed desktop only. The stores keep what one test wrote into them for the next.
afterEach(() => vi.unstubAllGlobals());

test('a film that follows another is not made by an agent without skills; one that has them is a press away', async () => {
  const row = { state: 'ready', installed: true, runnable: true, selected: false } as const;
  const grok: EngineRow = { ...row, id: 'grok', label: 'Grok', loadsNoSkills: true };
  const own: EngineRow = { ...row, id: 'quor', label: 'Vantora agent', bundled: true };
  // The refusal is the proof: its sentence can reach the setup's error only if the second attempt
  // got as far as making the project.
  const create = vi.fn().mockRejectedValue(new Error('The disk is full.'));
  const agent = { chooseEngine: vi.fn(), engines: async () => ({ rows: [grok, { ...own, selected: true }] }) };
  vi.stubGlobal('desktop', { agent, usage: { reportUsageLine() {} }, projects: { create } });
  // The store starts with Grok selected, while engines() answers with the other agent selected, as
  // it would after the switch.
  useAgentChoice.setState({ engines: [{ ...grok, selected: true }, own], known: true });
  useSetup.setState({ source: { kind: 'file', path: '/ad.mp4' } });

  await startSetup({ asksFirst: true });
  expect(create).not.toHaveBeenCalled();
  const [notice] = renderHook(useNoticeStack).result.current.notices;
  expect(notice?.action?.label).toBe('Use Vantora agent');
  await notice!.action!.run(() => {});
  expect(useSetup.getState().error).toBe('The disk is full.');
});

test('a link that stands typed and cannot be fetched begins no film after the video of before', async () => {
  const create = vi.fn();
  vi.stubGlobal('desktop', { projects: { create } });
  useAccount.setState({ account: { state: 'signed-out' } as never });
  // The file before is still a usable source, so only the link left in the field can stop this
  // start.
  useSetup.setState({ source: { kind: 'file', path: '/ad.mp4' }, changing: true, link: 'https://elsewhere.example/1' });
  await startSetup({ asksFirst: true });
  expect(create).not.toHaveBeenCalled();
  expect(useSetup.getState()).toMatchObject({ starting: false, linkError: expect.stringContaining('Only links from') });
});
