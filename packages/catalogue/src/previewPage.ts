import type { CompositionFacts } from '@vantora/core/facts/compositionFacts.ts';

interface PreviewedBlock extends Pick<CompositionFacts, 'compositionId' | 'width' | 'height' | 'duration'> {
  path: string;
  /** It hides the cut between two clips, so it is shown between two pictures. */
  isTransition: boolean;
}

/** A transition begins a little before the moment at which an item stands still. Seconds. */
const LEAD = 1.75;

/** What lies under an item that leaves some of the picture free: a quiet evening, drawn here, which belongs to nobody. */
const EVENING =
  'radial-gradient(circle at 68% 46%, #ffe3b4 0 5%, transparent 5.4%), linear-gradient(#5a6f93 0%, #c9a3a4 40%, #f3c79b 60%, #4d6d80 60.4%, #2c4456 100%)';
const MORNING =
  'radial-gradient(ellipse at 30% 100%, #2f5f5a 0 34%, transparent 34.3%), radial-gradient(ellipse at 80% 104%, #3f7a6f 0 30%, transparent 30.3%), linear-gradient(#a9d3d6, #eef0dc)';

const bodyOf = (width: number, height: number) =>
  `margin: 0; width: ${width}px; height: ${height}px; overflow: hidden; background: black`;

/** The page that plays a block before it is in a film. */
export function blockPreviewPage({ path, isTransition, ...facts }: PreviewedBlock): string {
  const { compositionId, width, height, duration } = facts;
  const length = duration ?? 5;
  const start = isTransition ? LEAD : 0;
  const whole = isTransition ? length + 2 * LEAD : length;
  const cut = start + length / 2;
  const size = `data-width="${width}" data-height="${height}"`;
  const ground = (picture: string, from: number, to: number, track: number) =>
    `<div class="ground clip" data-start="${from}" data-duration="${to - from}" data-track-index="${track}" style="background: ${picture}"></div>`;
  return `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8" />
    <meta name="viewport" content="width=${width}, height=${height}" />
    <style>
      html, body { ${bodyOf(width, height)} }
      .ground { position: absolute; inset: 0 }
    </style>
  </head>
  <body>
    <div id="root" data-composition-id="main" data-start="0" data-duration="${whole}" ${size}>
      ${ground(EVENING, 0, isTransition ? cut : whole, 0)}
      ${isTransition ? ground(MORNING, cut, whole, 0) : ''}
      <div id="item" data-composition-id="${compositionId}" data-composition-src="${path}" data-start="${start}" data-duration="${length}" data-track-index="1" ${size} style="position: absolute; inset: 0"></div>
    </div>
  </body>
</html>
`;
}

/** A component is a piece of a page, and shows itself where it is used as its own text says. */
export function componentPreviewPage(piece: string): string {
  return `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8" />
    <style>
      html, body { ${bodyOf(1920, 1080)} }
      #root { position: absolute; inset: 0; display: grid; place-items: center; background: ${EVENING} }
      #root > span { font: 700 150px/1.3 system-ui, sans-serif; color: #14202b }
    </style>
  </head>
  <body>
    <div id="root" data-composition-id="main" data-start="0" data-duration="3" data-width="1920" data-height="1080">
${piece}
    </div>
  </body>
</html>
`;
}
