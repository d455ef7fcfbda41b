/*
 * Puts a player behind a custom element, so that a film is driven through attributes, properties
 * and events. Coming into the page attaches the player to the container in the shadow root,
 * subscribes to its store, applies the settings and then loads the source. From there on, store
 * changes fit the film and set the loading marks, while attribute changes are sorted into
 * redrawing the chrome, applying one setting or loading anew. What was started on connecting is
 * kept as stops, and leaving the page runs them.
 */
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import type { ComponentPropsWithRef } from 'react';
import { addressWithOptions, pageWithOptions, type FilmSource } from './filmSource.ts';
import { createPlayer, type Player } from './player.ts';
import { tellAsEvents } from './playerEvents.ts';
import { ALL_PAINTED_EVENT, PLAYER_TAG } from './playerMarks.ts';
import { playSoundTrack } from './soundTrack.ts';
import { followWaits } from './waits.ts';

const SHADOW = `<style>
  :host { display: block; position: relative; overflow: hidden }
  .vnap-container { position: absolute; top: 50%; left: 50%; translate: -50% -50% }
  /* Scaled down, Chromium fills frosted glass with mirrored pieces of what lies behind it. A film that stands in space and
     has a filter is drawn in its own size first. Others are sharper without. */
  .vnap-whole { transform: perspective(100000px) rotateX(0.001deg); filter: opacity(1) }
  .vnap-poster { position: absolute; inset: 0; width: 100%; height: 100%; object-fit: contain }
</style><div class="vnap-container"></div><slot></slot>`;

/** Another value of one of these is another film, which begins at its start. */
const FILM = ['src', 'srcdoc'];
/** The others load the same film anew, at the same moment. */
const SOURCE = [...FILM, 'version', 'runtime-src', 'shader-capture-scale', 'shader-loading'];
const CHROME = ['controls', 'audio-locked', 'speed-presets', 'assets-loading-ui'];
const SETTINGS = ['muted', 'loop', 'poster', 'audio-src', 'slow-heartbeat', 'slideshow'];

/**
 * Plays one composition, in its sealed frame, or one video file, fitted into its box. Its face is that of a media element;
 * whoever needs more hands it a `player` of their own before it comes into the page.
 */
export class PlayerElement extends HTMLElement {
  static observedAttributes = [...SOURCE, ...CHROME, ...SETTINGS];

  /**
   * Made at the first read, so one that is handed over earlier is used instead. Connecting reads
   * it, and the subscriptions stay with the player found then.
   */
  #player: Player | undefined;
  readonly #film: HTMLElement;
  /**
   * Filled only while the element is in the page; `attributeChangedCallback` takes an empty list
   * to mean that it is not.
   */
  #stops: (() => void)[] = [];
  #stopSound: (() => void) | undefined;
  #chrome: { draw: () => void; remove: () => void } | undefined;
  #isLoadDue = false;
  #scaleDue: number | undefined;
  #hasWarnedOfSize = false;

  constructor() {
    super();
    const shadow = this.attachShadow({ mode: 'open' });
    shadow.innerHTML = SHADOW;
    this.#film = shadow.querySelector('div')!;
  }

  get player(): Player {
    return (this.#player ??= createPlayer());
  }
  set player(player: Player) {
    this.#player = player;
  }

  get #state() {
    return this.player.store.getState();
  }
  get duration(): Seconds {
    return this.#state.duration;
  }
  get currentTime(): Seconds {
    return this.player.playhead.time();
  }
  /**
   * Also false while a started film still waits for its files, since `playing` is what was asked
   * for.
   */
  get paused(): boolean {
    return !this.#state.playing;
  }
  get painted(): boolean {
    return this.#state.at === 'painted';
  }
  get muted(): boolean {
    return this.#state.muted;
  }
  set muted(muted: boolean) {
    this.player.setMuted(muted);
  }
  get volume(): number {
    return this.#state.volume;
  }
  /**
   * Out of range values are clamped: 1.4 becomes 1 and -0.2 becomes 0.
   */
  set volume(volume: number) {
    this.player.setVolume(Math.min(1, Math.max(0, volume)));
  }
  get playbackRate(): number {
    return this.#state.rate;
  }
  /**
   * Zero, negative numbers and NaN are dropped, and the rate before them stays.
   */
  set playbackRate(rate: number) {
    if (rate > 0) this.player.setRate(rate);
  }
  get loop(): boolean {
    return this.#state.loop;
  }
  set loop(loop: boolean) {
    this.player.setLoop(loop);
  }

