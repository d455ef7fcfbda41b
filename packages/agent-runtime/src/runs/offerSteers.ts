import { isAtWork } from '@vantora/studio-contracts/jobs/jobState.ts';

import type { JobRecord } from './jobRecord.ts';
import { correction } from './prompt/buildPrompt.ts';

// Corrections of the person and notes of the app each reach an agent once: on its input where it listens while it
// works, with the answer of a tool where it asks, else as its next turn. The two counters of the job see to that.

/** What the agent has not been offered yet. */
function untold({
  _notes = [],
  _notesOffered = 0,
  _steerPlayheads,
  _steersOffered = 0,
  steers = [],
  steersDelivered = 0,
}: JobRecord) {
  const first = Math.max(_steersOffered, steersDelivered);
  const corrections = steers.map((words, place) => correction(words, _steerPlayheads?.[place])).slice(first);
  return { first, corrections, firstNote: _notesOffered, notes: _notes.slice(_notesOffered) };
}

/** Gives them to an agent that listens. */
export function offerSteers(job: JobRecord, publish: (job: JobRecord) => void): void {
  const steer = job._turn?.steer;
  if (!steer || !isAtWork(job)) return;
  const { corrections, first, firstNote, notes } = untold(job);
  job._steersOffered = first + corrections.length;
  job._notesOffered = firstNote + notes.length;
  for (const [index, words] of corrections.entries()) {
    const place = first + index;
    void steer(words).then((taken) => {
      if (taken) deliver(job, Math.max(job.steersDelivered ?? 0, place + 1));
      else job._steersOffered = Math.min(job._steersOffered ?? place, place);
      publish(job);
    });
  }
  for (const [index, note] of notes.entries()) {
    void steer(note).then((taken) => {
      if (!taken) job._notesOffered = Math.min(job._notesOffered ?? 0, firstNote + index);
    });
  }
}

/** Takes them for another way to the agent. `giveBack`: they did not arrive. */
export function takeUntold(job: JobRecord) {
  const { corrections, first, firstNote, notes } = untold(job);
  if (!corrections.length && !notes.length) return undefined;
  job._steersOffered = first + corrections.length;
  job._notesOffered = firstNote + notes.length;
  if (corrections.length) deliver(job, job._steersOffered);
  return {
    corrections,
    notes,
    giveBack() {
      job._steersOffered = Math.min(first, job._steersOffered ?? first);
      job.steersDelivered = Math.min(first, job.steersDelivered ?? first);
      job._notesOffered = Math.min(firstNote, job._notesOffered ?? firstNote);
    },
  };
}

/** The chat shows a correction at the place where the agent has read it. */
function deliver(job: JobRecord, count: number): void {
  for (let place = job.steersDelivered ?? 0; place < count; place += 1)
    job.steerPlaces = { ...job.steerPlaces, [place]: job.log.length };
  job.steersDelivered = count;
}
