/*
 * Checks which agent is in use as the open project changes, and what a freshly loaded page takes
 * from localStorage. The first test reads through a fake desktop, the second through the store's
 * own saving.
 */
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import { expect, test, vi } from 'vitest';
import { currentProject, setProject } from '../../frame/project/projectSession.ts';
import { fakeDesktop } from '../desktop.testkit.ts';
import { engineInUse, readAgents, useAgentChoice } from './agentChoice.ts';

const row = (id: string, more: Partial<EngineRow>): EngineRow => {
  return { id, label: id, state: 'ready', installed: true, runnable: true, selected: false, ...more };
};

test('a project goes on with its agent, also while that one is signed out', async () => {
  // Both rows are runnable, so `selected` decides: claude for /film, codex for anything else.
  const engines = async ({ projectPath }: { projectPath?: string } = {}) => ({
    rows: [
      row('claude', { state: 'signed-out', selected: projectPath === '/film' }),
      row('codex', { selected: projectPath !== '/film' }),
    ],
  });
  fakeDesktop({ agent: { engines } });
  const inUse = () => engineInUse(useAgentChoice.getState(), currentProject()?.path ?? null)?.id;
  setProject({ id: 'film', path: '/film', realPath: '/film', name: 'Film', openedAt: '' });
  await readAgents();
  expect(inUse()).toBe('claude');
  // The answer for a film that the person has left says nothing about the next screen.
  const reading = readAgents();
  // The project changes while the read is under way, so readAgents drops that answer and reads
  // again without a project path.
  setProject(null);
  await reading;
  expect(inUse()).toBe('codex');
});

test('a new page shows the agent of last time at once, without its account, and decides nothing on it', async () => {
  const engines = [row('claude', {}), row('codex', { selected: true, plan: 'Plan of Mara', lastRunSignedOut: true })];
  // Setting the state makes the store's subscriber write to localStorage, which the module
  // imported below starts from.
  useAgentChoice.setState({ engines, known: true });

  // Without this the import would return the module already loaded, with `known` still true.
  vi.resetModules();
  const next = await import('./agentChoice.ts');
  const choice = next.useAgentChoice.getState();
  expect([next.engineInUse(choice, '/film')?.id, choice.known]).toEqual(['codex', false]);
  expect(JSON.stringify(choice)).not.toMatch(/Mara|SignedOut/);
});
