/** Does what the request of a lesson asks for, as a good agent would, in the page that the lesson began with. */
import { readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';

/**
 * From the text of a page to the text of the solved one. Most work by plain replacement, so a
 * passage that isn't found leaves that part as it was, without an error.
 */
type Solve = (page: string) => string;

/**
 * The path goes out from this module, so it doesn't matter where the process was started. A name
 * without a folder throws.
 */
const starter = (name: string) =>
  readFileSync(
    fileURLToPath(new URL(`../../app/resources/lessons/starters/${name}/index.html`, import.meta.url)),
    'utf8',
  );

/**
 * Takes the next stage from the starters instead of editing: a page with `// Timing` gets `-l3`,
 * any other gets `-l2`. Nothing of the page itself is carried over, so changes made to it are
 * lost.
 */
const nextLayer =
  (shot: string): Solve =>
  (page) =>
    starter(`${shot}-l${page.includes('// Timing') ? 3 : 2}`);

/**
 * Each pair replaces only the first place where `before` stands, and a later pair sees what the
 * earlier ones wrote. `after` is a replacement text, so a dollar sign in it can have a special
 * meaning.
 */
const say =
  (...words: [before: string, after: string][]): Solve =>
  (page) =>
    words.reduce((text, [before, after]) => text.replace(before, after), page);

/**
 * Sets every length of 10 or 30 in the page, not only that of the root. Other lengths stay, so a
 * starter of 15 seconds would keep its own. The film builders below call it first, before they put
 * in elements with lengths of their own.
 */
const lasts = (seconds: number): Solve => {
  const length = `data-duration="${seconds}"`;
  return (page) => page.replaceAll(/data-duration="(?:10|30)"/g, length);
};

/** A film where there was none. */
const ownFilm =
  (seconds: number): Solve =>
  (page) =>
    lasts(seconds)(page)
      .replace(
        /(<div id="root"[^>]*>)/,
        `$1
      <h1 id="place" style="position: absolute; left: 160px; top: 400px; margin: 0; font-size: 140px">The bakery on Mill Lane</h1>
      <p id="hours" style="position: absolute; left: 166px; top: 590px; margin: 0; font-size: 52px">Open from six, for those who are up</p>`,
      )
      .replace(
        'gsap.timeline({ paused: true });',
        `$&
      tl.from("#hours", { y: 30, autoAlpha: 0, duration: 0.6, ease: "power2.out" }, 1);`,
      );

/** Three pictures with nothing but a line each, and hard cuts between them. */
const threeShots =
  (seconds: number, ...shots: [start: number, end: number, pixels: number, words: string][]): Solve =>
  (page) =>
    lasts(seconds)(page).replace(
      /(<div id="root"[^>]*>)/,
      `$1${shots
        .map(
          ([start, end, pixels, words], at) => `
      <h1 id="shot-${at + 1}" data-start="${start}" data-duration="${end - start}" data-track-index="0" style="position: absolute; left: 120px; right: 120px; top: ${540 - pixels / 2}px; margin: 0; text-align: center; font-size: ${pixels}px; line-height: 1">${words}</h1>`,
        )
        .join('')}`,
    );

/**
 * The logo comes in with a small overshoot and leaves in 0.4 s instead of 0.5. The first pattern
 * wants exactly this scale, opacity and length before the ease; only the ease itself may differ,
 * which is why one solution serves three lessons.
 */
const calmSting: Solve = (page) =>
  page
    .replace(/(scale: 1, autoAlpha: 1, duration: 0\.6, ease: )"[^"]+"/, '$1"back.out(1.4)"')
    .replace(/duration: 0\.5, ease: "[^"]+"/, 'duration: 0.4, ease: "power2.in"');

/**
 * The dot doesn't cross a line break, so id and volume must stand on one line in this order. A
 * volume other than 1 is left alone.
 */
const quietMusic: Solve = (page) => page.replace(/(id="music".*?)data-volume="1"/, '$1data-volume="0.2"');

/** Three scenes of so many seconds, in place of five each. */
const threeFiveFour: Solve = (page) =>
  page
    .replace('data-duration="15"', 'data-duration="12"')
    .replace(/(id="scene-1".*?)data-duration="5"/, '$1data-duration="3"')
    .replace(/(id="scene-3".*?)data-start="10" data-duration="5"/, '$1data-start="8" data-duration="4"')
    .replaceAll(/data-start="5"/g, 'data-start="3"')
    .replaceAll(/\}, (5|10)\);/g, (_, at: string) => `}, ${Number(at) - 2});`);

/** A recording that the person has brought. */
const withClip: Solve = (page) =>
  page.replace(
    /(<div id="root"[^>]*>)/,
    `$1
      <video id="clip" data-start="0" data-duration="20" data-track-index="0" src="assets/clip.mp4" style="width: 100%; height: 100%; object-fit: cover"></video>`,
  );

