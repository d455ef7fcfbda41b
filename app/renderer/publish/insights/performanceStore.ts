/*
 * Keeps the counted numbers of published videos in one store and fills it through the desktop
 * bridge. A load reads the list first and the overview after it; the numbers of one video are read
 * when it is selected. Each kind of read has its own counter, and an answer is stored only if that
 * counter has not moved since. Setters write the store before they start a read, because the reads
 * take the chosen days and video from it.
 */
import type { CountedPosts, Overview, VideoInsights } from '@vantora/studio-contracts/publish/insights.ts';
import { isPublishFailure, type PublishFailure } from '@vantora/studio-contracts/publish/publishRecords.ts';
import { create } from 'zustand';
import { noteError, track } from '../../frame/reports.ts';
import { sortBy, type Sort, type SortKey } from './sortPosts.ts';

export const RECONNECT = 'reconnect_required';

interface Performance {
  list: CountedPosts | null;
  /** False: the service has no numbers for this account. */
  available: boolean;
  failure: string | null;
  overview: Overview | null;
  overviewDays: number;
  /** The daily numbers are being read. */
  isBusy: boolean;
  sort: Sort;
  selected: string | null;
  videoDays: number;
  video: VideoInsights | null;
  videoFailure: string | null;
}

export const usePerformance = create<Performance>(() => ({
  ...{ list: null, available: true, failure: null, overview: null, overviewDays: 28, isBusy: false },
  ...{ selected: null, videoDays: 28, video: null, videoFailure: null },
  sort: { key: 'published', dir: 'desc' },
}));

const { getState: now, setState: set } = usePerformance;
const notHere = new Set(['feature_disabled', 'feature_unavailable']);
/** Answers that a later question has overtaken are dropped. */
const reads = { list: 0, overview: 0, video: 0 };

/**
 * A rejected call becomes a failure record with the code request_failed, so the readers below test
 * one shape and need no try.
 */
const answered = <Answer>(call: Promise<Answer | PublishFailure>): Promise<Answer | PublishFailure> =>
  call.catch((failure: unknown): PublishFailure => {
    noteError(failure, 'publish numbers');
    return { error_code: 'request_failed', status: 400 };
  });

async function readOverview(): Promise<void> {
  const mine = ++reads.overview;
  const answer = await answered(desktop.publish.overview(now().overviewDays));
  if (mine === reads.overview) set({ overview: isPublishFailure(answer) ? null : answer, isBusy: false });
}

export async function loadPerformance(): Promise<void> {
  const mine = ++reads.list;
  // The other two counters move as well, so that an overview or video still under way from before
  // the reload can't write into the emptied store.
  reads.overview++;
  reads.video++;
  const nothing = { list: null, failure: null, overview: null, selected: null, video: null, videoFailure: null };
  set({ ...nothing, isBusy: true });
  const answer = await answered(desktop.publish.statsList());
  if (mine !== reads.list) return;
  if (isPublishFailure(answer)) {
    // With feature_disabled the store ends as available: false and failure: null; a code outside
    // the set leaves it available and is kept as the failure.
    const isHere = !notHere.has(answer.error_code);
    return set({ available: isHere, failure: isHere ? answer.error_code : null });
  }
  if (answer.status === RECONNECT) return set({ available: true, failure: RECONNECT });
  set({ list: answer, available: true, failure: null });
  // isBusy has been true since the start of the load; this read clears it.
  await readOverview();
}

export function setOverviewDays(days: number): void {
  if (days === now().overviewDays) return;
  set({ overviewDays: days, isBusy: true });
  void readOverview();
}

export function sortPerformance(key: SortKey): void {
  set({ sort: sortBy(now().sort, key) });
  track(`publish_performance_sorted:${key}`);
}

/** `isQuiet`: what is shown stays until the answer comes. */
export async function readVideo(isQuiet = false): Promise<void> {
  // Counted before the early return, so that closing a video or choosing a removed one also drops
  // the answer still on its way.
  const mine = ++reads.video;
  const { list, selected, video, videoDays } = now();
  set({ video: isQuiet ? video : null, videoFailure: null });
  const post = list?.posts.find(({ job_id }) => job_id === selected);
  if (selected === null || post?.status === 'video_removed') return;
  const answer = await answered(desktop.publish.analytics(selected, videoDays));
  if (mine !== reads.video) return;
  // A failure leaves video untouched: after a quiet read the old numbers stay beside the new
  // failure code.
  set(isPublishFailure(answer) ? { videoFailure: answer.error_code } : { video: answer });
}

export function selectVideo(selected: string | null): void {
  set({ selected });
  void readVideo();
  if (selected !== null) track('publish_video_insights_opened');
}

export function setVideoDays(videoDays: number): void {
  if (videoDays === now().videoDays) return;
  set({ videoDays });
  void readVideo(true);
}

/** The channel is connected again: what waited for it is asked anew. */
export function connectedAgain(): void {
  const { failure, overview, video } = now();
  if (failure === RECONNECT || overview?.status === RECONNECT) void loadPerformance();
  else if (video?.status === RECONNECT) void readVideo();
}
