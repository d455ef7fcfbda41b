/**
 * Builds the web pages that the render benchmark turns into films, from light to heavy: moving
 * text, text over footage, a blurred pane on top, and 200 filtered and blended spots. One template
 * takes the length, the body and the tweens, and puts a paused GSAP timeline on
 * `window.__timelines` under the same name as the composition id. The body and the tweens belong
 * together, since the tweens find their elements by selector.
 */
const page = (seconds: number, body: string, tweens: string) => `<!doctype html>
<html>
  <head>
    <script src="https://cdn.jsdelivr.net/npm/gsap@3.15.1/dist/gsap.min.js"></script>
    <style>
      body { margin: 0; }
      #film { position: relative; width: 1920px; height: 1080px; overflow: hidden; background: #345; }
      h1 { position: absolute; left: 160px; top: 380px; margin: 0; font: 700 150px sans-serif; color: #fff; text-shadow: 0 8px 24px #0008; }
      h1 span { display: inline-block; white-space: pre; }
      svg { position: absolute; left: 160px; top: 600px; }
      video { position: absolute; inset: 0; width: 100%; height: 100%; object-fit: cover; }
      .spot { position: absolute; width: 160px; height: 160px; border-radius: 40px; background: linear-gradient(#f84, #48f); }
    </style>
  </head>
  <body>
    <div id="film" data-composition-id="film" data-width="1920" data-height="1080" data-start="0" data-duration="${seconds}">${body}</div>
    <script>
      const tl = gsap.timeline({ paused: true });
      ${tweens};
      window.__timelines = { film: tl };
    </script>
  </body>
</html>`;

const title = `<h1>${'Harbour at sunrise'.replaceAll(/./g, '<span>$&</span>')}</h1>
  <svg width="1600" height="200"><path d="M0 100C400 -100 800 300 1600 100" fill="none" stroke="#fc6" stroke-width="8" pathLength="1000" stroke-dasharray="1000"/></svg>`;
/**
 * The title has 18 characters, each in its own span: the last starts at 17 s and takes 3 s, so the
 * movement fills the 20 s. The path counts as 1000 long, so an offset of 1000 hides it and 0 shows
 * it whole.
 */
const titleMoves = `tl.from('h1 span', { y: 120, opacity: 0, rotation: 20, duration: 3, stagger: 1 }, 0).from('path', { strokeDashoffset: 1000, duration: 20, ease: 'none' }, 0)`;
const footage = '<video id="clip" src="clip.mp4" muted data-start="0" data-duration="20" data-track-index="0"></video>';
const glass =
  '<div style="position: absolute; left: 160px; top: 820px; width: 900px; height: 160px; border-radius: 24px; background: #fff3; backdrop-filter: blur(20px)"></div>';

const blends = ['screen', 'multiply', 'overlay', 'difference'];
/**
 * Twenty in a row, ten rows: spot 45 stands at left 460px, top 208px, with a blur of 1px, a hue of
 * 315deg and "multiply".
 */
const spots = Array.from({ length: 200 }, (_, at) => {
  const place = `left: ${(at % 20) * 92}px; top: ${Math.floor(at / 20) * 104}px`;
  return `<div class="spot" style="${place}; filter: blur(${1 + (at % 5)}px) hue-rotate(${at * 7}deg); mix-blend-mode: ${blends[at % 4]}"></div>`;
});

/** Something moves in every frame of each. `share`: of the encoder's own speed, which its render should reach. */
export const renderFilms = [
  { name: 'text', page: page(20, title, titleMoves), share: 0.75 },
  { name: 'text over footage', page: page(20, footage + title, titleMoves), share: 0.6 },
  {
    name: 'footage behind frosted glass',
    page: page(20, footage + title + glass, titleMoves),
    share: 0.5,
  },
  {
    name: '200 filters and blends',
    page: page(20, spots.join(''), `tl.to('.spot', { x: 90, rotation: 180, duration: 20, ease: 'none' }, 0)`),
    share: 0.35,
  },
];

/**
 * The replacements need these exact words in `titleMoves` and change nothing if they are gone. The
 * last letter then starts at 17 × 3.3 = 56.1 s and ends at 59.1 s, while the line is drawn for the
 * whole minute.
 */
export const longFilm = {
  name: 'text, a minute of it',
  page: page(60, title, titleMoves.replace('stagger: 1', 'stagger: 3.3').replace('duration: 20', 'duration: 60')),
};
