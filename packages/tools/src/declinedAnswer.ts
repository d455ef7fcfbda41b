/*
 * Turns each outcome of an approval request other than 'approved' into a note with the reason,
 * what stayed unchanged and what to do next.
 */
import type { askRunApproval } from '@vantora/runs/runApproval.ts';

type Answer = Exclude<Awaited<ReturnType<typeof askRunApproval>>, 'approved'>;

/**
 * Keyed by the whole union, so an outcome added to `askRunApproval` fails type checking until it
 * has its texts here.
 */
const reasons: Record<Answer, [why: string, now: string]> = {
  declined: ['The person did not approve it', 'Go on without it, and do not ask for the same again.'],
  late: ['The person has not answered', 'Say in your reply what you would have changed.'],
  busy: ['The person has not answered your last card yet', 'Ask again after that.'],
  stopped: ['The run stopped', 'Stop here.'],
};

/** For an agent whose wish was not granted. `kept`: what is as it was. */
export function declinedAnswer(answer: Answer, kept: string): { approved: false; note: string } {
  const [why, now] = reasons[answer];
  return { approved: false, note: `${why}, so nothing was changed: ${kept} stays as it is. ${now}` };
}
