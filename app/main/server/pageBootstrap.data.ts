/**
 * Runs first in a project's page that is shown in a frame: links that lead away are offered to the person, and the frame
 * is told how tall the page is. A page that takes its height from the frame would grow for ever, so it gets two tries.
 */
export const PAGE_BOOTSTRAP = `<script data-vantora-page-bootstrap>(() => {
  addEventListener('click', (event) => {
    const link = event.target.closest?.('a[href], area[href]');
    const to = link && URL.parse(link.getAttribute('href'), document.baseURI);
    if (!to || (to.protocol === location.protocol && to.host === location.host)) return;
    event.preventDefault();
    parent.postMessage({ type: 'vantora-page-open', url: to.href }, '*');
  }, true);

  const root = document.documentElement;
  let sent = 0, overshoot = 0, tries = 0, trial;
  const send = (height) => parent.postMessage({ type: 'vantora-page-height', height: (sent = height) }, '*');
  const report = () => {
    const own = Math.max(root.getBoundingClientRect().height, document.body?.scrollHeight ?? 0);
    const height = Math.ceil(own + innerHeight - root.clientHeight);
    const follows = overshoot > 0 && height - innerHeight === overshoot;
    overshoot = Math.max(0, height - innerHeight);
    clearTimeout(trial);
    if (height <= 0 || height === sent) return;
    if (!follows) {
      tries = 0;
      send(height);
    } else if (tries < 2) trial = setTimeout(() => (tries++, send(height)), 200);
  };
  const sizes = new ResizeObserver(report);
  sizes.observe(root);
  addEventListener('resize', report);
  const watchBody = () => document.body && sizes.observe(document.body);
  if (document.readyState === 'loading') addEventListener('DOMContentLoaded', watchBody);
  else watchBody();
})();</script>`;
