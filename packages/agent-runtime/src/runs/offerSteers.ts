import type { JobRecord } from './jobRecord.ts';
import { correction } from './prompt/buildPrompt.ts';

/** Gives an agent at work the corrections that it has not heard, if it listens. What it does not take is its next turn. */
export function offerSteers(job: JobRecord, publish: (job: JobRecord) => void): void {
  const { _steerPlayheads, _steersOffered = 0, _turn: turn, steers = [], steersDelivered = 0 } = job;
  const first = Math.max(_steersOffered, steersDelivered);
  if (!turn?.steer || first >= steers.length) return;
  job._steersOffered = steers.length;
  for (const [index, words] of steers.slice(first).entries()) {
    const place = first + index;
    void turn.steer(correction(words, _steerPlayheads?.[place])).then((taken) => {
      if (taken) job.steersDelivered = Math.max(job.steersDelivered ?? 0, place + 1);
      else job._steersOffered = Math.min(job._steersOffered ?? place, place);
      publish(job);
    });
  }
}
