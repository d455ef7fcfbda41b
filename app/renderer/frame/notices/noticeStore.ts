import type {
  LastWords,
  NoticeAction,
  NoticeArea,
  NoticeChannel,
  NoticeOptions,
  NoticeTone,
} from '@vantora/studio-contracts/notices.ts';
import { useMemo } from 'react';
import { create } from 'zustand';
import { createNoticeClock } from './noticeClock.ts';

export interface PostedNotice extends NoticeOptions {
  id: number;
  area: NoticeArea;
  message: string;
  tone: NoticeTone;
  action?: NoticeAction | undefined;
  /** Work under way: a spinner in place of the mark. */
  busy?: true;
}

const inView = 3;
const shownMs = { info: 6_000, error: 10_000 };

/** Oldest first. `held`: the pointer is over the stack, so nothing runs out. */
const useStack = create<{ notices: PostedNotice[]; held: boolean }>(() => ({ notices: [], held: false }));
const clock = createNoticeClock((id) => leaveNotice(id));
const leaving = new Set<number>();
let lastId = 0;

export function noticeChannel(area: NoticeArea): NoticeChannel {
  return {
    showNotice(message, tone = 'info', action, options = {}) {
      const notice = { ...options, id: ++lastId, area, message, tone, action: action ?? undefined };
      const { notices } = useStack.getState();
      place([...notices.filter((old) => options.distinct || !says(old, area, message)), notice]);
    },
    dismissNotice(message) {
      for (const notice of useStack.getState().notices) if (says(notice, area, message)) leaveNotice(notice.id);
    },
  };
}

/** Lasting work with its own Cancel; `update` changes the words, `end` takes the notice away. */
export function progressNotice(area: NoticeArea, message: string, onCancel?: () => void) {
  const id = ++lastId;
  const action = onCancel && { label: 'Cancel', run: onCancel };
  place([
    ...useStack.getState().notices,
    { id, area, message, tone: 'info', busy: true, untilDismissed: true, action },
  ]);
  return {
    update(words: string) {
      const notices = useStack.getState().notices.map((old) => (old.id === id ? { ...old, message: words } : old));
      useStack.setState({ notices });
    },
    end(left?: LastWords) {
      leaveNotice(id);
      if (!left) return;
      // Whoever began long work may be away when it fails.
      const how = { distinct: true, leavesFocus: true, untilDismissed: left.tone === 'error' };
      noticeChannel(area).showNotice(left.message, left.tone, left.action, how);
    },
  };
}

export function useNotices(area: NoticeArea): NoticeChannel {
  return useMemo(() => noticeChannel(area), [area]);
}

export function useNoticeStack() {
  return useStack();
}

export function holdNotices(held: boolean): void {
  useStack.setState({ held });
  keepTime();
}

/** Nothing runs out under the pointer, nor in a window that nobody sees. */
function keepTime() {
  clock.hold(useStack.getState().held || document.hidden);
}

/** For whoever shows the notices. Returns its stop. */
export function followVisibility(): () => void {
  keepTime();
  document.addEventListener('visibilitychange', keepTime);
  return () => document.removeEventListener('visibilitychange', keepTime);
}

export function dismissByPerson(notice: PostedNotice, manner?: 'swipe'): void {
  notice.onDismiss?.();
  leaveNotice(notice.id, manner);
}

/** Plays the way out and then closes the gap; a notice that is leaving leaves once. */
export function leaveNotice(id: number, manner: 'fade' | 'swipe' = 'fade'): void {
  if (leaving.has(id)) return;
  leaving.add(id);
  clock.stop(id);
  const card = document.querySelector(`[data-notice="${id}"]`);
  const travel = manner === 'swipe' ? { transform: 'translateX(120%)' } : {};
  const animation = card?.animate?.([{}, { opacity: 0, ...travel }], { duration: 100, fill: 'forwards' });
  const remove = () => {
    leaving.delete(id);
    const rest = useStack.getState().notices.filter((notice) => notice.id !== id);
    place(rest);
    if (rest.length === 0) holdNotices(false);
  };
  if (animation) animation.finished.then(remove, remove);
  else remove();
}

function place(notices: PostedNotice[]) {
  const gone = useStack.getState().notices.filter((old) => !notices.some(({ id }) => id === old.id));
  for (const { id } of gone) clock.stop(id);
  useStack.setState({ notices });
  notices.forEach(({ id, tone, untilDismissed }, index) => {
    if (untilDismissed || leaving.has(id)) return;
    if (index < notices.length - inView) clock.queue(id);
    else clock.start(id, shownMs[tone]);
  });
}

function says(notice: PostedNotice, area: NoticeArea, message: string) {
  return notice.area === area && notice.message === message;
}
