import { isAtWork } from '@vantora/studio-contracts/runs/jobState.ts';

import type { JobRecord, Told } from './jobRecord.ts';
import { correction } from './prompt/buildPrompt.ts';

// Corrections of the person and notes of the app each reach an agent once: on its input where it listens while it
// works, with the answer of a tool where it asks, else as its next turn. An agent may drop one and take the next, so
// each has a state of its own.

interface Piece {
  kind: 'steer' | 'note';
  place: number;
  text: string;
}

/** Corrections first, each kind in its order. */
function piecesOf({ own, steers = [] }: JobRecord): Piece[] {
  return [
    ...steers.map((words, place): Piece => ({
      kind: 'steer',
      place,
      text: correction(words, own.request.steerPlayheads?.[place]),
    })),
    ...own.telling.notes.map((text, place): Piece => ({ kind: 'note', place, text })),
  ];
}

const untold = (job: JobRecord) => piecesOf(job).filter(({ kind, place }) => !job.own.telling[kind][place]);
const textsOf = (pieces: Piece[], wanted: Piece['kind']) =>
  pieces.filter(({ kind }) => kind === wanted).map(({ text }) => text);

/** How many of a kind have been told, from the first on without a gap. */
export function countTold(job: JobRecord, kind: Piece['kind']): number {
  const states = job.own.telling[kind];
  const gap = states.findIndex((state) => state !== 'told');
  return gap < 0 ? states.length : gap;
}

function mark(job: JobRecord, pieces: Piece[], state: Told): void {
  for (const { kind, place } of pieces) job.own.telling[kind][place] = state;
  job.steersDelivered = countTold(job, 'steer');
}

/** The chat shows a correction at the place where the agent has read it. */
function markRead(job: JobRecord, pieces: Piece[]): void {
  mark(job, pieces, 'told');
  for (const { kind, place } of pieces) {
    if (kind === 'steer') job.steerPlaces = { ...job.steerPlaces, [place]: job.log.length };
  }
}

/** All that there is so far stands in a request's first prompt. */
export function markAllTold(job: JobRecord): void {
  mark(job, piecesOf(job), 'told');
}

/** Gives what is new to an agent that listens. */
export function offerSteers(job: JobRecord, publish: (job: JobRecord) => void): void {
  const steer = job.own.agent.turn?.steer;
  if (!steer || !isAtWork(job)) return;
  for (const piece of untold(job)) {
    mark(job, [piece], 'offered');
    void steer(piece.text).then((isTaken) => {
      if (job.own.telling[piece.kind][piece.place] !== 'offered') return;
      if (isTaken) markRead(job, [piece]);
      else mark(job, [piece], undefined);
      publish(job);
    });
  }
}

/** What an agent has not taken when its turn is over, it never will. */
export function withdrawOffers(job: JobRecord): void {
  const offered = piecesOf(job).filter(({ kind, place }) => job.own.telling[kind][place] === 'offered');
  mark(job, offered, undefined);
}

/** What the agent has not read, for a turn that begins again in another job. */
export function unread(job: JobRecord) {
  const pieces = piecesOf(job).filter(({ kind, place }) => job.own.telling[kind][place] !== 'told');
  return { corrections: textsOf(pieces, 'steer'), notes: textsOf(pieces, 'note') };
}

/** Takes what is new for another way to the agent. `giveBack`: it did not arrive. */
export function takeUntold(job: JobRecord) {
  const pieces = untold(job);
  if (!pieces.length) return undefined;
  markRead(job, pieces);
  return {
    corrections: textsOf(pieces, 'steer'),
    notes: textsOf(pieces, 'note'),
    giveBack: () => mark(job, pieces, undefined),
  };
}
