import type { ResolvedChrome } from '@vantora/studio-contracts/appearance.ts';
import { baseStyles, closingStyles } from './bannerStyles.data.ts';

interface BannerOptions {
  /** From which its pictures and videos may come. */
  hosts: readonly string[];
  /** Font faces with their data inline: no other fonts are let in. */
  faces?: string;
  /** What a banner can offer here: buttons for anything else are hidden. */
  referenceReady?: boolean;
  catalogReady?: boolean;
  /** The guide's drawing. */
  glyph?: string;
  /** His colour. */
  agent?: string;
  chrome?: ResolvedChrome;
  /** It shows how it ends, and nothing moves. */
  still?: boolean;
}

/** What is written into a style sheet must not be able to end it. */
const isColour = (text: string) => /^#[\da-f]{3,8}$/i.test(text);
/** With a `meta` a page can send itself elsewhere; one that says nothing stands in for it. */
const withoutMeta = (html: string) => html.replaceAll(/<meta(?=[\s/>])/gi, '<wbr');
const hidden = (action: string) => `[data-action="${action}"]{display:none!important}`;

/** The page around a stranger's banner: it shows its pictures, runs the app's one script, and reaches nothing else. */
export function buildBannerDocument(html: string, script: string, options: BannerOptions): string {
  const {
    agent = '#3ce6ac',
    catalogReady = false,
    chrome = 'night',
    faces = '',
    glyph = '',
    hosts,
    referenceReady = false,
    still = false,
  } = options;
  const media = hosts.length > 0 ? hosts.join(' ') : "'none'";
  const policy = [
    "default-src 'none'",
    `img-src ${media}`,
    `media-src ${media}`,
    'font-src data:',
    "style-src 'unsafe-inline'",
    `script-src ${script}`,
  ].join('; ');
  const styles = [
    faces,
    baseStyles,
    `:root{color-scheme:light;--agent:${isColour(agent) ? agent : '#3ce6ac'}}`,
    ':root[data-chrome=night]{color-scheme:dark}',
    ...(referenceReady ? [] : [hidden('reference-video')]),
    ...(catalogReady ? [] : [hidden('open-catalog')]),
  ].join('\n');
  return [
    `<!doctype html><html data-chrome="${chrome}"${still ? ' data-still' : ''}><head><meta charset="utf-8">`,
    `<meta http-equiv="content-security-policy" content="${policy}">`,
    `<script src="${script}"></script><template data-zibbo-glyph>${glyph}</template><style>${styles}</style></head>`,
    `<body>${withoutMeta(html)}<style>${closingStyles}</style></body></html>`,
  ].join('');
}
