import { cpus } from 'node:os';

/** What all cores have done since the start of the computer. */
export interface ProcessorTimes {
  idle: number;
  all: number;
}

export function processorTimes(): ProcessorTimes {
  let [idle, all] = [0, 0];
  for (const { times } of cpus()) {
    idle += times.idle;
    all += times.idle + times.user + times.sys + times.nice + times.irq;
  }
  return { idle, all };
}

/** How many cores had nothing to do between two moments. */
export function idleCores(before: ProcessorTimes, now: ProcessorTimes): number {
  return now.all > before.all ? ((now.idle - before.idle) / (now.all - before.all)) * cpus().length : 0;
}
