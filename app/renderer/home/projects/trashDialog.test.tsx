/*
 * Follows a failed move to the trash from the list's action to the dialog, then a second try that
 * succeeds and closes it.
 */
import { render, screen, waitFor } from '@testing-library/react';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { expect, test, vi } from 'vitest';
import { actOnProject } from './projectActions.ts';
import { TrashDialog } from './TrashDialog.tsx';

test('a project that stays says why, and can be thrown away once that is over', async () => {
  const why = 'An agent is working in this project. Stop it first.';
  const trash = vi.fn().mockResolvedValueOnce({ trashed: [], failed: [{ path: '/a', reason: why }] });
  // The answer queued above is used up first; every later call gets this one, without failures.
  vi.stubGlobal('desktop', { projects: { trash: trash.mockResolvedValue({ trashed: ['/a'], failed: [] }) } });
  render(<TrashDialog />);
  // The failed answer stores project and reason in `useTrash`, which opens the dialog already
  // rendered.
  await actOnProject('trash', { path: '/a', name: 'Kiln Day' } as RecentProject);
  expect((await screen.findByRole('dialog', { name: 'Move to Trash?' })).textContent).toContain('Kiln Day');
  expect(screen.getByRole('alert').textContent).toBe(why);
  screen.getByRole('button', { name: 'Move to Trash' }).click();
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());
  // Once by the action, once by the dialog's button.
  expect(trash).toHaveBeenCalledTimes(2);
});
