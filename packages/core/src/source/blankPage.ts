/** The page that every new film begins with. */

export interface BlankFilm {
  name: string;
  width?: number;
  height?: number;
  /** Seconds; the film grows with what is put into it. */
  duration?: number;
  /** Markup of what the film begins with. */
  elements?: readonly string[];
}

/** The timeline library's address in a page; the app serves its own copy for it, so no network is needed. */
const timelineLibrary = 'https://cdn.jsdelivr.net/npm/gsap@3.15.1/dist/gsap.min.js';

export function blankPage({ name, width = 1920, height = 1080, duration = 5, elements = [] }: BlankFilm): string {
  return `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8" />
    <title>${name.replace(/[&<]/g, (character) => (character === '&' ? '&amp;' : '&lt;'))}</title>
    <script src="${timelineLibrary}"></script>
    <style>
      body { margin: 0; background: #000; }
      #film { position: relative; width: ${width}px; height: ${height}px; overflow: hidden; background: #000; }
      .clip { position: absolute; inset: 0; width: 100%; height: 100%; object-fit: contain; }
    </style>
  </head>
  <body>
    <div id="film" data-composition-id="film" data-width="${width}" data-height="${height}" data-start="0" data-duration="${duration}">${elements.map((element) => `\n      ${element}`).join('')}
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
