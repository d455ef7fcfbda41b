/** Plays a film in the page around it. A changed film takes over where the one before it stands. */
import { PLAYED_FILM, type PlayedFilm } from './messages.ts';

interface FilmWindow extends Window {
  __renderReady?: boolean;
  __player?: {
    play: () => void;
    pause: () => void;
    seek: (seconds: number) => Promise<void>;
    getTime: () => number;
    getDuration: () => number;
    isPlaying: () => boolean;
  };
}

const lookEveryMs = 300;
/** A film whose files do not come is shown as it is. */
const longestLoadMs = 10_000;

const find = <Name extends keyof HTMLElementTagNameMap>(name: Name) => document.querySelector(name)!;
const [stage, button, slider, clock, note] = [
  find('main'),
  find('button'),
  find('input'),
  find('output'),
  find('p'),
] as const;
let film: PlayedFilm | undefined;
let shown: HTMLIFrameElement | undefined;
const playerOf = (frame = shown) => (frame?.contentWindow as FilmWindow | null | undefined)?.__player;
const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

function fit() {
  if (!film) return;
  const scale = Math.min(stage.clientWidth / film.width, stage.clientHeight / film.height);
  for (const frame of stage.querySelectorAll('iframe')) {
    frame.width = String(film.width);
    frame.height = String(film.height);
    frame.style.transform = `translate(-50%, -50%) scale(${scale})`;
  }
}

async function open(version: number) {
  const frame = document.createElement('iframe');
  frame.src = `film/index.html?${version}`;
  frame.style.opacity = '0';
  stage.append(frame);
  fit();
  const began = performance.now();
  while (!(frame.contentWindow as FilmWindow).__renderReady && performance.now() - began < longestLoadMs)
    await wait(30);
  const before = playerOf();
  const isPlaying = before?.isPlaying() ?? false;
  await playerOf(frame)?.seek(Math.min(before?.getTime() ?? 0, playerOf(frame)!.getDuration()));
  before?.pause();
  shown?.remove();
  shown = frame;
  frame.style.opacity = '';
  if (isPlaying) playerOf()?.play();
}

async function follow() {
  for (;;) {
    try {
      const news = (await (await fetch(PLAYED_FILM)).json()) as PlayedFilm;
      if (news.version !== film?.version) {
        film = news;
        document.title = news.name;
        await open(news.version);
      }
      note.textContent = news.problems.join('\n');
    } catch {
      note.textContent = 'The preview has ended. Start it again with "vantora preview".';
    }
    await wait(lookEveryMs);
  }
}

function toggle() {
  const player = playerOf();
  if (player?.isPlaying()) player.pause();
  else player?.play();
}

const written = (seconds: number) =>
  `${Math.floor(seconds / 60)}:${(Math.floor((seconds % 60) * 10) / 10).toFixed(1).padStart(4, '0')}`;

function show() {
  requestAnimationFrame(show);
  const player = playerOf();
  if (!player) return;
  const [time, duration] = [player.getTime(), player.getDuration()];
  slider.max = String(duration);
  slider.value = String(time);
  clock.textContent = `${written(time)} / ${written(duration)}`;
  button.textContent = player.isPlaying() ? 'Pause' : 'Play';
}

stage.addEventListener('click', toggle);
button.addEventListener('click', toggle);
slider.addEventListener('input', () => void playerOf()?.seek(slider.valueAsNumber));
addEventListener('keydown', (event) => {
  if (event.key !== ' ' || event.target === button) return;
  event.preventDefault();
  toggle();
});
addEventListener('resize', fit);
show();
void follow();
