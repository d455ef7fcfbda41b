/*
 * Runs the real player against a fake preview link, under fake timers. `open` gives a player with
 * a painted film, and each load adds a `FakeFrame` to `made`; a test speaks as the frame through
 * `say` and reads in `seeks` and `sent` what the player asked of it. The last tests need no
 * player: they hand raw messages to `readEvent` and check what is kept, dropped or refused.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createPlayer } from './player.ts';
import { readEvent } from '@vantora/core/frame/readEvent.ts';

interface FakeFrame {
  say: (type: string, fields?: object) => void;
  seeks: number[];
  sent: string[];
  /** From now on no request is answered. */
  hang: () => void;
}
/**
 * Vitest lifts `vi.mock` above the imports, so the list its factory fills has to be lifted too.
 */
const made = vi.hoisted((): FakeFrame[] => []);

// Frames that answer no request, like one whose script has no end. Closing one ends its requests.
vi.mock('./previewLink.ts', () => ({
  createPreviewLink(_frame: unknown, tell: (event: object) => void) {
    const seeks: number[] = [];
    const sent: string[] = [];
    let resolve: (answer: null) => void;
    // One promise serves all requests of a frame, so `hang` and `close` end every one of them with
    // null.
    const promise = new Promise<null>((settle) => (resolve = settle));
    made.push({ say: (type, fields) => tell({ type, ...fields }), seeks, sent, hang: () => resolve(null) });
    return {
      send(action: string, { timeSeconds }: { timeSeconds: number }) {
        if (action === 'seek') seeks.push(timeSeconds);
        // The new length is at least 1, so this answers true, as if the message had gone out.
        return sent.push(action) > 0;
      },
      request: () => promise,
      close: () => resolve(null),
    };
  },
}));
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * Leaves the film painted, paused at 0 and 10 seconds long. The fake timers come first, so that
 * the timers the player sets are theirs.
 */
function open() {
  vi.useFakeTimers();
  const player = createPlayer();
  player.attach(document.createElement('div'));
  // The newest entry is the frame of this very load, as long as loading makes its link at once.
  const load = () => (player.load('/film'), made.at(-1)!);
  const first = load();
  first.say('ready', { fps: 30 });
  paint(first);
  return { player, first, load };
}
function paint({ say }: FakeFrame) {
  // `assetsReady` is what turns the player's state to `painted`.
  say('timeline-ready', { duration: 10, assetsReady: true });
  say('seeked', { time: 0 });
}
const standsAt = (time: number) => ({ isPlaying: false, time, duration: 10 });

// The 4 is sent by `prepare`, from the playhead as it stood then. The 0 is sent by `ready`, which
// seeks even to 0 when the film takes another's place.
test('a changed film follows a seek to the beginning that was made while it loaded', () => {
  const { player, first, load } = open();
  first.say('state', standsAt(4));
  const changed = load();
  changed.say('ready', { fps: 30 });
  player.seek(0);
  first.say('state', standsAt(0));
  paint(changed);
  expect(changed.seeks).toEqual([4, 0]);
});

// While the seek to 8 is open, a report that still says playing, here at 1, is passed over. The
// first one that says it stands ends the wait.
test('a report that crosses a seek does not take the playhead back', () => {
  const { player, first } = open();
  player.play();
  player.seek(8);
  first.say('state', { ...standsAt(1), isPlaying: true });
  first.say('state', standsAt(8));
  expect([player.playhead.time(), player.store.getState().playing]).toEqual([8, false]);
});

// The silent film leaves its failure in the state while the old one stays painted; the next load
// has to empty that list.
test('a film that did not answer does not take away the sound one after it', async () => {
  const { player, load } = open();
  load().say('arrived');
  await vi.advanceTimersByTimeAsync(10_000);
  const mended = load();
  mended.say('ready', { fps: 30 });
  paint(mended);
  await vi.advanceTimersByTimeAsync(1);
  expect(player.store.getState()).toMatchObject({ at: 'painted', failures: [] });
});

// The old film is painted when its requests end in null, so `empty` shows that it was let go and
// not kept for the film still loading.
test('a film that hangs is taken away instead of holding up the next one', async () => {
  const { player, first, load } = open();
  load();
  first.hang();
  await vi.advanceTimersByTimeAsync(1);
  expect(player.store.getState().at).toBe('empty');
});

test('the time in which a film must answer runs only once its page is there', async () => {
  const { player, load } = open();
  const slow = load();
  await vi.advanceTimersByTimeAsync(25_000);
  slow.say('arrived');
  await vi.advanceTimersByTimeAsync(9_000);
  slow.say('ready', { fps: 30 });
  paint(slow);
  // Two seeks to 0: one from `prepare`, one from `ready`.
  expect([player.store.getState().failures, slow.seeks]).toEqual([[], [0, 0]]);
});

// Once cued, the playhead belongs to the coming film: the old one gets no seek, and its report of
// 6 is ignored. The cue ends with `ready`, so the last `cue` falls back to 0 and not to 1.
test('another film begins where it is cued, and the one before it is left as it stands', () => {
  const { player, first, load } = open();
  first.say('state', standsAt(6));
  player.cue(1);
  // The element knows of no time, and must not take this one back.
  player.cue();
  const scene = load();
  first.say('state', standsAt(6));
  scene.say('ready', { fps: 30 });
  paint(scene);
  expect([first.seeks, scene.seeks.at(-1), player.playhead.time()]).toEqual([[], 1, 1]);

  player.cue();
  expect(player.playhead.time()).toBe(0);
});

