/** The page that every new film begins with. */
import { COMPOSITION_ATTRIBUTES } from '../contract/names.ts';
import { TIMELINE_LIBRARY } from './timelineScript.ts';

export interface BlankFilm {
  name: string;
  width?: number;
  height?: number;
  /** Seconds; the film grows with what is put into it. */
  duration?: number;
  /** Markup of what the film begins with: it ends with its clips, also when they are trimmed. */
  elements?: readonly string[];
}

/** Its clips lie over the whole film; those of a scene that it mounts are laid out by the scene. */
export function blankPage({ name, width = 1920, height = 1080, duration = 5, elements = [] }: BlankFilm): string {
  return `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8" />
    <title>${name.replace(/[&<]/g, (character) => (character === '&' ? '&amp;' : '&lt;'))}</title>
    <script src="${TIMELINE_LIBRARY}"></script>
    <style>
      body { margin: 0; background: #000; }
      #film { position: relative; width: ${width}px; height: ${height}px; overflow: hidden; background: #000; }
      :where(#film, [data-vna-group]) > .clip { position: absolute; inset: 0; width: 100%; height: 100%; object-fit: contain; }
    </style>
  </head>
  <body>
    <div id="film" data-composition-id="film" data-width="${width}" data-height="${height}" data-start="0" data-duration="${duration}"${elements.length > 0 ? ` ${COMPOSITION_ATTRIBUTES.grown}="0 ${duration}"` : ''}>${elements.map((element) => `\n      ${element}`).join('')}
    </div>

    <script>
      window.__timelines = window.__timelines || {};
      const tl = gsap.timeline({ paused: true });

      window.__timelines["film"] = tl;
    </script>
  </body>
</html>
`;
}
