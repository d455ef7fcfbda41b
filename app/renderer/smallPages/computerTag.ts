import type { SurfaceDesktop } from '@vantora/studio-contracts/bridge/desktop.ts';
import { paintLook } from './paintLook.ts';

declare const computerTag: SurfaceDesktop<'computerTag'>;

const tag = document.getElementById('tag')!;
const words = document.getElementById('words')!;
const shot = document.getElementById('shot') as HTMLImageElement;

computerTag.onLook(paintLook);
computerTag.onView((view) => {
  tag.hidden = !view.words;
  words.textContent = view.words ?? '';
  // Without a picture of its own a view keeps the last one; an empty one takes it away.
  if (view.shot !== undefined) {
    shot.hidden = !view.shot;
    if (view.shot) shot.src = view.shot;
  }
  tag.dataset.moving = String(view.moving);
  tag.dataset.ending = String(view.ending);
  document.body.dataset.side = view.side;
});
