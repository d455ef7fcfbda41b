/**
 * The browser's own time, taken before a film's scripts are given another one (`filmClock.ts`). Whatever waits or measures
 * beside the film asks here.
 */
export const realTime = {
  now: performance.now.bind(performance),
  date: Date.now,
  random: Math.random,
  setTimeout: window.setTimeout.bind(window),
  clearTimeout: window.clearTimeout.bind(window),
  setInterval: window.setInterval.bind(window),
  clearInterval: window.clearInterval.bind(window),
  requestAnimationFrame: window.requestAnimationFrame.bind(window),
  cancelAnimationFrame: window.cancelAnimationFrame.bind(window),
};
