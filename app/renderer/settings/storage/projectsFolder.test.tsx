import type { MoveStatus, ProjectsFolder } from '@vantora/studio-contracts/projects/projectRecords.ts';
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ProjectsFolderSection } from './ProjectsFolderSection.tsx';

const status: MoveStatus = {
  ...{ phase: 'idle', destination: '/home/ada/Films', sources: ['/old'], total: 3, moved: 0, bytes: 9, movedBytes: 0 },
  ...{ skipped: [], leftovers: [], problem: null },
};
/**
 * Also compared by identity below, to tell the usable case from the others.
 */
const usable: ProjectsFolder = { path: '/home/ada/Films', state: 'ok', count: 2, freeBytes: 5e9 };
let folder: ProjectsFolder;
/**
 * Filled when useMove subscribes, so it can be called only after show.
 */
let tellMove: (status: MoveStatus) => void;
const moveStart = vi.fn(async () => {});

async function show(first: Promise<MoveStatus>) {
  vi.stubGlobal('desktop', {
    projects: {
      // Reads the variable at call time, so a later load would see a folder that was changed in
      // between.
      folder: async () => folder,
      root: async () => ({ home: '/home/ada', root: '' }),
      moveStatus: () => first,
      // Keeps the listener and returns an empty function, which the hook calls when it unmounts.
      onMoveProgress: (listener: typeof tellMove) => ((tellMove = listener), () => {}),
      moveStart,
    },
  });
  // The async act lets the folder promises settle, so the rows are there when show returns.
  await act(async () => void render(<ProjectsFolderSection />));
}
const text = () => document.body.textContent;

beforeEach(() => void (folder = usable));
afterEach(() => {
  cleanup();
  moveStart.mockClear();
  vi.unstubAllGlobals();
});

test.each([
  { why: 'a usable folder', now: usable, says: '2 projects · 5 GB free', check: false },
  { why: 'a drive that is away', now: { ...usable, state: 'missing' }, says: "~/Films isn't available.", check: true },
  { why: 'a locked drive', now: { ...usable, state: 'readonly' }, says: "can't save to ~/Films.", check: true },
  {
    why: 'a folder that is fixed for this launch',
    now: { ...usable, state: 'missing', overridden: true },
    says: "isn't available.",
    check: false,
  },
])('$why', async ({ now, says, check }) => {
  folder = now;
  // It moved nothing: what is wrong with the drive says more.
  await show(Promise.resolve({ ...status, phase: now === usable ? 'idle' : 'stopped', problem: 'Gone.' }));
  expect(text()).toContain(says);
  expect(screen.queryByText('Check again') !== null).toBe(check);
});

test('earlier projects are moved here; a late first answer does not undo what was told since', async () => {
  folder = { ...usable, left: [{ path: '/old', count: 3 }] };
  // Replaced by the resolver below, which leaves the first status open until the test answers it.
  let answer = (_: MoveStatus) => {};
  await show(new Promise((resolve) => (answer = resolve)));
  expect(text()).toContain('3 projects stay in /old');
  await act(async () => void fireEvent.click(screen.getByText('Move 3 projects…')));
  expect(text()).toContain('Move 3 projects to ~/Films?');
  // The first press opens the question and starts nothing.
  expect(moveStart).not.toHaveBeenCalled();
  // Rejects one call; after that the mock succeeds again.
  moveStart.mockRejectedValueOnce(Object.assign(new Error('Pause this move first.'), { name: 'Refusal' }));
  await act(async () => void fireEvent.click(screen.getByText('Move 3 projects')));
  expect(moveStart).toHaveBeenCalledWith(['/old']);
  expect(screen.getByRole('alert').textContent).toBe('Pause this move first.');

  // Progress arrives while the first status is still unanswered.
  await act(async () => tellMove({ ...status, phase: 'paused', moved: 1 }));
  // This answer says 'idle' with 0 moved and would take the panel away if it were accepted.
  await act(async () => answer(status));
  expect(text()).toContain('1 project is in ~/Films, 2 are still in /old.');
  await act(async () => void fireEvent.click(screen.getByText('Try again')));
  // The refused start and the new try, both through the same call.
  expect(moveStart).toHaveBeenCalledTimes(2);
});
