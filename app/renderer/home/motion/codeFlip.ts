const FLIPS = 3;
const FLIP_MS = 45;
const SWEEP_MS = 520;
const glyphs = '{}[]<>/=;:+*#01';

/**
 * One picture of a sweep from left to right: each letter that it has passed shows a few signs of code, then itself.
 * `started`: when the sweep has passed a letter. Answers whether all have landed.
 */
function flipLetters(letters: readonly HTMLElement[], started: Map<HTMLElement, number>, sweep: number, now: number) {
  let landed = 0;
  for (const [place, letter] of letters.entries()) {
    const { left, width } = letter.getBoundingClientRect();
    if (!started.has(letter) && left + width / 2 <= sweep) started.set(letter, now);
    const begun = started.get(letter);
    if (begun === undefined) continue;
    const flip = Math.floor((now - begun) / FLIP_MS);
    if (flip >= FLIPS + (place % 2)) {
      if (letter.dataset.state !== 'landed') land(letter);
      landed += 1;
    } else if (letter.dataset.flip !== String(flip)) {
      const code = glyphs[Math.floor(Math.random() * glyphs.length)]!;
      Object.assign(letter.dataset, { state: 'code', flip: String(flip), code });
    }
  }
  return landed === letters.length;
}

function land(letter: HTMLElement) {
  letter.dataset.state = 'landed';
  letter.animate([{ opacity: 0.75, scale: 1.02 }, {}], { duration: 320, easing: 'ease-out' });
}

/** Answers the stop. */
export function playCodeFlip(letters: readonly HTMLElement[], onEnd: () => void): () => void {
  const { left } = letters[0]!.getBoundingClientRect();
  const width = letters.at(-1)!.getBoundingClientRect().right - left;
  const started = new Map<HTMLElement, number>();
  let begun: number | undefined;
  let frame = requestAnimationFrame(function draw(now) {
    begun ??= now;
    const isOver = flipLetters(letters, started, left + (width * (now - begun)) / SWEEP_MS, now);
    if (isOver) onEnd();
    else frame = requestAnimationFrame(draw);
  });
  return () => cancelAnimationFrame(frame);
}