/**
 * The kicks of `playKicks`, rounded to hundredths: 0.952 becomes 0.95 and 8.572 becomes 8.57. The
 * place in the list counts from 0 and the words from 1, so the first time goes to `#w1`. If the
 * music moves, these have to move with it.
 */
const kicks = [0.95, 2.86, 4.76, 6.67, 8.57];

/**
 * By the lesson's id. The entries hold on to exact text of the starters, so a starter that is
 * reworded needs its entry changed too. For `path-1.2-timing` the scenes last 3 + 5 + 4 = 12
 * seconds, and what began at 5 and 10 begins at 3 and 8. For `path-1.4b-make-it-concrete` the
 * three lines come in at 0.5, 1.5 and 2.5, each half a second before its own number.
 */
const solved: Record<string, Solve> = {
  'path-0.1-the-brief': say(['Your headline here', 'Launch day, in one line']),
  'path-0.1b-fix-the-one-liner': (page) =>
    lasts(8)(
      say(
        ['Your headline here', 'Your first film by lunch'],
        ['Your tagline goes here', 'One line is all it needs.'],
      )(page),
    ),
  'path-0.1c-your-own-brief': ownFilm(10),
  'path-0.2-review-and-correct': say(['Download free', 'Free for a month']),
  'path-0.2b-fix-two-things': say(['Download now', 'Download free']),
  'path-0.2c-correct-your-own': ownFilm(12),
  'path-1.0-glossary': say(['"power2.out" }, 1.3);', '"power2.out" }, 0.9);'], ['}, 3.4);', '}, 1.1);']),
  'path-1.1-look-and-stills': say(['font-size: 112px', 'font-size: 132px']),
  'path-1.1b-hook-look-and-stills': threeShots(
    4,
    [0, 2, 84, 'One line becomes your launch'],
    [2, 3, 84, 'with Raduz'],
    [3, 4, 400, 'Raduz'],
  ),
  'path-1.1-logo-quick-win': calmSting,
  'path-1.1b-fix-the-sting': calmSting,
  'path-1.1c-your-own-sting': calmSting,
  'path-1.2-timing': threeFiveFour,
  'path-1.2c-your-own-footage': withClip,
  'path-1.3-sound': (page) =>
    quietMusic(page).replace(
      '<audio id="voice"',
      '<p id="captions">Rent day again? Raduz keeps an eye on it, and tells you three days before.</p>\n$&',
    ),
  'path-1.3b-fix-the-mix': quietMusic,
  'path-1.3c-your-own-sound': (page) => withClip(quietMusic(page)),
  'path-1.4-name-the-scene': say(['Meet Raduz Velk', 'Rent, sorted']),
  'path-1.4b-fix-the-word': (page) =>
    kicks.reduce(
      (text, at, word) => text.replace(new RegExp(String.raw`("#w${word + 1}",.*\}, )[\d.]+\);`), `$1${at});`),
      page,
    ),
  'path-1.4c-your-own-words': say(['#w5 { color: #6c5ce7; }', '#w5 { color: #6c5ce7; font-size: 1.3em; }']),
  'path-1.4b-make-it-concrete': (page) =>
    page
      .replace(/linear-gradient\([^;]*\);/, '#14122b;')
      .replace(/#l1 \{[^}]*\}/, '#l1 { top: 230px; color: #6c5ce7; }')
      .replaceAll(/(#l[23] \{ top: \d+px; color: )#\w+/g, '$1#f4f4f5')
      .replaceAll(
        /tl\.from\("#l(\d)".*/g,
        (_, line: string) =>
          `tl.from("#l${line}", { y: 30, autoAlpha: 0, duration: 0.6, ease: "power2.out" }, ${Number(line) - 0.5});`,
      ),
  'path-1.4c-your-own-scene': ownFilm(8),
  'path-1.4-motion-and-finish': (page) =>
    say(['}, 4.5);', '}, 6);'])(page)
      .replaceAll('data-duration="4.5"', 'data-duration="6"')
      .replaceAll('data-duration="4.17"', 'data-duration="5.67"'),
  'path-1.4b-hook-motion': say([
    'scale: 1, duration: 0.58, ease: "none"',
    'scale: 1, duration: 0.58, ease: "power2.out"',
  ]),
  'path-elective-shot-list': threeShots(
    9,
    [0, 3, 120, 'Six in the morning'],
    [3, 6, 120, 'The first bread is out'],
    [6, 9, 120, 'Come while it is warm'],
  ),
  'path-cert-capstone': ownFilm(15),
  // In two requests, one upon the other.
  'path-1.5-layer-a-shot': nextLayer('layer-hook'),
  'path-1.3-camera-and-transitions': nextLayer('layer-raduz'),
};

/**
 * An id without an entry gives the page back unchanged, so a caller can't tell it from a solution
 * that found nothing to replace. A lesson in two requests is solved by calling this again with the
 * page from the first call.
 */
export function solveLesson(id: string, page: string): string {
  return solved[id]?.(page) ?? page;
}
