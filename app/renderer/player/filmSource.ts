import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';

/** The address of a composition's page or of a video file, or a page's own text. */
export type FilmSource = string | { html: string };

export const isVideo = (source: FilmSource): source is string =>
  typeof source === 'string' && kindOf(source.split(/[?#]/, 1)[0]!) === 'video';

/** What the host chooses for a film's shader transitions: how sharp their captures are, and who shows their loading. */
export interface ShaderOptions {
  scale: string | null;
  loading: string | null;
}

const PARAMETERS = { scale: 'vna-shader-capture-scale', loading: 'vna-shader-loading' };
const GLOBALS = { scale: '__VNA_SHADER_CAPTURE_SCALE', loading: '__VNA_SHADER_LOADING' };

/** Left to itself, the composition shows its own loading. */
function chosenOf({ scale, loading }: ShaderOptions): [keyof ShaderOptions, string][] {
  const chosen: [keyof ShaderOptions, string][] = scale ? [['scale', scale]] : [];
  return loading && loading !== 'composition' ? [...chosen, ['loading', loading]] : chosen;
}

export function addressWithOptions(address: string, options: ShaderOptions): string {
  const [, path, query = '', fragment = ''] = /^([^?#]*)(?:\?([^#]*))?(#.*)?$/s.exec(address)!;
  const kept = query.split('&').filter((pair) => pair && !Object.values(PARAMETERS).includes(pair.split('=')[0]!));
  const pairs = [
    ...kept,
    ...chosenOf(options).map(([name, value]) => `${PARAMETERS[name]}=${encodeURIComponent(value)}`),
  ];
  return `${path}${pairs.length > 0 ? `?${pairs.join('&')}` : ''}${fragment}`;
}

/** A page's text with the host's options and, where it brings none itself, the runtime before all else. */
export function pageWithOptions(html: string, options: ShaderOptions, runtime: string | null): string {
  const sets = chosenOf(options).map(
    ([name, value]) => `window.${GLOBALS[name]}=${JSON.stringify(value).replaceAll('<', '\\u003c')};`,
  );
  const scripts = [
    sets.length > 0 && `<script data-vantora-player-shader-options>${sets.join('')}</script>`,
    runtime && !html.includes('data-vna-runtime') && `<script data-vna-runtime src="${encodeURI(runtime)}"></script>`,
  ];
  const tag = /<head(?:\s[^>]*)?>/i.exec(html) ?? /<html(?:\s[^>]*)?>/i.exec(html);
  const at = tag ? tag.index + tag[0].length : 0;
  return html.slice(0, at) + scripts.filter(Boolean).join('') + html.slice(at);
}
