import type { ScriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import type { Film } from '../studio/film.ts';

/** Pixels from the top of the view at which a word comes to stand. */
const TOP = 90;
/** Seconds for which a word is lit after it was said. */
const LINGER = 0.35;

interface FollowParts {
  words: readonly ScriptWord[];
  /** Draws the word's paragraph where that has not been done. */
  wordAt: (at: number) => HTMLElement | null;
  tellAway: (away: boolean) => void;
}

/** Marks the word that is heard, one attribute a frame, and keeps it in sight while the film plays or the person seeks. */
export function followWords(film: Film, body: HTMLElement, { words, wordAt, tellAway }: FollowParts) {
  const heard = words.flatMap((word, at) => (word.cut ? [] : [{ at, start: word.start, end: word.end }]));
  let lit: HTMLElement | null = null;
  let litAt = -1;
  let away = false;
  let isPressed = false;
  const setAway = (to: boolean) => {
    if (to !== away) tellAway((away = to));
  };

  const wordNow = (time: number) => {
    const word = heard[lastBefore(heard, time + 0.001)];
    return word && time < word.end + LINGER ? word : undefined;
  };
  const light = (element: HTMLElement | null) => {
    lit?.removeAttribute('data-lit');
    element?.setAttribute('data-lit', '');
    lit = element;
  };
  const drawn = (at: number) => body.querySelector<HTMLElement>(`[data-w="${at}"]`);
  /** Where nothing is said, the words that come next. */
  const show = (time: number) => {
    const near = wordNow(time) ?? heard[lastBefore(heard, time + 0.001) + 1] ?? heard.at(-1);
    const element = near && wordAt(near.at);
    if (element && !isInSight(body, element)) showWord(body, element);
  };

  let request = 0;
  const stopSeeks = film.player.onSeek((byPerson) => {
    if (!byPerson || isPressed || film.player.store.getState().playing) return;
    cancelAnimationFrame(request);
    request = requestAnimationFrame(() => show(film.player.playhead.time()));
  });
  const stopPlayhead = film.player.playhead.follow((time) => {
    const at = wordNow(time)?.at ?? -1;
    if (at === litAt) return;
    litAt = at;
    const isFollowed = !away && film.player.store.getState().playing;
    const element = isFollowed && at !== -1 ? wordAt(at) : drawn(at);
    light(element);
    if (element && isFollowed) showWord(body, element);
  });
  const stopPlaying = film.player.store.subscribe(({ playing }, before) => {
    if (!playing && before.playing) setAway(false);
  });
  const leave = () => film.player.store.getState().playing && setAway(true);
  body.addEventListener('wheel', leave, { passive: true });
  return {
    /** To what is said then, without a time to what is said now. */
    show(time = film.player.playhead.time()) {
      setAway(false);
      show(time);
      light(drawn(litAt));
    },
    /** The film goes to a word that was pressed, and the view stays. */
    press(time: number) {
      isPressed = true;
      film.player.seek(time, { keepPlaying: true });
      isPressed = false;
    },
    stop() {
      cancelAnimationFrame(request);
      stopSeeks();
      stopPlayhead();
      stopPlaying();
      body.removeEventListener('wheel', leave);
      lit?.removeAttribute('data-lit');
    },
  };
}

/** The last one that has begun, by halves: it is asked for with every frame. */
function lastBefore(heard: readonly { start: number }[], time: number): number {
  let [low, high] = [0, heard.length];
  while (low < high) {
    const middle = (low + high) >> 1;
    if (heard[middle]!.start <= time) low = middle + 1;
    else high = middle;
  }
  return low - 1;
}

function isInSight(body: HTMLElement, element: HTMLElement): boolean {
  const [view, box] = [body.getBoundingClientRect(), element.getBoundingClientRect()];
  return box.top >= view.top && box.bottom <= view.bottom;
}

/** Turns of which nothing was drawn yet are measured as they come into sight, so the way is found again for some frames. */
export function showWord(body: HTMLElement, element: HTMLElement): void {
  const distance = () => element.getBoundingClientRect().top - body.getBoundingClientRect().top;
  const away = distance();
  if (away > 20 && away < body.clientHeight - 60) return;
  let frames = 0;
  const step = () => {
    body.scrollTop += distance() - TOP;
    frames += 1;
    if (frames < 5 && Math.abs(distance() - TOP) > 1) requestAnimationFrame(step);
  };
  step();
}
