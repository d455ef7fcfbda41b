/** A view posts to the channel of its own area; the notices of one channel replace each other by `id`. */
export type NoticeArea =
  | 'agent'
  | 'billing'
  | 'captions'
  | 'chat'
  | 'editor'
  | 'home'
  | 'media'
  | 'nav'
  | 'palette'
  | 'sessions'
  | 'share'
  | 'sync'
  | 'timeline';

export type NoticeTone = 'info' | 'error';

export interface NoticeAction {
  label: string;
  run: () => void;
}

export interface NoticeOptions {
  id?: string;
  /** Stays until it is dismissed or replaced. */
  stays?: boolean;
}

export interface NoticeChannel {
  showNotice(message: string, tone?: NoticeTone, action?: NoticeAction, options?: NoticeOptions): void;
  dismissNotice(id?: string): void;
}
