import {
  isPublishFailure,
  type PublishFailure,
  type PublishJob,
} from '@vantora/studio-contracts/publish/publishRecords.ts';
import { create } from 'zustand';
import { noteError } from '../../frame/reports.ts';
import { boundsOf, monthOf, step, type Month } from './month.ts';

export const here = () => Intl.DateTimeFormat().resolvedOptions().timeZone;

interface CalendarState {
  month: Month;
  /** Null while they are read, and after a failure. */
  jobs: PublishJob[] | null;
  failure: PublishFailure | null;
  /** Posts that did not go out, of any month. */
  notices: PublishJob[];
}

export const useCalendar = create<CalendarState>(() => ({
  month: monthOf(Date.now(), here()),
  jobs: null,
  failure: null,
  notices: [],
}));

const answered = <Answer>(call: Promise<Answer | PublishFailure>): Promise<Answer | PublishFailure> =>
  call.catch((failure: unknown): PublishFailure => {
    noteError(failure, 'publish month');
    return { error_code: 'request_failed', status: 400 };
  });

/** An answer that a later question has overtaken is dropped. */
let [monthRead, noticesRead] = [0, 0];

/** `isQuiet`: what is shown stays until the answer comes, and when none comes. */
export async function readMonth(isQuiet = false): Promise<void> {
  const mine = ++monthRead;
  const { start, end } = boundsOf(useCalendar.getState().month, here());
  const answer = await answered(desktop.publish.jobs(start, end));
  if (mine !== monthRead) return;
  if (!isPublishFailure(answer)) return useCalendar.setState({ jobs: answer, failure: null });
  if (isQuiet) console.warn('[publish month]', answer.error_code);
  if (!isQuiet || !useCalendar.getState().jobs) useCalendar.setState({ failure: answer });
}

export function showMonth(by: number | 'today'): void {
  const month = by === 'today' ? monthOf(Date.now(), here()) : step(useCalendar.getState().month, by);
  useCalendar.setState({ month, jobs: null, failure: null });
  void readMonth();
}

export async function readNotices(): Promise<void> {
  const mine = ++noticesRead;
  const answer = await answered(desktop.publish.notices());
  if (mine !== noticesRead) return;
  const isFailure = isPublishFailure(answer);
  if (isFailure) console.warn('[publish notices]', answer.error_code);
  useCalendar.setState({ notices: isFailure ? [] : answer });
}

export type PostAct = 'acknowledge' | 'deleteJob' | 'cancelJob';

/** Answers why it did not work. What is gone at the service is taken off here too. */
export async function act(what: PostAct, id: string): Promise<PublishFailure | undefined> {
  const answer = await answered(desktop.publish[what](id));
  const failure = isPublishFailure(answer) ? answer : undefined;
  if (!failure || failure.error_code === 'job_not_found') void Promise.all([readMonth(true), readNotices()]);
  return failure;
}
