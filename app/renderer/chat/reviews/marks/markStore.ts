import { create } from 'zustand';
import { track } from '../../../frame/reports.ts';
import type { ReviewerMark } from './reviewerMarks.ts';

export type MarkPlace = 'picture' | 'bar';

interface OpenMarks {
  /** The note whose card is open, and where. */
  open: { id: string; place: MarkPlace } | null;
  /** The note whose reviewer's picture lies over the film. */
  saw: string | null;
  /** Pointed at, here or in the list of comments. */
  lit: string | null;
}

export const useOpenMarks = create<OpenMarks>(() => ({ open: null, saw: null, lit: null }));

const refOf = ({ comment: { analyticsRef = '' } }: ReviewerMark) =>
  /^[\da-f]{32}$/.test(analyticsRef) ? analyticsRef : '';

export function openMark(mark: ReviewerMark, place: MarkPlace, from: 'mark' | 'bar' | 'reviews_card', stacked = false) {
  const { changed, comment } = mark;
  track(`reviewer_mark_opened:${comment.anchor!.kind}:${changed}:${stacked}:${from}:${refOf(mark)}`);
  useOpenMarks.setState({ open: { id: mark.id, place }, saw: null });
}

export const closeMark = () => useOpenMarks.setState({ open: null, saw: null });

export function showWhatTheySaw(mark: ReviewerMark): void {
  track(`reviewer_mark_saw_flipped:${refOf(mark)}`);
  useOpenMarks.setState({ saw: mark.id });
}

export const backToLive = () => useOpenMarks.setState({ saw: null });