// From 3, half a second backwards gives about 2.5. Two seconds more would pass the start of the
// range, so the step is held at 2 and the run ends.
test('backwards it plays to the start of its range, and stops there', () => {
  const { player, first } = open();
  player.setRange({ start: 2, end: 8 });
  player.seek(3);
  player.playBackwards();
  vi.advanceTimersByTime(500);
  // The frame is only sought, so it says that it stands.
  first.say('state', standsAt(2.9));
  expect([player.playhead.time(), player.store.getState().playing]).toEqual([expect.closeTo(2.5, 1), true]);
  vi.advanceTimersByTime(2_000);
  expect([player.playhead.time(), first.seeks.at(-1), player.store.getState().playing]).toEqual([2, 2, false]);
});

// The new length is handled before the reported time: 9 lies beyond 6, so the player seeks to 6,
// and the report's own 9 is never placed.
test('a film that an edit has made shorter stands at its new end', () => {
  const { player, first } = open();
  player.seek(9);
  first.say('seeked', { time: 9 });
  first.say('state', { ...standsAt(9), duration: 6 });
  expect(player.playhead.time()).toBe(6);
});

// The shorter film first pulls the playhead from 7 to 5, its new end. Playing from there starts
// over at 0, as the range from 7 to 9 no longer counts.
test('a film that now ends before its range plays whole', () => {
  const { player, first } = open();
  player.setRange({ start: 7, end: 9 });
  first.say('timeline-ready', { duration: 5, assetsReady: true });
  player.play();
  expect(player.playhead.time()).toBe(0);
});

test('a hidden page, which is given no frames, still stops at the end of the range', () => {
  const { player, first } = open();
  vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  // No callback is ever run, so the end at 1 can be noticed only through the `state` reports.
  vi.spyOn(window, 'requestAnimationFrame').mockReturnValue(0);
  player.setRange({ start: 0, end: 1 });
  player.play();
  for (const time of [0.8, 0.9, 1]) first.say('state', { ...standsAt(time), isPlaying: true });
  expect(player.store.getState().playing).toBe(false);
  // From its last picture on there is nothing left to play.
  player.play();
  expect(player.playhead.time()).toBe(0);
});

// The first document is told by `setSlideshow` itself, the second by `bringUpToDate`, which
// repeats the page's settings to each new one.
test('the media of a slideshow are set free in every document of it', () => {
  const { player, first, load } = open();
  expect(first.sent).not.toContain('set-native-media-sync-disabled');
  player.setSlideshow(true);
  const changed = load();
  changed.say('ready', { fps: 30 });
  for (const { sent } of [first, changed]) expect(sent).toContain('set-native-media-sync-disabled');
});

// At 10 of 10 seconds `reachedEnd` seeks to 0 and keeps playing, before the frame's own
// `isPlaying: false` could reach the store.
test('a film that loops begins again without ever having stopped', () => {
  const { player, first } = open();
  player.setLoop(true);
  player.play();
  const playing = new Set<boolean>();
  player.store.subscribe((state) => playing.add(state.playing));
  first.say('state', standsAt(10));
  expect([first.seeks, [...playing]]).toEqual([[0], [true]]);
});

// A bare `ready` is accepted and gets 30 frames per second; a version of 2 or a rate of 0 turns it
// into a diagnostic code.
test.each([
  [{}, { type: 'ready', fps: 30 }],
  [{ protocolVersion: 2 }, { code: 'unsupported_protocol_version' }],
  [{ protocolVersion: 1, fps: 0, capabilities: {} }, { code: 'invalid_protocol_metadata' }],
])('a film that announces itself with %o', (fields, heard) => {
  expect(readEvent({ type: 'ready', ...fields })).toMatchObject(heard);
});

// A bad optional field is dropped and its clip kept, but a clip with an absurd duration goes
// whole, and so does a size with an absurd width.
test('what would halt or break the page is not believed', () => {
  const clip = {
    key: 'a',
    id: 'a',
    label: 'a',
    tag: 'p',
    start: 0,
    duration: 1,
    track: 0,
    authoredTrack: 0,
    zIndex: 0,
  };
  const timeline = {
    type: 'timeline',
    clips: [
      { ...clip, src: 5, text: {} },
      { ...clip, duration: 1e12 },
    ],
  };
  const size = { type: 'size', width: 1e12, height: 1 };
  expect(readEvent(timeline)).toEqual({ type: 'timeline', source: 'vna-preview', clips: [clip] });
  expect(readEvent(size)).toBeUndefined();
});

// An unknown `clockSource` or a null gap is left out of the reading. `choppy` as a string spoils a
// field the reading needs, so the whole event is refused.
test.each([
  [{ clockSource: 'sundial', gapP50Ms: null }, true],
  [{ choppy: 'true' }, false],
])('how smoothly a film plays, told with %j, is believed: %s', (odd, isBelieved) => {
  const health = { seconds: 1, choppy: false, fps: 30, droppedShare: 0, worstFrameMs: 20 };
  const event = readEvent({ type: 'preview-health', health: { ...health, ...odd } } as never);
  expect(event).toEqual(isBelieved ? { type: 'preview-health', source: 'vna-preview', health } : undefined);
});
