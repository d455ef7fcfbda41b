import type { ScriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import type { Film } from '../studio/film.ts';

/** Pixels from the top of the view at which a word comes to stand. */
const TOP = 90;

interface FollowParts {
  words: readonly ScriptWord[];
  /** Draws the word's paragraph where that has not been done. */
  wordAt: (at: number) => HTMLElement | null;
  tellAway: (away: boolean) => void;
}

/** Marks the word that is heard, one attribute a frame, and keeps it in sight while the film plays. */
export function followWords(film: Film, body: HTMLElement, { words, wordAt, tellAway }: FollowParts) {
  const heard = words.flatMap((word, at) => (word.cut ? [] : [{ at, start: word.start, end: word.end }]));
  let lit: HTMLElement | null = null;
  let litAt = -1;
  let away = false;
  const setAway = (to: boolean) => {
    if (to !== away) tellAway((away = to));
  };

  const stopPlayhead = film.player.playhead.follow((time) => {
    const word = heard[lastBefore(heard, time + 0.001)];
    const at = word && time < word.end + 0.35 ? word.at : -1;
    if (at === litAt) return;
    litAt = at;
    const isFollowed = !away && film.player.store.getState().playing;
    const element = at === -1 ? null : isFollowed ? wordAt(at) : body.querySelector<HTMLElement>(`[data-w="${at}"]`);
    lit?.removeAttribute('data-lit');
    element?.setAttribute('data-lit', '');
    lit = element;
    if (element && isFollowed) showWord(body, element);
  });
  const stopPlaying = film.player.store.subscribe(({ playing }, before) => {
    if (!playing && before.playing) setAway(false);
  });
  const leave = () => film.player.store.getState().playing && setAway(true);
  body.addEventListener('wheel', leave, { passive: true });
  return {
    back() {
      setAway(false);
      if (lit) showWord(body, lit);
    },
    stop() {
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
