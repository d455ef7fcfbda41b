/*
 * Keeps a set of listeners for each event name; `tell` calls them at once, in the order they were
 * added.
 */
import type { Off, WindowEvents } from '../types.ts';

type Name = keyof WindowEvents;

/** The listeners of one window. One that throws does not keep the others from hearing. */
export function createWindowEvents(log: (line: string) => void) {
  const hearers = new Map<Name, Set<(value: never) => void>>();
  return {
    on<Which extends Name>(name: Which, hear: (value: WindowEvents[Which]) => void): Off {
      const group = hearers.get(name) ?? new Set();
      hearers.set(name, group.add(hear));
      // A function added twice under one name is held once, so either remover takes it out.
      return () => void group.delete(hear);
    },
    tell<Which extends Name>(name: Which, value: WindowEvents[Which]) {
      // Goes through a copy, so listeners added meanwhile wait for the next event.
      for (const hear of [...(hearers.get(name) ?? [])]) {
        try {
          (hear as (value: WindowEvents[Which]) => void)(value);
        } catch (failure) {
          log(`[window] ${name}: ${String(failure)}`);
        }
      }
    },
  };
}
