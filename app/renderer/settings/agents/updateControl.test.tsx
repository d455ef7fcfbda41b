/*
 * Renders the update control for an agent that is installed but crashed at start, presses its
 * update button and lets a stubbed bridge refuse. Either refusal must leave a status that names
 * the agent and a button to try again.
 */
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { UpdateControl } from './UpdateControl.tsx';

afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

const crashed: EngineRow = {
  ...{ id: 'codex', label: 'Codex', state: 'could-not-check', installed: true, runnable: false, selected: false },
  ...{ startError: 'Segmentation fault', startCrashed: true },
};

test.each([
  { kind: 'denied', byHand: true },
  { kind: 'offline', byHand: false },
])('an agent that crashes at start says why its update failed: $kind', async ({ byHand, kind }) => {
  const updateAgent = vi.fn(async () => ({ ok: false, kind, message: 'No.', command: 'npm i -g codex' }));
  // The engines stub answers with the same crashed row, so reading the list again cannot turn the
  // agent healthy.
  vi.stubGlobal('desktop', { agent: { updateAgent, engines: async () => ({ rows: [crashed] }) }, clipboard: {} });
  await act(async () => void render(<UpdateControl row={crashed} />));
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: /Update Codex|Try again/ })));
  expect(screen.getByRole('status').textContent).toContain('Codex');
  expect(screen.getByRole('button', { name: 'Try again' })).toBeTruthy();
  // Both refusals carry a command, but only the denied one may offer it.
  expect(document.body.textContent.includes('Or update it yourself:')).toBe(byHand);
});
