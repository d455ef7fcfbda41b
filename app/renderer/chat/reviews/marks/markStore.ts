import { create } from 'zustand';
import { track } from '../../../frame/reports.ts';
import type { Film } from '../../../studio/film.ts';
import type { ReviewerMark } from './reviewerMarks.ts';

export type MarkPlace = 'picture' | 'bar' | 'board';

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

/** Takes the film to what a reviewer speaks of, and opens their card there. `stacked`: others share its pin. */
export function visitMark(
  { player }: Pick<Film, 'player'>,
  mark: ReviewerMark,
  from: 'mark' | 'bar' | 'reviews_card',
  {
    place = mark.comment.boardTarget ? 'board' : mark.points.length > 0 ? 'picture' : 'bar',
    stacked = false,
  }: { place?: MarkPlace; stacked?: boolean } = {},
): void {
  const { at, changed, comment } = mark;
  player.pause();
  if (at !== undefined) player.seek(at);
  const where = place === 'board' ? place : from;
  track(`reviewer_mark_opened:${comment.anchor!.kind}:${changed}:${stacked}:${where}:${refOf(mark)}`);
  useOpenMarks.setState({ open: { id: mark.id, place }, saw: null });
}

export const closeMark = () => useOpenMarks.setState({ open: null, saw: null });

export function showWhatTheySaw(mark: ReviewerMark): void {
  track(`reviewer_mark_saw_flipped:${refOf(mark)}`);
  useOpenMarks.setState({ saw: mark.id });
}

export const backToLive = () => useOpenMarks.setState({ saw: null });
