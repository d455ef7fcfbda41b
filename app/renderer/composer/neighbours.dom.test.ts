/*
 * Checks how the composer works with other parts of the app that it reaches through the chat host:
 * recipes, reference examples and reference videos. Each test binds just the host parts it needs
 * with bindChatHost, and fakes the desktop calls where the flow makes them. The composer's own
 * functions then run for real, and the test looks at what reached the host, the agent or the
 * records.
 */
import { renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { bindChatHost, type RecipeState } from '../frame/hosts/hosts.ts';
import { useKeyFor } from '../frame/keyAsk.ts';
import { fakeDesktop } from './desktop.testkit.ts';
import { createProjectAndSend } from './newProject/createAndSend.ts';
import { openRecipeFor, recipeDropNote } from './nudges/recipeAsk.ts';
import { readPillToken, writePillToken } from './references/promptReference.ts';
import { checkReferenceDraft, startReferenceVideo } from './tools/referenceVideoStart.ts';

/**
 * A file as it stands in the words: a pill token, not a bare path.
 */
const video = (name: string) => writePillToken({ t: 'file', path: name, name, kind: 'video' });
const running: RecipeState = {
  name: 'Clips',
  takesDrops: true,
  begun: true,
  phase: 'running',
  hasRecording: true,
  recordingFinished: false,
  needs: 'video',
};

// One video turns the podcast request into "footage", two open nothing, and a recipe that is
// already running keeps another from opening.
test.each([
  { message: 'edit my podcast', opens: 'podcast' },
  { message: `edit my podcast ${video('a.mp4')}`, opens: 'footage' },
  { message: `edit my podcast ${video('a.mp4')} ${video('b.mp4')}`, opens: undefined },
  { message: 'edit my podcast', state: running, opens: undefined },
  { message: 'a red title', opens: undefined },
])('a recipe for $message', ({ message, opens, state }) => {
  let opened: string | undefined;
  bindChatHost({
    recipes: {
      // Matches the bare words only, so the video cases also show that tokens are taken out before
      // the host is asked.
      fromRequest: (words) => (words === 'edit my podcast' ? 'podcast' : null),
      isAvailable: () => true,
      stateOf: () => state,
      open: (_project, { recipe }) => (opened = recipe),
    },
  });
  expect(openRecipeFor(message, '/film')).toBe(opens !== undefined);
  expect(opened).toBe(opens);
  // Without a state the expected note is undefined, not an empty text.
  expect(recipeDropNote('/film')).toBe(state && 'Clips is working on its recording. Add more files once it is done.');
});

const examples = { list: () => [{ id: 'known', name: 'Known' }], bring: async () => ({ video: 'assets/known.mp4' }) };

test('a saved draft of a reference video loses what is gone, and keeps the address of a link', async () => {
  bindChatHost({ referenceExamples: examples });
  fakeDesktop({ assets: { draftFiles: async () => ['a', 'take'] } });
  // The source's own file "a" is still there but its item "gone" is not, and that is enough to
  // drop the whole source. Its address then moves to the link, so the person can fetch it again.
  const source = { kind: 'link' as const, path: 'a', url: 'https://v.example', items: [{ path: 'gone' }] };
  const draft = { source, link: '', takes: [{ path: 'take' }], avatarImages: [{ path: 'gone' }], assets: [] };
  expect(await checkReferenceDraft(draft)).toEqual({ ...draft, source: null, link: source.url, avatarImages: [] });
  // A token of this type is read back only when the bound examples list its id.
  expect(readPillToken(writePillToken({ t: 'viral-template', id: 'known' }))).toBeDefined();
  expect(readPillToken(writePillToken({ t: 'viral-template', id: 'unknown' }))).toBeUndefined();
});

test('a remix on Home brings its reference video into the new project, and into the first request', async () => {
  // The rest parameter is there for the types: without it, reading the fifth argument from the
  // mock's calls would not compile.
  const [run, withReference] = [vi.fn(async (..._asked: unknown[]) => 'job'), vi.fn(async () => {})];
  const made = async () => ({ id: 'new', path: '/remix' });
  bindChatHost({ referenceExamples: examples });
  fakeDesktop({ projects: { create: made, open: made, list: async () => [] }, agent: { run } });
  await createProjectAndSend(`like ${writePillToken({ t: 'viral-template', id: 'known' })}`, {
    onOpened() {},
    withReference,
  });
  // A second call of made gives a new but equal object, which is enough because the arguments are
  // compared by content.
  expect(withReference).toHaveBeenCalledWith(await made(), 'assets/known.mp4');
  // The video is no file token in the words; createProjectAndSend puts it into the draft's rows,
  // and from there it must reach the request as an attachment.
  expect(run.mock.calls[0]![4]).toMatchObject({ attachments: [{ path: 'assets/known.mp4', kind: 'video' }] });
});

test('without a key the flow opens only once one is saved, with what was begun', async () => {
  const open = vi.fn();
  // The host goes ahead only with a key, and peek finds none, so the start has to stop and ask.
  bindChatHost({ referenceVideos: { canGoAhead: async (hasKey) => hasKey, open } });
  const records = fakeDesktop({ zentrikKey: { peek: async () => null } });
  await startReferenceVideo({ idea: 'boats' });
  expect(open).not.toHaveBeenCalled();
  // Calls by hand what waits for the key, as if one had just been saved.
  renderHook(useKeyFor).result.current!.then!();
  // Exactly one opening, and the idea from before the question is still in it.
  expect(open.mock.calls).toMatchObject([[{ idea: 'boats' }, undefined]]);
  expect(records).toEqual(['reference_video_key_asked', 'reference_video_key_saved']);
});
