/** Plays a film in the page around it, by messages alone. A changed film takes over where the one before it stands. */
import { readEvent } from '@vantora/core/frame/readEvent.ts';
import { CANONICAL_FRAMES_PER_SECOND, VANTORA_BRIDGE_SOURCES } from '@vantora/core/marks.ts';
import type { PreviewCommands } from '@vantora/studio-contracts/preview/messages.ts';
import { PLAYED_FILM, type PlayedFilm } from './messages.ts';

/**
 * What is known of one frame, as its own messages last told it. Nothing here changes when a
 * command is sent, only when the page answers.
 */
interface Shown {
  frame: HTMLIFrameElement;
  time: number;
  duration: number;
  isPlaying: boolean;
  isWhole: boolean;
}

const lookEveryMs = 300;
/** A film whose files do not come is shown as it is. */
const longestLoadMs = 10_000;

const find = <Name extends keyof HTMLElementTagNameMap>(name: Name) => document.querySelector(name)!;
const [stage, button, slider, clock, note] = [
  find('main'),
  find('button'),
  find('input'),
  find('output'),
  find('p'),
] as const;
let film: PlayedFilm | undefined;
let shown: Shown | undefined;
/**
 * Set while a frame loads behind the shown one. As long as it is there, a "lost" event opens no
 * further frame.
 */
let next: Shown | undefined;
const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/**
 * Does nothing when there is no such frame yet, so callers need not check.
 */
function send<Action extends keyof PreviewCommands>(
  one: Shown | undefined,
  action: Action,
  fields: PreviewCommands[Action],
) {
  const fps = CANONICAL_FRAMES_PER_SECOND;
  const command = { source: VANTORA_BRIDGE_SOURCES.host, type: 'control', action, fps, ...(fields as object) };
  // A sealed frame has no origin to name.
  one?.frame.contentWindow?.postMessage(command, '*');
}
const seek = (one: Shown | undefined, seconds: number) =>
  send(one, 'seek', { timeSeconds: seconds, frame: Math.round(seconds * CANONICAL_FRAMES_PER_SECOND) });

addEventListener('message', ({ source, data }: MessageEvent<unknown>) => {
  // The sender is told by its window, since a sandboxed frame's origin is opaque. Messages from
  // elsewhere, or from a frame already replaced, are dropped.
  const from = [shown, next].find((one) => one && one.frame.contentWindow === source);
  const event = from && typeof data === 'object' && data !== null ? readEvent(data) : undefined;
  if (!from || !event) return;
  if (event.type === 'timeline-ready') {
    from.duration = event.duration;
    // Once whole, a frame stays so, even if a later message says otherwise.
    from.isWhole ||= event.assetsReady;
  } else if (event.type === 'state') {
    from.time = event.time;
    from.duration = event.duration;
    from.isPlaying = event.isPlaying;
  }
  if (from === shown) show();
  if (event.type === 'lost' && from === shown && film && !next) void open(film.version, { goesThrough: true });
});

function fit() {
  if (!film) return;
  // The smaller ratio lets the whole film fit: 1920 by 1080 in a stage of 960 by 720 gives 0.5,
  // not 0.67.
  const scale = Math.min(stage.clientWidth / film.width, stage.clientHeight / film.height);
  for (const frame of stage.querySelectorAll('iframe')) {
    frame.width = String(film.width);
    frame.height = String(film.height);
    frame.style.transform = `translate(-50%, -50%) scale(${scale})`;
  }
}

/** `goesThrough`: what moves by itself in this film cannot go back, so a fresh page follows it there from the start. */
async function open(version: number, { goesThrough = false } = {}) {
  const frame = document.createElement('iframe');
  frame.setAttribute('sandbox', 'allow-scripts');
  frame.allow = 'autoplay';
  frame.src = `film/index.html?${version}`;
  // Transparent rather than not displayed, so that the page inside is still laid out while it
  // loads.
  frame.style.opacity = '0';
  stage.append(frame);
  fit();
  // Has to be set before the wait: the listener knows only `shown` and `next`, and it is what
  // raises `isWhole`.
  const opened: Shown = (next = { frame, time: 0, duration: 0, isPlaying: false, isWhole: false });
  const began = performance.now();
  while (!opened.isWhole && performance.now() - began < longestLoadMs) await wait(30);
  // The time is read after the wait, so the new frame takes over where the old one has played to
  // by now. With the old at 12 seconds and a new film of 8, it begins at 8.
  const before = shown;
  // Goes ahead of the seek, as messages to one window arrive in order.
  if (goesThrough) send(opened, 'set-own-motion', { free: false });
  seek(opened, Math.min(before?.time ?? 0, opened.duration));
  send(before, 'pause', {});
  // Still tells how it was before the pause, whose answer can only arrive in a later task.
  if (before?.isPlaying) send(opened, 'play', {});
  before?.frame.remove();
  [shown, next] = [opened, undefined];
  frame.style.opacity = '';
}

/**
 * Waits for `open` before it asks again, so versions that come during a load are passed over for
 * the newest. A failure does not end the loop: the next good answer replaces the note.
 */
async function follow() {
  for (;;) {
    try {
      const news = (await (await fetch(PLAYED_FILM)).json()) as PlayedFilm;
      if (news.version !== film?.version) {
        film = news;
        document.title = news.name;
        await open(news.version);
      }
      note.textContent = news.problems.join('\n');
    } catch {
      note.textContent = 'The preview has ended. Start it again with "vantora preview".';
    }
    await wait(lookEveryMs);
  }
}

const toggle = () => send(shown, shown?.isPlaying ? 'pause' : 'play', {});

/**
 * Cuts to tenths instead of rounding: 59.97 becomes "0:59.9", where rounding would give "0:60.0".
 */
const written = (seconds: number) =>
  `${Math.floor(seconds / 60)}:${(Math.floor((seconds % 60) * 10) / 10).toFixed(1).padStart(4, '0')}`;

function show() {
  if (!shown) return;
  const { time, duration, isPlaying } = shown;
  // The limit comes first, because a slider clamps its value to the limit it has at that moment.
  slider.max = String(duration);
  slider.value = String(time);
  clock.textContent = `${written(time)} / ${written(duration)}`;
  button.textContent = isPlaying ? 'Pause' : 'Play';
}

stage.addEventListener('click', toggle);
button.addEventListener('click', toggle);
// Fires for the user's moves only, so the value that `show` sets does not seek in turn.
slider.addEventListener('input', () => seek(shown, slider.valueAsNumber));
addEventListener('keydown', (event) => {
  // A focused button already answers the space bar with a click; toggling here too would undo it.
  if (event.key !== ' ' || event.target === button) return;
  event.preventDefault();
  toggle();
});
addEventListener('resize', fit);
void follow();
