import type { ScriptWord } from '@vantora/studio-contracts/words/transcript.ts';
import type { Film } from '../studio/film.ts';

/** Pixels from the top of the view at which a word comes to stand. */
const TOP = 90;

/** Marks the word that is heard, one attribute a frame, and keeps it in sight while the film plays. */
export function followWords(
  film: Film,
  body: HTMLElement,
  words: readonly ScriptWord[],
  tellAway: (away: boolean) => void,
) {
  const heard = words.flatMap((word, at) => (word.cut ? [] : [{ at, start: word.start, end: word.end }]));
  let lit: HTMLElement | null = null;
  let away = false;
  const setAway = (to: boolean) => {
    if (to !== away) tellAway((away = to));
  };

  const stopPlayhead = film.player.playhead.follow((time) => {
    const next = heard.findLastIndex(({ start }) => start <= time + 0.001);
    const word = heard[next];
    const isOn = word !== undefined && time < word.end + 0.35;
    const element = isOn ? body.querySelector<HTMLElement>(`[data-w="${word.at}"]`) : null;
    if (element === lit) return;
    lit?.removeAttribute('data-lit');
    element?.setAttribute('data-lit', '');
    lit = element;
    if (element && !away && film.player.store.getState().playing) showWord(body, element);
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