  play(): void {
    this.player.play();
  }
  pause(): void {
    this.player.pause();
  }
  seek(time: Seconds, options?: { keepPlaying?: boolean }): void {
    this.player.seek(time, options);
  }
  setRuntimeData(channel: string, value: unknown): Promise<void> {
    return this.player.setRuntimeData(channel, value);
  }
  clearRuntimeData(channel: string): Promise<void> {
    return this.player.clearRuntimeData(channel);
  }

  connectedCallback(): void {
    const { player } = this;
    const sizes = new ResizeObserver(() => this.#scale());
    sizes.observe(this);
    this.#stops = [
      player.attach(this.#film),
      () => sizes.disconnect(),
      tellAsEvents(player, (type, detail) => this.#dispatch(type, detail)),
      player.store.subscribe((now, before) => {
        // A new stage counts too: it sends the display scale again, and the warning about a zero
        // size can only come once the film is painted.
        if (now.size !== before.size || now.at !== before.at) this.#fit();
        if (now.playing && now.at === 'painted') this.#showPoster(null);
        this.toggleAttribute('assets-loading', now.at === 'loading' || now.at === 'ready');
      }),
      followWaits(player, (wait) => this.toggleAttribute('buffering', wait === 'buffering')),
    ];
    // Changes before this moment were ignored, so what is set is caught up on here, ahead of the
    // load. An absent attribute is passed over and leaves the player's own value alone.
    for (const name of SETTINGS) if (this.hasAttribute(name)) this.#apply(name);
    this.#load();
    void this.#drawChrome();
  }

  disconnectedCallback(): void {
    // `splice(0)` empties the list as it hands out the stops, so a later connection starts from
    // nothing.
    for (const stop of this.#stops.splice(0)) stop();
    this.#stopSound?.();
    this.#chrome?.remove();
    this.#stopSound = this.#chrome = undefined;
  }

  attributeChangedCallback(name: string, before: string | null, now: string | null): void {
    if (this.#stops.length === 0 || before === now) return;
    // Going from one `src` to another cues at once, before the queued load. A first `src` or a new
    // `version` does not, which keeps the moment.
    if (FILM.includes(name) && before !== null) this.player.cue();
    if (CHROME.includes(name)) void this.#drawChrome();
    else if (SETTINGS.includes(name)) this.#apply(name);
    else if (!this.#isLoadDue) {
      // Several that change together are one load.
      this.#isLoadDue = true;
      // The attributes are read when the load runs, so it sees the last value of each.
      queueMicrotask(() => this.#load());
    }
  }

  /**
   * Presence alone turns a switch on: `muted="false"` mutes. The last branch is for `audio-src`,
   * and a name added to `SETTINGS` without a branch of its own would end up there.
   */
  #apply(name: string) {
    const value = this.getAttribute(name);
    if (name === 'muted' || name === 'loop') this[name] = value !== null;
    else if (name === 'poster') this.#showPoster(value);
    else if (name === 'slow-heartbeat') this.player.setInBackground(value !== null);
    else if (name === 'slideshow') this.player.setSlideshow(value !== null);
    else {
      this.#stopSound?.();
      this.#stopSound = value ? playSoundTrack(this.player, value) : undefined;
    }
  }

  #load() {
    this.#isLoadDue = false;
    const options = { scale: this.getAttribute('shader-capture-scale'), loading: this.getAttribute('shader-loading') };
    const [src, html] = [this.getAttribute('src'), this.getAttribute('srcdoc')];
    // `src` wins over `srcdoc`, and `runtime-src` counts only with the latter. With neither,
    // nothing is loaded.
    const source: FilmSource | null = src
      ? addressWithOptions(src, options)
      : html && { html: pageWithOptions(html, options, this.getAttribute('runtime-src')) };
    // The queued call may run after the element has left the page.
    if (source && this.isConnected) this.player.load(source);
  }

  /** The room for it is asked for with the next picture: here, the page would be laid out half made. */
  #fit() {
    const { width, height } = this.#state.size;
    Object.assign(this.#film.style, { width: `${width}px`, height: `${height}px` });
    this.#scaleDue ??= requestAnimationFrame(() => this.#scale());
  }

  /**
   * Runs from the resize observer or from the frame that `#fit` has asked for; whichever is first
   * cancels the pending one. A 1920 × 1080 film in a box of 960 × 600 gets min(0.5, 0.56) = 0.5
   * and is drawn at 960 × 540.
   */
  #scale() {
    if (this.#scaleDue !== undefined) cancelAnimationFrame(this.#scaleDue);
    this.#scaleDue = undefined;
    const { hasGlass, size } = this.#state;
    const scale = Math.min(this.clientWidth / size.width, this.clientHeight / size.height);
    // Written this way round to catch NaN as well as 0.
    if (!(scale > 0)) return this.#warnOfSize();
    this.#film.style.scale = String(scale);
    this.#film.classList.toggle('vnap-whole', hasGlass && scale < 1);
    // The frame is told device pixels: 0.5 on a screen with a ratio of 2 is sent as 1.
    this.player.link()?.send('set-display-scale', { scale: scale * devicePixelRatio });
  }

  #warnOfSize() {
    if (this.#hasWarnedOfSize || !this.painted) return;
    this.#hasWarnedOfSize = true;
    const { width: compositionWidth, height: compositionHeight } = this.#state.size;
    const { offsetWidth, offsetHeight } = this;
    // The address of a film holds its token.
    const src = this.getAttribute('src')?.replace(/\/~[\w-]+/, '');
    const facts = { src, offsetWidth, offsetHeight, compositionWidth, compositionHeight };
    console.warn('[vantora-player] rescale no-op after ready: zero-size player element', facts);
  }

  #showPoster(src: string | null) {
    // Removing first keeps it to one poster; null only removes. The new one follows the container
    // and so lies over the film.
    this.shadowRoot!.querySelector('.vnap-poster')?.remove();
    if (src) this.#film.after(Object.assign(new Image(), { src, alt: '', className: 'vnap-poster' }));
  }

  /** Controls and the signs of loading are the kit's. Pages that want neither never load them. */
  async #drawChrome() {
    // Once mounted, the chrome is still drawn after `controls` has gone, so that it can follow the
    // change.
    if (!this.#chrome && !this.hasAttribute('controls') && this.getAttribute('assets-loading-ui') === 'none') return;
    const { mountChrome } = await import('./controls/PlayerChrome.tsx');
    // The element may have left during the import, and two calls may have waited for it together:
    // only the first mounts.
    if (this.isConnected) (this.#chrome ??= mountChrome(this)).draw();
  }

  #dispatch(type: string, detail: unknown) {
    this.dispatchEvent(new CustomEvent(type, { detail }));
    const all = type === 'painted' ? [...document.querySelectorAll(PLAYER_TAG)] : [];
    // Asked at each painting, so of three players the third to be painted sets it off. A lone
    // player never does.
    if (all.length > 1 && all.every((one) => one.painted)) document.dispatchEvent(new Event(ALL_PAINTED_EVENT));
  }
}

// Defining the same name twice throws.
if (!customElements.get(PLAYER_TAG)) customElements.define(PLAYER_TAG, PlayerElement);

interface PlayerAttributes extends ComponentPropsWithRef<'div'> {
  player?: Player;
  src?: string;
  version?: string | number;
  poster?: string | undefined;
  controls?: boolean;
  muted?: boolean;
  loop?: boolean;
  'audio-src'?: string;
  'assets-loading-ui'?: 'none';
}

/**
 * Lets `querySelectorAll(PLAYER_TAG)` answer elements that have `painted`.
 */
declare global {
  interface HTMLElementTagNameMap {
    [PLAYER_TAG]: PlayerElement;
  }
}
declare module 'react' {
  namespace JSX {
    interface IntrinsicElements {
      [PLAYER_TAG]: PlayerAttributes;
    }
  }
}
