import { startAppearance } from './frame/appearance/appearanceStore.ts';
import { installBrowserBridge } from './frame/bridge/browserBridge.ts';

// Imported before everything else: other modules may read `desktop` as soon as they are there.
installBrowserBridge();
startAppearance();

// A file dropped beside every place for files must not replace the page.
for (const type of ['dragover', 'drop'] as const) {
  window.addEventListener(type, (event) => {
    if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return;
    event.dataTransfer.dropEffect = 'none';
    event.preventDefault();
  });
}
