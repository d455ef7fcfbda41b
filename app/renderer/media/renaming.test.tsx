/*
 * Checks the rename box and the media menu by rendering them and reading what a person would see.
 * Requests go to a stubbed `fetch` and the desktop is a fake, so each test decides the answers
 * itself. Stubs and rendered trees are undone after each test, which keeps one case's answers out
 * of the next.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { fakeDesktop } from '../composer/desktop.testkit.ts';
import { bindChatHost } from '../frame/hosts/hosts.ts';
import type { Film } from '../studio/film.ts';
import { FilmContext } from '../studio/FilmContext.ts';
import { MediaMenu } from '../chat/files/MediaMenu.tsx';
import { MediaRenameBox } from './MediaRenameBox.tsx';

afterEach(() => {
  cleanup();
  vi.unstubAllGlobals();
});

test.each([
  [423, {}, 'Wait for the active run to finish, then rename this folder.'],
  [409, {}, '“takes” is already here. Choose another name.'],
  [403, { why: 'protected_path' }, "This folder can't be renamed here: other programs use files inside it."],
  [403, {}, 'Could not rename this folder. Try again.'],
])('a folder’s name that is refused with %i stays, with the reason', async (status, body, sentence) => {
  // Answers are handed out in order: the refusal for the first Enter, success for the second.
  const answers = [Response.json(body, { status }), Response.json({})];
  vi.stubGlobal('fetch', async () => answers.shift());
  const onDone = vi.fn();
  render(<MediaRenameBox projectId="p" path="assets/v1.0" below={['assets/v1.0/a.mp4']} onDone={onDone} />);
  const field = screen.getByLabelText('Folder name');
  fireEvent.change(field, { target: { value: 'takes' } });
  fireEvent.keyDown(field, { key: 'Enter' });
  await screen.findByText(sentence);
  // Nothing is typed again, so this succeeds only if the field still holds “takes” after the
  // refusal.
  fireEvent.keyDown(field, { key: 'Enter' });
  // Only the last part changes: assets/v1.0 becomes assets/takes, and the “.0” is not kept as if
  // it were a file's ending.
  await expect.poll(() => onDone.mock.calls).toEqual([['assets/takes', true]]);
});

const film = { id: 'p', path: '/film', edits: { timelineBlockReason: () => null } } as unknown as Film;

test.each([
  { path: 'assets', folder: { onNewFolder() {} }, rows: 'New folder, Rename, Copy path' },
  { path: 'a.txt', rows: 'create, Use in chat, edit, Rename, Copy path' },
])('the menu of $path', async ({ rows, ...about }) => {
  // Never settles, so no answer can change the menu while its rows are read.
  vi.stubGlobal('fetch', () => new Promise(() => {}));
  fakeDesktop({ media: {} });
  // Prints its group as a row, which shows where each group stands among the others.
  bindChatHost({ MediaActions: ({ group }) => <p role="menuitem">{group}</p> });
  render(
    <FilmContext value={film}>
      <MediaMenu {...about} onRename={() => {}}>
        Tile
      </MediaMenu>
    </FilmContext>,
  );
  fireEvent.click(screen.getByRole('button', { name: `More for ${about.path}` }));
  expect((await screen.findAllByRole('menuitem')).map(({ textContent }) => textContent).join(', ')).toBe(rows);
});

test.each([
  ['assets/take.mp4', false],
  ['renders/film.mp4', true],
])('%s opens in the system’s own player: %s', async (path, opens) => {
  fakeDesktop({ media: { reveal() {} } });
  bindChatHost({ MediaActions: () => null });
  render(
    <FilmContext value={film}>
      <MediaMenu path={path}>Tile</MediaMenu>
    </FilmContext>,
  );
  fireEvent.click(screen.getByRole('button', { name: /^More for/ }));
  // Waits for a row that both cases have; otherwise a missing “Open” could just mean that the menu
  // is not there yet.
  await screen.findByRole('menuitem', { name: 'Copy path' });
  expect(screen.queryByRole('menuitem', { name: 'Open' }) !== null).toBe(opens);
});
