/** Each family is one file that holds all its weights. */
export const filmFonts = { archivo: 'archivo-latin-wdth-normal', 'red-hat-mono': 'red-hat-mono-latin-wght-normal' };

/**
 * Display and Text are two names for one Archivo file, and each weight gets a rule of its own that
 * points at it. The third entry goes into the address and is a key of filmFonts, not a value:
 * archivo gives /whats-new/fonts/archivo.woff2. The stretch range has to take in the 116% that the
 * headings ask for.
 */
const faces = [
  ['Display', 700, 'archivo'],
  ['Text', 400, 'archivo'],
  ['Text', 500, 'archivo'],
  ['Text', 700, 'archivo'],
  ['Mono', 400, 'red-hat-mono'],
].map(
  ([family, weight, file]) =>
    `@font-face { font-family: ${family}; font-weight: ${weight}; font-stretch: 62% 125%; font-display: block; src: url("/whats-new/fonts/${file}.woff2"); }`,
);

/**
 * The slides lie on top of each other on a stage of 1920 by 1080, and the timeline decides by
 * opacity which one shows. With media, the right padding leaves 1920 - 120 - 1240 = 560 px for
 * words, which end at 680, before the card begins at 740. The media sits 20 px inside the card on
 * every side, so both must be moved and resized together.
 */
export const filmStyle = `${faces.join('\n')}
* { box-sizing: border-box; margin: 0; }
#root { position: relative; width: 1920px; height: 1080px; overflow: hidden; background: #0e1312; color: #eef3f0; font: 400 40px/1.35 Text, sans-serif; }
#glow { position: absolute; inset: -20%; background: radial-gradient(40% 45% at 68% 62%, #3ddc9730, transparent); }
#closing { position: absolute; inset: 0; background: #0e1312; opacity: 0; }
#kicker { position: absolute; left: 120px; top: 84px; }
#progress { position: absolute; right: 120px; top: 102px; display: flex; gap: 22px; }
#progress i { width: 14px; height: 14px; rotate: 45deg; background: #eef3f0; opacity: 0.2; }
.slide, .swrap { position: absolute; inset: 0; }
.swrap { display: flex; flex-direction: column; justify-content: center; align-items: flex-start; gap: 36px; padding: 160px 120px 120px; }
.with-media { padding-right: 1240px; }
#outro .swrap { align-items: center; }
h1, h2 { font: 700 104px/1.04 Display, sans-serif; font-stretch: 116%; letter-spacing: -0.02em; max-width: 1500px; }
h1 { font-size: 190px; }
.with-media h2 { font-size: 68px; }
.whole { white-space: nowrap; }
.chip { display: inline-flex; align-items: center; gap: 14px; padding: 10px 22px; border-radius: 99px; background: #ffffff14; font: 400 24px/1.3 Mono, monospace; letter-spacing: 0.08em; }
.new { background: #3ddc97; color: #07150f; }
.glass { border-radius: 28px; background: #ffffff0d; box-shadow: inset 0 0 0 1px #ffffff1f; }
.lead, .beside { display: flex; flex-direction: column; align-items: flex-start; gap: 24px; color: #b9c6c0; }
.lead { max-width: 1300px; padding: 40px 48px; }
.beside { font-size: 34px; }
.card { position: absolute; left: 740px; top: 250px; width: 1060px; height: 614px; }
.media { position: absolute; left: 760px; top: 270px; width: 1020px; height: 574px; border-radius: 14px; overflow: hidden; }
.media > div, .media img, .media video { position: absolute; inset: 0; width: 100%; height: 100%; object-fit: cover; }
.before { clip-path: inset(0 0 0 0%); }
.label { position: absolute; left: 24px; bottom: 24px; background: #0e1312cc; }`;

/**
 * Source text of a function that the page calls with its moments. Names are joined with +, because
 * a placeholder would be filled in when this module loads. The stops are the start of each scene
 * and then of the outro: two scenes of 4 seconds give [2, 6, 10], so scene 0 fades from 5.75 to 6.
 * Entrances animate the children and fades the wrapper, so the two do not contend for one opacity.
 * The timeline stays paused and is handed over as main, the composition id of the root.
 */
export const filmTimeline = `({ seconds, stops, media, wipes }) => {
  const tl = gsap.timeline({ paused: true });
  const rise = (target, at) => tl.from(target, { y: 44, opacity: 0, duration: 0.6, stagger: 0.09, ease: 'power3.out' }, at);
  tl.to('#glow', { xPercent: -14, yPercent: -6, duration: seconds, ease: 'none' }, 0);
  rise('#title .swrap > *', 0);
  tl.to('#title .swrap', { opacity: 0, duration: 0.25 }, stops[0] - 0.25);
  stops.slice(0, -1).forEach((start, at) => {
    rise('#w-' + at + ' > :not(.media, .card)', start);
    if (media.includes(at)) tl.from('#w-' + at + ' > :is(.media, .card)', { x: 70, opacity: 0, duration: 0.7, ease: 'power3.out' }, start);
    tl.to('#dot-' + at, { opacity: 1, backgroundColor: '#3ddc97', duration: 0.3 }, start);
    tl.to('#w-' + at, { opacity: 0, duration: 0.25 }, stops[at + 1] - 0.25);
  });
  for (const [at, start] of wipes) tl.to('#w-' + at + ' .before', { clipPath: 'inset(0 0 0 100%)', duration: 0.8, ease: 'power2.inOut' }, start);
  rise('#outro .swrap > *', stops.at(-1));
  tl.to('#closing', { opacity: 1, duration: 0.4 }, seconds - 0.4);
  (window.__timelines ??= {}).main = tl;
}`;
