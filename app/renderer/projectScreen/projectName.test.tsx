/*
 * Checks what renaming a project leaves on the screen: a refused name stays in the field with its
 * reason, and an accepted one gives the focus back unless it has moved on. `openName` types "Boat"
 * and presses Enter, while each test holds the promise that answers the rename.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { afterEach, expect, test, vi } from 'vitest';
import type { AppParts } from '../frame/screens/appParts.ts';
import { AppPartsContext } from '../frame/screens/AppPartsContext.ts';
import { ProjectName } from './ProjectName.tsx';

afterEach(() => {
  cleanup();
  // Takes away the `desktop` stub, so that no test inherits another's answer.
  vi.unstubAllGlobals();
});

const ferry = { id: '1', path: '/films/Ferry', name: 'Ferry' } as RecentProject;

/** `saved` answers the rename. */
function openName(saved: Promise<RecentProject>) {
  vi.stubGlobal('desktop', { projects: { rename: () => saved, list: async () => [] } });
  render(
    <AppPartsContext value={{ pathKeyed: [] } as unknown as AppParts}>
      <ProjectName project={ferry} />
      <input aria-label="Message" />
    </AppPartsContext>,
  );
  // A click with `detail` 0 is what the browser reports for a press by keyboard.
  fireEvent.click(screen.getByRole('button'), { detail: 0 });
  const field = screen.getByRole('textbox', { name: 'Project name' });
  fireEvent.change(field, { target: { value: 'Boat' } });
  fireEvent.keyDown(field, { key: 'Enter' });
  return field as HTMLInputElement;
}

test('a refused name stays to be changed, with the reason', async () => {
  const field = openName(Promise.reject(new Error('“Boat” is taken. Choose another name.')));
  expect((await screen.findByRole('alert')).textContent).toContain('is taken');
  expect(field.value).toBe('Boat');
});

test.each([
  { why: 'the name has the focus again', goesOn: false, focused: 'Rename project: Ferry' },
  { why: 'whoever writes elsewhere by then is left alone', goesOn: true, focused: 'Message' },
])('after a rename $why', async ({ focused, goesOn }) => {
  // The promise's executor runs at once, so `answer` is set before `openName` begins.
  let answer!: (project: RecentProject) => void;
  openName(new Promise((settle) => (answer = settle)));
  if (goesOn) screen.getByRole('textbox', { name: 'Message' }).focus();
  answer({ ...ferry, name: 'Boat' });
  // The `project` prop never changes here, so the button still says Ferry; its return shows that
  // the field has closed.
  await screen.findByRole('button', { name: 'Rename project: Ferry' });
  expect(document.activeElement!.getAttribute('aria-label')).toBe(focused);
});
