/**
 * The browser's own time, taken before a film's scripts are given another one (`filmClock.ts`). Whatever waits or measures
 * beside the film asks here, in its workers too.
 */
export const realTime = {
  now: performance.now.bind(performance),
  date: Date.now,
  random: Math.random,
  setTimeout: self.setTimeout.bind(self),
  clearTimeout: self.clearTimeout.bind(self),
  setInterval: self.setInterval.bind(self),
  clearInterval: self.clearInterval.bind(self),
  requestAnimationFrame: self.requestAnimationFrame.bind(self),
  cancelAnimationFrame: self.cancelAnimationFrame.bind(self),
};
