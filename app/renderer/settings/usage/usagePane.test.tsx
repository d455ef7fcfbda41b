/*
 * Renders the whole usage pane against a stubbed `desktop` and changes the signed-in workspace
 * while it stays mounted. Charges that outlived the change would keep the empty text from
 * appearing.
 */
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, test, vi } from 'vitest';
import { useAccount } from '../../account/accountStore.ts';
import { UsagePane } from './UsagePane.tsx';

afterEach(cleanup);

test('another workspace begins without the charges of the one before', async () => {
  const inSpace = (space_id: string) =>
    useAccount.setState({
      account: {
        ...{ state: 'signed-in', email: 'ada@example.com', name: 'Ada' },
        space: { space_id, name: space_id, kind: 'team' },
      },
    });
  const spaceNow = () => {
    const { account } = useAccount.getState();
    return account?.state === 'signed-in' ? account.space?.space_id : undefined;
  };
  const charge = { id: 'one', created_at: '2026-12-20T10:00:00Z', credits: 7, family: 'image' };
  // Stands for every subscription: it never calls the listener and returns a function that does
  // nothing, for the callers to unsubscribe with.
  const silent = () => () => {};
  vi.stubGlobal('desktop', {
    account: { pages: async () => null, onEvent: silent },
    zentrikKey: { peek: async () => ({ at: 'none' }), onChanged: silent },
    assetCreation: { onChanged: silent },
    billing: {
      planPays: async () => undefined,
      subscription: async () => ({ can_manage: false }),
      // Looks up the workspace at the time of the call, so only a fresh read after the change can
      // come back empty.
      usage: async () => ({
        ...{ as_of: '2026-12-27T10:00:00Z', window: { start: '2026-11-27T10:00:00Z', end: null }, next_cursor: null },
        ...{ scope: 'own', items: spaceNow() === 'a' ? [charge] : [] },
      }),
    },
  });
  inSpace('a');
  render(<UsagePane />);
  await screen.findByRole('list', { name: 'Charges' });
  act(() => inSpace('b'));
  await screen.findByText('No charges yet');
});
