/*
 * Tests automatic posting with real grants and invented parts around them, on a clock that moves
 * only when a test moves it. A test opens a posting, offers clips, lets the promises settle and
 * then reads the states and the titles handed over. The last tests go to the grants and to the
 * words of a post directly.
 */
import { createGrants } from '@vantora/publish/grants.ts';
import type { PublishProgress } from '@vantora/studio-contracts/publish/publishRecords.ts';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type AutoPostParts, createPosting } from './autoPost.ts';
import { formOfPost } from './postForm.ts';

// Date is faked as well as the timers, so `open` has to be called inside a test to hand the faked
// Date.now to its parts.
beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());
/**
 * One millisecond lets waiting promises run and hardly touches the ten minutes of the hold.
 */
const settled = () => vi.advanceTimersByTimeAsync(1);
const holdMs = 600_000;

/**
 * Three earlier approvals are enough for clips to go out by themselves; with two, as in the test
 * of the first ones, they wait for a yes. `changes` come last in the parts and so replace the
 * usual ones.
 */
function open(changes: Partial<AutoPostParts> = {}, approvedBefore = 3) {
  let approvals = approvedBefore;
  // Filled by `render` alone: until a project is rendered, the grants find no export of it.
  const exports = new Map<string, number>();
  const grants = createGrants({
    exportOf: async (project) => {
      const at = exports.get(project);
      return at === undefined
        ? undefined
        : { key: String(at), film: { file: `${project}.mp4`, exportedAt: at, fingerprint: '' } };
    },
  });
  const sent: string[] = [];
  const parts: AutoPostParts = {
    ...{ mint: grants.mint, revoke: grants.revoke, allow: grants.allow, holdMs, now: Date.now },
    channel: async () => 'Holm Ferries',
    confirm: async () => true,
    render: async (project) => {
      exports.set(project, 1);
      return `${project}.mp4`;
    },
    musicScores: async () => [0],
    notify: vi.fn(),
    approvals: {
      count: async () => approvals,
      add: async () => {
        approvals += 1;
      },
    },
    flagOn: async () => true,
    cancel: vi.fn(),
    // Has to be the same text as the `key` in `exportOf`, '1' after a render, because a grant
    // refuses a film under another key.
    exportKey: async (project) => String(exports.get(project)),
    async publish(grant, project, { title }, hear) {
      // The grant is taken before anything is noted, so `sent` holds just the titles that a grant
      // let through, in their order.
      const taken = await grants.take(grant, project);
      if ('refusal' in taken) return { error_code: taken.refusal, status: 0 };
      sent.push(title);
      hear({ stage: 'done', job: { url: 'https://video.test/1' } } as PublishProgress);
      return { ok: true };
    },
    ...changes,
  };
  const posting = createPosting(parts, { channel: 'holmferries' }, () => undefined);
  // The hook is the name unless a test gives another, which makes the name the title in `sent`.
  // The path, the name after a slash, is what approve, skip and stop are called with.
  const offer = (name: string, hook = name, score = 9) =>
    posting.offer({
      ...{ path: `/${name}`, title: name, why: 'Chat burst', score },
      decorated: Promise.resolve({ hook, punchline: null }),
    });
  // A code goes before the state, so a clip that is kept back shows its reason.
  const states = () => posting.told().posts.map(({ code, state }) => code ?? state);
  return { ...posting, offer, states, sent, parts, grants };
}

test('of six good clips five go out, each after its ten minutes; a weak one is not offered', async () => {
  const { offer, sent, states } = open();
  offer('weak', 'weak', 2);
  for (let clip = 1; clip <= 6; clip++) offer(`clip ${clip}`);
  await settled();
  expect(states()).toEqual(Array(5).fill('pending'));
  // With the millisecond of `settled` this comes to 599,991 ms, just short of the hold; the next
  // 20 ms lead past it.
  await vi.advanceTimersByTimeAsync(holdMs - 10);
  expect(sent).toEqual([]);
  await vi.advanceTimersByTimeAsync(20);
  expect(sent).toHaveLength(5);
  expect(states()).toEqual(Array(5).fill('posted'));
});

test('the first ones wait for a yes; who stops, skips or ends the stream posts nothing', async () => {
  const { approve, close, offer, sent, skip, states, stop, told } = open({}, 2);
  for (const name of ['one', 'two', 'three', 'four']) offer(name);
  await settled();
  expect(states()).toEqual(Array(4).fill('awaiting'));
  expect(told().posts[0]!.description).toContain('Credit: twitch.tv/holmferries');
  // This yes is the third, after the two from before.
  await approve('/one');
  expect(told()).toMatchObject({ approved: 1, posts: [{ state: 'posted', url: 'https://video.test/1' }, {}, {}, {}] });
  skip('/two');
  stop('/three');
  offer('five');
  await settled();
  // The fourth still waits although three approvals are reached: they count for clips offered from
  // then on, such as the fifth, which is pending at once.
  expect(states()).toEqual(['posted', 'stopped', 'stopped', 'awaiting', 'pending']);
  close();
  // Twice the hold, so that a timer left running after the close would show itself in `sent`.
  await vi.advanceTimersByTimeAsync(2 * holdMs);
  expect(states()).toEqual(['posted', ...Array(4).fill('stopped')]);
  expect(sent).toEqual(['one']);
});

