/*
 * Presses a note's buttons against a faked desktop and records which calls arrive there. One test
 * holds back the answer to a dismissal while it is undone; the other lets a reply fail once and
 * mounts the note anew in between. Both rest on the decision store, which keeps dismissals and
 * begun replies by note id, outside the component.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import type { ReviewComment, ThreadResult } from '@vantora/studio-contracts/sharing/reviewFeed.ts';
import { afterEach, expect, test } from 'vitest';
import { fakeDesktop } from '../../composer/desktop.testkit.ts';
import { NoteActions } from './NoteActions.tsx';

// Takes down only what was rendered; the store lives with its module and isn't reset between
// tests.
afterEach(cleanup);

const root = { id: 'one', author: 'Jon', status: 'open', revision: 1, statusRevision: 4, canResolve: true };
const note = (
  <NoteActions
    project="/film"
    thread={{ root: root as ReviewComment, replies: [], older: false }}
    offline={false}
    canReply
    from="preview_card"
  />
);
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }));

test('a dismissal can be taken back before the service has heard of it', async () => {
  const asked: unknown[][] = [];
  let answer = (_result: ThreadResult) => {};
  const decide = (...decision: unknown[]) => {
    // Drops the project and the note's id, leaving the action and the revision it is based on.
    asked.push(decision.slice(2));
    return new Promise<ThreadResult>((resolve) => (answer = resolve));
  };
  fakeDesktop({ reviewFeed: { decide } });
  render(note);
  press('Dismiss');
  press('Undo');
  // The note is open again at once, though the dismissal is still unanswered.
  screen.getByRole('button', { name: 'Add to edits' });
  // Only now may the reopening go out, as it needs the revision from this answer: 5, not the 4
  // that the note was rendered with.
  answer({ ok: true, statusRevision: 5 });
  await expect
    .poll(() => asked)
    .toEqual([
      ['dismiss', 4],
      ['reopen', 5],
    ]);
});

test('a reply that was begun is there again, and lost words are sent as the same reply', async () => {
  const operations: string[] = [];
  const reply = async (_project: string, _id: string, _words: string, operation: string): Promise<ThreadResult> => {
    operations.push(operation);
    // The first try fails as offline, the later ones succeed.
    return operations.length > 1 ? { ok: true, statusRevision: null } : { ok: false, reason: 'offline' };
  };
  fakeDesktop({ reviewFeed: { reply } });
  const shown = render(note);
  press('Reply');
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Two seconds more?' } });
  fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Escape' });
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Reply' }));
  // The same note, in the list and on its card.
  shown.unmount();
  // A fresh mount has no state of its own, so the words can only come from the store.
  render(note);
  press('Reply');
  expect(screen.getByRole('textbox')).toHaveProperty('value', 'Two seconds more?');
  press('Send the reply');
  await screen.findByRole('alert');
  await waitFor(() => {
    press('Send the reply'); // takes no press until the first try is over
    expect(operations).toHaveLength(2);
  });
  await screen.findByRole('button', { name: 'Reply' });
  // The id of the operation is made when the words are written, not when they are sent, so both
  // tries carry the same one.
  expect(new Set(operations).size).toBe(1);
});
