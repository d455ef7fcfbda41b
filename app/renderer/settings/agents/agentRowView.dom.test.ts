/*
 * Checks what agentRowView says and offers for the main states of an agent. Each case lays a few
 * changed fields over one ready agent and compares the status and the list of offers.
 */
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import { expect, test } from 'vitest';
import { agentRowView } from './agentRowView.ts';

/**
 * An installed agent that can do everything: it has both commands, a documentation page and
 * browser sign-in. A case therefore has to name only what it lacks.
 */
const ready: EngineRow = {
  ...{ id: 'codex', label: 'Codex', state: 'ready', installed: true, runnable: true, selected: false },
  ...{ installCommand: 'get it', signInCommand: 'codex login', docsUrl: 'https://example.com', signsInByBrowser: true },
};
/**
 * Changes only the state and the two flags. The install command of the base remains, which is why
 * the plain case offers Install.
 */
const gone = { state: 'not-installed', installed: false, runnable: false } as const;
const broken = { runnable: false, state: 'could-not-check', startError: 'Segmentation fault' } as const;

// A field set to undefined still overwrites the base when spread. Without signsInByBrowser the
// signed-out agent falls to guideTo, which yields the sign-in command and then the docs link.
test.each<{ why: string; row: Partial<EngineRow>; status: string; offers: string[] }>([
  { why: 'ready', row: {}, status: 'Ready', offers: [] },
  { why: 'signed out', row: { state: 'signed-out' }, status: 'Not signed in', offers: ['Sign in'] },
  {
    why: 'signs in through questions in a terminal',
    row: { state: 'signed-out', signsInByBrowser: undefined as never },
    status: 'Not signed in',
    offers: ['Copy sign-in command', 'How to set it up'],
  },
  { why: 'crashes at start', row: { ...broken, startCrashed: true }, status: "won't start", offers: ['update'] },
  { why: 'does not start otherwise', row: broken, status: "won't start", offers: ['Reinstall'] },
  { why: 'not there', row: gone, status: 'Not installed', offers: ['Install'] },
  {
    why: 'not there, and only its maker knows how to get it',
    row: { ...gone, installCommand: undefined as never },
    status: 'Not installed',
    offers: ['How to set it up'],
  },
  {
    why: 'the person’s own has moved',
    row: { ...gone, custom: true, runnable: true },
    status: 'Not found',
    offers: ['remove'],
  },
])('$why', ({ offers, row, status }) => {
  const view = agentRowView({ ...ready, ...row });
  // A part is enough here: “won't start” matches “Installed, but won't start”.
  expect(view.status).toContain(status);
  // Actions without a label, update and remove, appear under their kind. The comparison covers
  // order and number too, so an extra offer fails the case.
  expect(view.actions.map((action) => ('label' in action ? action.label : action.kind))).toEqual(offers);
});
