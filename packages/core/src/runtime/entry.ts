/** Where the script begins that every composition page carries. It runs in the head, before any script of the page. */
import { offerInspection } from '../frame/inspection.ts';
import { startFrame } from '../frame/startFrame.ts';
import { PAGE_GLOBALS } from '../marks.ts';
import { acceleratedCanvasTrackerSource } from './acceleratedCanvases.ts';
import { createFilmClock, keepSeen } from './filmClock.ts';
import { offerGlobals } from './globals.ts';
import { createRuntime, type CompositionPage } from './runtime.ts';
import { offerVolume } from './scriptedVolume.ts';
import { watchScriptLoads } from './scriptLoads.ts';
import { onLibraryArrival, teachEases } from './teachEases.ts';
import { leadWorkers } from './workerClocks.ts';

// By these a page reaches programs of this computer that its policy keeps it from.
for (const name of ['RTCPeerConnection', 'webkitRTCPeerConnection']) Reflect.deleteProperty(window, name);
acceleratedCanvasTrackerSource();
offerVolume(HTMLMediaElement.prototype);
const clock = createFilmClock(window);
keepSeen(window);
leadWorkers(window, {
  clock,
  base: () => document.baseURI,
  // Browsers tell this only to whoever looks at the worker itself.
  hearError({ filename, lineno, message }) {
    const place = filename && !filename.startsWith('blob:') ? `${filename}, line ${lineno}: ` : '';
    console.error(place + message.replace('Uncaught ', ''));
  },
});
onLibraryArrival(window, (library) => {
  teachEases(library);
  clock.heed(library);
});
const page = window as CompositionPage;
const runtime = createRuntime(page, { clock, loads: watchScriptLoads(window) });
offerGlobals(page, runtime);
if (page.parent !== page) startFrame(page, runtime);
else offerInspection(page, runtime);

const waiting = () => (window as { [PAGE_GLOBALS.scriptsRun]?: Promise<void> })[PAGE_GLOBALS.scriptsRun];
const begin = () => void (waiting()?.then(runtime.begin) ?? runtime.begin());
if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', begin, { once: true });
else begin();
page.addEventListener('pagehide', (event) => {
  if (!event.persisted) runtime.tearDown();
});
