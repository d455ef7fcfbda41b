import { startRelays } from './relays.ts';
import { startRun } from './run.ts';

// The only script in a banner's sealed frame. It is built like a worker, so that it is one file; it runs in a page.
function start() {
  const clock = startRelays();
  startRun(clock);
}

if (document.readyState === 'loading') document.addEventListener('DOMContentLoaded', start);
else start();
