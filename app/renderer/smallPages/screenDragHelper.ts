import type { SurfaceDesktop } from '@vantora/studio-contracts/bridge/desktop.ts';
import { paintLook } from './paintLook.ts';

declare const screenHelper: SurfaceDesktop<'screenHelper'>;

screenHelper.onLook(paintLook);
document.getElementById('close')!.addEventListener('click', () => screenHelper.close());
document.getElementById('app')!.addEventListener('dragstart', (event) => {
  // The page's own drag gives way to one of the app's file, which only the main process can begin.
  event.preventDefault();
  screenHelper.startDrag();
});
