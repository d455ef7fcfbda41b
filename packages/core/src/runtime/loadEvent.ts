/** While the animation player arrives: it would look every tenth of a second whether the page is loaded, as a film's own motion does. */
const { setInterval } = window;
window.setInterval = ((look: () => void) => {
  window.addEventListener('load', look, { once: true });
  return 0;
}) as typeof setInterval;

export const giveBack = () => void (window.setInterval = setInterval);
