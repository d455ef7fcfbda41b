/*
 * Turns a list of news into one HTML page: a title, up to eight scenes and an outro on a single
 * clock. The scenes first get their starts and lengths, and both the markup and the script's
 * moments are drawn from that result, so that attributes and animation agree. A scene's index ties
 * the parts together, since it stands in the ids that the timeline looks up. The timeline is
 * registered before the runtime's script is loaded, so the order of the scripts matters.
 */
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { filmStyle, filmTimeline } from './whatsNewFilm.data.ts';

interface WhatsNewScene {
  headline: string;
  line?: string;
  /** Shown with the news, but not new itself. */
  existing?: boolean;
  seconds?: Seconds;
  /** Addresses of a picture or of a screen recording, and of how it was before. */
  image?: string;
  /**
   * Wins over the picture where both are given.
   */
  capture?: string;
  /**
   * Counts only where there is also a picture or recording of how it is now.
   */
  beforeImage?: string;
  beforeCapture?: string;
}

export interface WhatsNewFilm {
  version?: string;
  scenes: WhatsNewScene[];
}

/**
 * Scenes beyond these are dropped without a word.
 */
const MAX_SCENES = 8;
const TITLE_SECONDS = 2;
const SCENE_SECONDS = 4;
const OUTRO_SECONDS = 2;

type Laid = WhatsNewScene & { start: Seconds; seconds: Seconds; hasMedia: boolean; wipeAt?: Seconds };

const escaped = (text: string) => text.replaceAll(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`);
/**
 * Keeps a word with a hyphen on one line. Escaping comes first, or the span itself would be
 * escaped; the entities it makes hold no hyphen.
 */
const unbroken = (text: string) => escaped(text).replaceAll(/\S*-\S*/g, '<span class="whole">$&</span>');
const during = (start: Seconds, seconds: Seconds, track = 1) =>
  `data-start="${start}" data-duration="${seconds}" data-track-index="${track}"`;

function layOut(scenes: readonly WhatsNewScene[]): { laid: Laid[]; outroAt: Seconds } {
  let next = TITLE_SECONDS;
  const laid = scenes.slice(0, MAX_SCENES).map((scene) => {
    // A length of 1 becomes 3 and one of 20 becomes 10; a missing one or NaN gives 4.
    const seconds = Number.isFinite(scene.seconds) ? Math.min(10, Math.max(3, scene.seconds!)) : SCENE_SECONDS;
    const start = next;
    next += seconds;
    const hasMedia = Boolean(scene.image || scene.capture);
    const wipes = hasMedia && Boolean(scene.beforeImage || scene.beforeCapture);
    // Halfway, but at least 1.6 seconds in: a scene of 3 seconds that starts at 2 wipes at 3.6,
    // one of 4 seconds at 4.
    return { ...scene, start, seconds, hasMedia, ...(wipes && { wipeAt: start + Math.max(1.6, seconds / 2) }) };
  });
  return { laid, outroAt: next };
}

function media({ start, seconds, image, capture, beforeImage, beforeCapture, wipeAt }: Laid, at: number): string {
  // Only a recording carries times. Both sides may play at once, so each has a track of its own,
  // apart from track 1 of the slides.
  const shown = (side: string, track: number, picture?: string, recording?: string) =>
    recording
      ? `<video id="${side}-${at}" src="${escaped(recording)}" muted playsinline ${during(start, seconds, track)}></video>`
      : `<img id="${side}-${at}" src="${escaped(picture ?? '')}" alt="">`;
  const label = (words: string) => (wipeAt === undefined ? '' : `<span class="chip label">${words}</span>`);
  const before =
    wipeAt === undefined
      ? ''
      : `<div class="before">${shown('was', 3, beforeImage, beforeCapture)}${label('BEFORE')}</div>`;
  // The earlier state comes last, so that it covers the newer one until the wipe cuts it away from
  // the left.
  return `<div class="media"><div>${shown('now', 2, image, capture)}${label('NOW')}</div>${before}</div>`;
}

function slide(scene: Laid, at: number): string {
  const { start, seconds, headline, line, existing, hasMedia } = scene;
  // Stays empty for a scene that is not new and has no line, and then no box is drawn around it.
  const words = (line ? `<p>${unbroken(line)}</p>` : '') + (existing ? '' : '<span class="chip new">NEW</span>');
  return `<div id="s-${at}" class="slide clip" ${during(start, seconds)}>
  <div id="w-${at}" class="swrap${hasMedia ? ' with-media' : ''}">
    ${hasMedia ? '<div class="card glass"></div>' : ''}
    <span class="chip">${String(at + 1).padStart(2, '0')}</span>
    <h2>${unbroken(headline)}</h2>
    ${words && `<div class="${hasMedia ? 'beside' : 'lead glass'}">${words}</div>`}
    ${hasMedia ? media(scene, at) : ''}
  </div>
</div>`;
}

/** What is new in a build, as a film that the app's own player shows. */
export function whatsNewFilmHtml({ version, scenes }: WhatsNewFilm, runtimeUrl: string): string {
  const { laid, outroAt } = layOut(scenes);
  const seconds = outroAt + OUTRO_SECONDS;
  // Only numbers go in here, so the JSON can stand in the script without escaping.
  const moments = {
    seconds,
    stops: [...laid.map(({ start }) => start), outroAt],
    media: laid.flatMap(({ hasMedia }, at) => (hasMedia ? [at] : [])),
    wipes: laid.flatMap(({ wipeAt }, at) => (wipeAt === undefined ? [] : [[at, wipeAt]])),
  };
  const mark = (size: number) => `<img src="/install-film/icon.png" width="${size}" height="${size}" alt="">`;
  return `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<script src="/whats-new/gsap.min.js"></script>
<style>${filmStyle}</style>
</head>
<body>
<div id="root" data-composition-id="main" data-start="0" data-duration="${seconds}" data-width="1920" data-height="1080">
<div id="glow" class="clip" ${during(0, seconds, 0)}></div>
<div id="kicker" class="chip">${mark(26)}VANTORA DESKTOP</div>
<div id="progress">${laid.map((_, at) => `<i id="dot-${at}"></i>`).join('')}</div>
<div id="title" class="slide clip" ${during(0, TITLE_SECONDS)}>
  <div class="swrap">${version ? `<span class="chip">${escaped(version)}</span>` : ''}<h1>What’s new</h1></div>
</div>
${laid.map(slide).join('\n')}
<div id="outro" class="slide clip" ${during(outroAt, OUTRO_SECONDS)}>
  <div class="swrap">${mark(140)}<h2>Go make something.</h2></div>
</div>
<div id="closing" class="clip" ${during(seconds - 0.4, 0.4, 4)}></div>
</div>
<script>(${filmTimeline})(${JSON.stringify(moments)});</script>
<script src="${escaped(runtimeUrl)}"></script>
</body>
</html>
`;
}