test.each([
  { why: 'music in its sound', changes: { musicScores: async () => [0, 1] }, code: 'music' },
  { why: 'a clip that was changed', changes: { allow: async () => 'clip_changed' as const }, code: 'clip_changed' },
  {
    why: 'an export that fails',
    changes: { render: async () => Promise.reject(new Error('full')) },
    code: 'check_failed',
  },
  { why: 'words to think about', hook: 'He said bomb threat', code: 'delicate_words' },
])('$why keeps a clip back, and no other', async ({ changes, code, hook }) => {
  // Rows without `changes` or `hook` pass undefined, which brings in the defaults of `open` and
  // `offer`.
  const { offer, states } = open(changes);
  offer('clip', hook);
  await settled();
  expect(states()).toEqual([code]);
});

test('who stops a post while it is being handed over keeps it back', async () => {
  // Set when `publish` is called and not before, so the hold of 10 ms has to run out before the
  // test can answer.
  let answer: (answer: { ok: true }) => void;
  const publish = () => new Promise<{ ok: true }>((handed) => (answer = handed));
  const { offer, parts, states, stop } = open({ publish, holdMs: 10 });
  offer('clip');
  await vi.advanceTimersByTimeAsync(20);
  expect(states()).toEqual(['posting']);
  stop('/clip');
  vi.mocked(parts.cancel).mockClear(); // there was nothing to call off yet
  answer!({ ok: true });
  await settled();
  // The mock was cleared after the stop, so this call can only come from the answer: the stop is
  // remembered while the post is handed over, and carried out once that has succeeded.
  expect(parts.cancel).toHaveBeenCalledWith('/clip');
});

test('without a channel, or without a yes, nothing is offered', async () => {
  const none = open({ channel: async () => undefined });
  const no = open({ confirm: async () => false });
  for (const { offer } of [none, no]) offer('clip');
  await settled();
  // No channel and a refused confirmation end differently: the first is off and says why in a
  // note, the second is declined.
  expect(none.told()).toMatchObject({ autoPost: 'off', postNote: expect.any(String), posts: [] });
  expect(no.told()).toMatchObject({ autoPost: 'declined', posts: [] });
});

test('a grant is for its own films, each once, and for nobody who copies it', async () => {
  let key = '1';
  const exportOf = async () => ({ key, film: { file: '/a.mp4', exportedAt: 1, fingerprint: '' } });
  const { allow, mint, revoke, take } = createGrants({ exportOf });
  const fields = { channelTitle: 'Holm', cap: 2, expiresAt: Date.now() + 1000 };
  // A cap of 0 is too low and 21 too high, a title of spaces counts as none, and an end that
  // equals the present is already too late. The clock stands still, so the two times are exactly
  // equal.
  for (const wrong of [{ cap: 0 }, { cap: 21 }, { channelTitle: ' ' }, { expiresAt: Date.now() }])
    expect(() => mint({ ...fields, ...wrong })).toThrow(TypeError);
  const grant = mint(fields);
  const refused = (refusal: string) => ({ refusal });
  // A copy has the same fields but is another object, and the grant is known by the object itself.
  expect(await allow({ ...grant }, '/a', '/a.mp4')).toBe(false);
  expect(await allow(grant, '/a', '/other.mp4')).toBe(false);
  expect(await allow(grant, '/a', '/a.mp4', 'another key')).toBe(false);
  // The refused attempts above have left nothing that could be taken.
  expect(await take(grant, '/a')).toEqual(refused('auto_publish_not_allowed'));
  expect(await allow(grant, '/a', '/a.mp4')).toBe(true);
  key = '2'; // exported anew since
  // The film was allowed under key '1'; a new export under '2' makes that permission void, and it
  // has to be allowed again.
  expect(await take(grant, '/a')).toEqual(refused('auto_publish_not_allowed'));
  // Two exports use up the cap of 2. The refused take before them did not count towards it.
  for (const next of ['2', '3']) {
    key = next;
    expect(await allow(grant, '/a', '/a.mp4')).toBe(true);
    const taken = await take(grant, '/a');
    expect(taken).toHaveProperty('film');
    if ('over' in taken) taken.over();
    expect(await allow(grant, '/a', '/a.mp4'), 'the same film again').toBe(false);
  }
  expect(await take(grant, '/a')).toEqual(refused('auto_publish_cap_reached'));
  revoke(grant);
  // The cap is still used up, yet the answer changes: a revoked grant is refused as such before
  // its cap matters.
  expect(await take(grant, '/a')).toEqual(refused('auto_publish_not_granted'));
});

test('what is written below a post', () => {
  const words = { title: 'x', why: 'Laugh emotes + Audio peak', punchline: null };
  // The hook covers several rules at once: its brackets go, its exclamation mark stands in for a
  // full stop, and it brings the first hashtag.
  expect(formOfPost({ ...words, hook: 'GTA <again>!', channel: 'holm', coverAt: 3 })).toEqual({
    ...{ title: 'GTA again!', tags: [], privacy_status: 'public', made_for_kids: false, thumbnail_at_seconds: 3 },
    description: [
      'GTA again! Chat couldn’t stop laughing.',
      'Credit: twitch.tv/holm',
      '#gta6 #holm #gaming #funnymoments #Shorts',
    ].join('\n\n'),
  });
  // The dot matches no line break, so the hashtags must come right after the first paragraph, with
  // no credit between them.
  expect(formOfPost({ ...words, hook: null, channel: null }).description).toMatch(/^x\. .*\n\n#gaming #funny/);
});
