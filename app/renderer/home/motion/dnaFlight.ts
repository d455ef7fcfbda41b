/**
 * Lessons appear in their places, fly to the quote on the card's front and vanish there, while the
 * quotes fade in and out in time with them. Both sets share one cycle length and one stagger,
 * which keeps them in step over endless rounds.
 */
const CYCLE_MS = 9000;
const STAGGER_MS = 900;

/** Lessons of a Creative DNA card fly into its quote, for ever. The caller cancels what it is answered. */
export function flyLessons(card: HTMLElement): Animation[] {
  // The flights need a target and something to fly; lacking either, the answer is an empty list,
  // which is harmless to cancel.
  const front = card.querySelector<HTMLElement>('[data-side=front] [data-dna-quote]');
  const lessons = [...card.querySelectorAll<HTMLElement>('[data-dna-lesson]')];
  if (!front || lessons.length === 0) return [];
  const to = front.getBoundingClientRect();
  // The easing is put on the keyframes, so it shapes each stretch between two of them and not the
  // cycle as a whole. The backwards fill holds the first frame while a later place waits for its
  // delay.
  const play = (element: HTMLElement, place: number, frames: Keyframe[], easing: string) =>
    element.animate(
      frames.map((frame) => ({ easing, ...frame })),
      { duration: CYCLE_MS, delay: place * STAGGER_MS, iterations: Infinity, fill: 'backwards' },
    );

  const flights = lessons.map((lesson, place) => {
    const from = lesson.getBoundingClientRect();
    const there = { opacity: 1, translate: '0 0', scale: 1 };
    const gone = { opacity: 0, translate: `${to.left - from.left}px ${to.top - from.top}px`, scale: 0.4 };
    const frames = [
      { offset: 0, opacity: 0, translate: '0 14px', scale: 0.96 },
      { offset: 0.05, ...there },
      { offset: 0.13, ...there },
      { offset: 0.2, ...gone },
      { offset: 1, ...gone },
    ];
    // Scaling from the top left corner makes that corner land on the quote's corner, since `gone`
    // is the distance between the two.
    lesson.style.transformOrigin = '0 0';
    return play(lesson, place, frames, 'cubic-bezier(0.45, 0, 0.2, 1)');
  });
  // The first lesson lands at 0.2 of 9000 ms, which is 1800 ms. The first quote fades in around
  // that moment, from 1620 to 1980 ms, and is gone by 3870 ms.
  const quotes = [...card.querySelectorAll<HTMLElement>('[data-dna-quote]')].map((quote, place) => {
    const [below, there, above] = [
      { opacity: 0, translate: '0 4px' },
      { opacity: 1, translate: '0 0' },
      { opacity: 0, translate: '0 -4px' },
    ];
    const frames = [
      { offset: 0, ...below },
      { offset: 0.18, ...below },
      { offset: 0.22, ...there },
      { offset: 0.41, ...there },
      { offset: 0.43, ...above },
      { offset: 1, ...above },
    ];
    return play(quote, place, frames, 'linear');
  });
  return [...flights, ...quotes];
}
