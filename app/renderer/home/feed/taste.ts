/*
 * Keeps the person's taste in localStorage: a random seed and the moments taken, which the feed
 * reads to order itself. Reading writes a fresh taste when none is stored or it can't be used, so
 * the seed stays the same from then on.
 */
import type { Taste } from './order/rankByTaste.ts';

const place = 'vna-taste';
const mostActions = 300;

/** Which moments the person has begun from, the latest first. It stays on this computer. */
export function readTaste(): Taste {
  try {
    const { actions, seed } = JSON.parse(localStorage.getItem(place) ?? '{}') as Partial<Taste>;
    if (typeof seed === 'string' && Array.isArray(actions))
      return { seed, actions: actions.filter((action) => typeof action?.moment === 'string') };
  } catch (failure) {
    console.warn('[taste] it could not be read; starting fresh', failure);
  }
  return keepTaste({ seed: crypto.randomUUID(), actions: [] });
}

export function noteTaken(moment: string): void {
  const { actions, seed } = readTaste();
  // A moment taken again moves to the front instead of standing twice, and beyond 300 the oldest
  // fall out.
  keepTaste({ seed, actions: [{ moment }, ...actions.filter((one) => one.moment !== moment)].slice(0, mostActions) });
}

function keepTaste(taste: Taste): Taste {
  localStorage.setItem(place, JSON.stringify(taste));
  return taste;
}
