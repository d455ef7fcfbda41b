/** The part of the app that speaks. Notices of one area with the same words replace each other. */
export type NoticeArea =
  | 'agent'
  | 'billing'
  | 'captions'
  | 'chat'
  | 'editor'
  | 'home'
  | 'onboarding'
  | 'inspirations'
  | 'launch'
  | 'media'
  | 'nav'
  | 'palette'
  | 'preview'
  | 'sessions'
  | 'share'
  | 'styles'
  | 'sync'
  | 'tabs'
  | 'timeline';

export type NoticeTone = 'info' | 'error';

export interface NoticeAction {
  label: string;
  /** The notice stays until `dismiss` is called. */
  run: (dismiss: () => void) => unknown;
}

/** What work that has its own line leaves in its place. */
export interface LastWords {
  tone?: NoticeTone;
  message: string;
  action?: NoticeAction;
}

export interface NoticeOptions {
  /** Keeps it beside another notice of the same words. */
  distinct?: boolean;
  /** Has no time limit. */
  untilDismissed?: boolean;
  /**
   * False: its action takes the focus, as for what was done by a key. Without it, only that of a notice that stays until
   * it is dismissed does.
   */
  leavesFocus?: boolean;
  secondary?: NoticeAction;
  /** The person sent it away; not called when its time was over. */
  onDismiss?: () => void;
}

export interface NoticeChannel {
  showNotice(message: string, tone?: NoticeTone, action?: NoticeAction | null, options?: NoticeOptions): void;
  dismissNotice(message: string): void;
}
