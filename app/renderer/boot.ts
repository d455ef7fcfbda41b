import { startAppearance } from './frame/appearance/appearanceStore.ts';
import { installBrowserBridge } from './frame/bridge/browserBridge.ts';

// Imported before everything else: other modules may read `desktop` as soon as they are there.
installBrowserBridge();
startAppearance();
