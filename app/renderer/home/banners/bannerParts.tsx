import archivo from '@fontsource-variable/archivo/files/archivo-latin-wdth-normal.woff2?url';
import { Zibbo } from '@vantora/kit/marks/Zibbo.tsx';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
// oxlint-disable-next-line import/default -- the build answers the file's address
import script from './frame/bannerFrame.worker.ts?worker&url';

export const bannerScript = new URL(script, document.baseURI).href;

let parts: Promise<{ faces: string; glyph: string }> | undefined;

/** What banners get of the app, read once: its letters and its guide. */
export function readBannerParts() {
  // React draws nothing at once while it is drawing: the guide has to wait for the letters.
  parts ??= readFaces().then((faces) => ({ faces, glyph: drawGlyph() }));
  return parts;
}

async function readFaces(): Promise<string> {
  const answer = await fetch(archivo).catch(() => undefined);
  if (!answer?.ok) return '';
  const bytes = new Uint8Array(await answer.arrayBuffer());
  const data = btoa(bytes.reduce((text, byte) => text + String.fromCodePoint(byte), ''));
  return `@font-face{font-family:'Archivo Variable';font-weight:100 900;font-stretch:62% 125%;src:url(data:font/woff2;base64,${data}) format('woff2')}`;
}

/** As the app draws him, but that his tip is at the drawing's origin. */
function drawGlyph(): string {
  const holder = document.createElement('div');
  const root = createRoot(holder);
  flushSync(() => root.render(<Zibbo size={34} />));
  const drawing = holder.querySelector('svg')!;
  drawing.setAttribute('viewBox', '-50 -14 100 100');
  const moved = document.createElementNS('http://www.w3.org/2000/svg', 'g');
  moved.setAttribute('transform', 'translate(-50 -14)');
  moved.append(...drawing.childNodes);
  drawing.append(moved);
  const markup = drawing.outerHTML;
  root.unmount();
  return markup;
}
