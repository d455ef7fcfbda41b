/*
 * Checks what is kept when a project changes while its page is prepared or built. The variable
 * `film` plays the state of the project: `signatureOf` reads it, and `build` or `prepare` changes
 * it at a known step.
 */
import { expect, test } from 'vitest';
import { createPreviewPages } from './previewPages.ts';

test('a page that an edit overtook while it was built does not come back with the undo of that edit', async () => {
  let film = 'first';
  const edits = ['second'];
  const pages = createPreviewPages({
    libraryBase: '/library',
    signatureOf: async () => film,
    // The first build takes "second" and makes it the state, like an edit that lands meanwhile;
    // later builds find the list empty.
    build: async () => (film = edits.pop() ?? film),
    fonts: { add: async (html) => ({ html, isWhole: true }) },
    prepare: async () => false,
    storeOf: () => undefined,
  });
  const project = { id: 'film', dir: '/film', title: '' };
  const request = { path: 'index.html', capture: false };
  const show = async () => pages.pageFor(project, request, await pages.tagOf(project, request));
  // The tag was made from "first", so this page is not kept under it.
  expect(await show()).toEqual({ html: 'second', isWhole: false });
  film = 'first';
  expect(await show()).toEqual({ html: 'first', isWhole: true });
});

test('pages that could not be put in order while an agent wrote are put in order when they are asked for again', async () => {
  let [film, isBusy] = ['bare', true];
  const pages = createPreviewPages({
    libraryBase: '/library',
    signatureOf: async () => film,
    build: async () => film,
    fonts: { add: async (html) => ({ html, isWhole: true }) },
    // Undefined leaves the signature unremembered, so the next call prepares again.
    prepare: async () => (isBusy ? undefined : Boolean((film = 'stamped'))),
    storeOf: () => undefined,
  });
  const tag = () => pages.tagOf({ id: 'film', dir: '/film' }, { path: 'index.html', capture: false });
  expect(await tag()).toContain('bare');
  isBusy = false;
  expect(await tag()).toContain('stamped');
});
