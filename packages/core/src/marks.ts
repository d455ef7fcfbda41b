/**
 * Names that compiler, runtime, preview, player and captures must spell alike. None of them stands in an authored file;
 * what authors write is in `contract/names.ts`. How a compiled page is put together is told in `compile/compilePage.ts`.
 */

/** The script element that carries the runtime; exactly one in a page. */
export const RUNTIME_BOOTSTRAP_ATTR = 'data-vna-runtime';

/** On the host of an inlined sub-composition, and on the styles that came with it. The value is the runtime id. */
export const MOUNT_ATTR = 'data-vna-mount';
/** On the `html` element of a page that is not the film's own: the project file that it was made from. */
export const PAGE_FILE_ATTR = 'data-vna-page-file';
/** Scripts that the compiler wrote, among them the wrapped scripts of mounts. */
export const GENERATED_SCRIPT_ATTR = 'data-vna-generated';
/** The host's own `data-composition-id`: in a compiled page that attribute stands on the mounted root alone. */
export const HOST_COMPOSITION_ID_ATTR = 'data-vna-host-composition-id';
/** The id a mounted root was written with, where several mounts share it and `data-composition-id` was numbered. */
export const ORIGINAL_COMPOSITION_ID_ATTR = 'data-vna-original-composition-id';
/** The id an element has in its file, where the compiler had to give it another one; empty where the file has none. */
export const FIRST_ID_ATTR = 'data-vna-first-id';
/** In an authored file, on a copy or a second half: the id whose rules in linked style sheets hold for it too. */
export const STYLED_LIKE_ATTR = 'data-styled-like';
/** On a mounted root that kept an id for the sake of the page's own scripts; the value tells which. */
export const OUTSIDE_SELECTED_ATTR = 'data-vna-outside-selected';
/** Numbers the elements whose variables are written as custom properties. */
export const VARIABLE_SCOPE_ATTR = 'data-vna-var-scope';
/** A motion as JSON that previews try out and renders ignore, and the name of the timeline that holds all of them. */
export const MOTION_PREVIEW_ATTR = 'data-vna-studio-motion';
export const MOTION_PREVIEW_TIMELINE = 'vna-studio-motion';

/** Scripts that wait for the loader, which turns them into live ones in page order. */
export const INERT_CLASSIC_TYPE = 'text/vna-classic';
export const INERT_MODULE_TYPE = 'text/vna-module';
export const SCRIPT_LOADER_ATTR = 'data-vna-loader';

/** `<meta name="vna-page" content="capture">` in captures and renders, without content in a preview. */
export const PAGE_MODE_META = 'vna-page';
export const CAPTURE_MODE = 'capture';
/** `<meta name="vna-gsap-base">` tells where the timeline library and its plugins are served from. */
export const LIBRARY_BASE_META = 'vna-gsap-base';

/** Query parameters of a preview page. */
export const CAPTURE_PARAM = 'vna-capture';
export const AGENT_PARAM = 'vna-agent';
export const VARIABLES_PARAM = 'variables';

/** Ends a preview page whose fonts could not all be embedded; such a page is neither cached nor kept. */
export const FONTS_MISSED = '<!--vna-fonts-missed-->';

/** Page globals. The compiler sets the variables and the registry's scopes; all others belong to the runtime. */
export const PAGE_GLOBALS = {
  timelines: '__timelines',
  timeline: '__timeline',
  player: '__player',
  playerReady: '__playerReady',
  renderReady: '__renderReady',
  runtime: '__vna',
  variables: '__vnaVariables',
  motionBlur: '__vnaMotionBlur',
  acceleratedCanvases: '__vnaAcceleratedCanvases',
  inspection: '__vnaInspection',
  anime: '__vnaAnime',
  /** Resolves when scripts that were made to wait have run. */
  scriptsRun: '__vnaScriptsRun',
  codecMap: '__VNA_MEDIA_CODEC_MAP__',
  sourceFacts: '__VNA_MEDIA_SOURCE_FACTS__',
} as const;
export const PAGE_MOTION_BLUR_OFF_GLOBAL = '__vnaMotionBlurOff';
export const PAGE_DEVICE_SCALE_GLOBAL = '__vnaDeviceScale';

export const CODEC_MAP_ATTR = 'data-vna-media-codec-map';

/**
 * What the preview plays in place of a file that Chromium cannot decode, or only too slowly. By path in the project.
 */
export interface CodecMapEntry {
  variant: 'h264' | 'vp8';
  why: 'codec' | 'hdr' | 'heavy';
}
export type CodecMap = Record<string, CodecMapEntry>;

/** What the player knows of one of the project's media files before it has loaded it. */
export interface MediaSourceFacts {
  /** Seconds. */
  duration: number | null;
  width: number | null;
  height: number | null;
  framesPerSecond: number | null;
  codec: string | null;
  bitDepth: number;
  hasAudio: boolean;
  hasAlpha: boolean;
}

/** Lighter copies of a video: `?vna-proxy=auto` and its companions. */
export const PREVIEW_PROXY_PARAM = 'vna-proxy';
export const PREVIEW_PROXY_BOX_PARAM = 'vna-proxy-box';
export const PREVIEW_PROXY_LIGHT_PARAM = 'vna-proxy-light';
export const PREVIEW_PROXY_RETRY_PARAM = 'vna-proxy-retry';
export const PREVIEW_PROXY_STILL_PARAM = 'vna-proxy-still';
export const PREVIEW_PROXY_PROGRESS_HEADER = 'x-vna-proxy-progress';
export const PREVIEW_PROXY_PRIORITY_HEADER = 'x-vna-proxy-priority';
/** A read that asks for a codec, and what it was answered with. */
export const WANTED_CODEC_HEADER = 'x-vna-want-codec';
export const GIVEN_CODEC_HEADER = 'x-vna-codec';
export const CODEC_REASON_HEADER = 'x-vna-why';

/** `source` of the messages between a page and the frame that shows a composition. */
export const VANTORA_BRIDGE_SOURCES = { host: 'vna-parent', preview: 'vna-preview' } as const;
export const SCENE_CALLBACK_ERROR_PREFIX = '[Vantora] scene callback error:';
export const COMPOSITION_SCRIPT_ERROR_PREFIX = '[Vantora] composition script error:';

/** The sound of one element, and of one group, while a film is rendered. */
export const MEDIA_RENDER_ID_ATTR = 'data-vna-render-id';
export const AUDIO_GROUP_RENDER_ID_ATTR = 'data-vna-group-render-id';

/** Frames are counted at this rate wherever a composition is timed. */
export const CANONICAL_FRAMES_PER_SECOND = 30;
