import { PAGE_GLOBALS } from '@vantora/core/marks.ts';

/**
 * Steps through a resolved slideshow: each step plays up to the next fragment or the slide's end, and waits there. A
 * page that holds the film in a frame has its own keys and clock, so these are only taken when the film is opened alone.
 */
export const SLIDESHOW_SCRIPT = `(({ slides, sequences }) => {
  const player = window.${PAGE_GLOBALS.player};
  // The page's own stand still with the film.
  const { cancelAnimationFrame, requestAnimationFrame } = window.${PAGE_GLOBALS.runtime};
  // At its very end a scene is gone.
  const stopsOf = (list) => list.flatMap((slide) => {
    const last = Math.max(slide.start, slide.end - 1 / 30);
    return [...slide.fragments.filter((time) => time < last), last].map((time) => ({ slide, time }));
  });
  // The main line, and above it the sequences that hotspots have led into.
  const ways = [{ stops: stopsOf(slides), at: 0 }];
  const here = () => ways.at(-1).stops[ways.at(-1).at];
  let frame;

  const rest = () => (cancelAnimationFrame(frame), player.pause(), player.seek(here().time));
  const watch = () => (player.getTime() >= here().time - 1 / 60 ? rest() : (frame = requestAnimationFrame(watch)));
  const playFrom = (time) => (cancelAnimationFrame(frame), player.seek(time), player.play(), watch());
  const leave = () => ways.length > 1 && ways.pop() && rest();

  function next() {
    const [way, from] = [ways.at(-1), here()];
    if (player.isPlaying()) return rest();
    if (way.at + 1 === way.stops.length) return leave();
    way.at++;
    playFrom(here().slide === from.slide ? from.time : here().slide.start);
  }
  function previous() {
    if (ways.at(-1).at === 0) return leave();
    ways.at(-1).at--;
    rest();
  }
  function enter(sequence) {
    const stops = stopsOf(sequences[sequence]?.slides ?? []);
    if (!stops.length) return;
    ways.push({ stops, at: 0 });
    playFrom(here().slide.start);
  }

  function present() {
    if (!window.${PAGE_GLOBALS.playerReady}) return requestAnimationFrame(present);
    const keys = { ArrowRight: next, ArrowDown: next, PageDown: next, ' ': next, ArrowLeft: previous, ArrowUp: previous, PageUp: previous, Escape: leave };
    addEventListener('keydown', (event) => {
      if (!keys[event.key] || event.target.closest?.('input, textarea, [contenteditable]')) return;
      event.preventDefault();
      keys[event.key]();
    });
    addEventListener('click', ({ target }) => {
      const hotspot = here().slide.hotspots.find(({ id }) => target.closest('#' + CSS.escape(id)));
      if (hotspot) enter(hotspot.target);
      else if (!target.closest('a, button, input, textarea, select')) next();
    });
    const { width = 1920, height = 1080 } = document.querySelector('[data-composition-id]').dataset;
    const fit = () => {
      const scale = Math.min(innerWidth / width, innerHeight / height);
      const [left, top] = [(innerWidth - width * scale) / 2, (innerHeight - height * scale) / 2];
      Object.assign(document.body.style, { width: width + 'px', height: height + 'px', margin: 0, transformOrigin: '0 0', transform: 'translate(' + left + 'px,' + top + 'px) scale(' + scale + ')' });
    };
    Object.assign(document.documentElement.style, { width: '100%', height: '100%', overflow: 'hidden', background: '#000' });
    addEventListener('resize', fit);
    fit();
    playFrom(here().slide.start);
  }
  if (window.parent === window) present();
})`;
