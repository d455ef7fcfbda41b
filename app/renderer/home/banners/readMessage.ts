/** `caption`: a look of captions that the banner shows. */
export interface BannerAction {
  action: string;
  caption?: string;
}

type BannerMessage =
  | ({ banner: 'action' } & BannerAction)
  | { banner: 'progress'; share: number; ms: number }
  | { banner: 'done' }
  | { banner: 'focus' | 'press'; on: boolean }
  | { banner: 'wheel'; dx: number; dy: number; mode: number; ctrl: boolean };

/** What a banner says is a stranger's: only what has the right form counts. */
export function readMessage(data: unknown): BannerMessage | undefined {
  if (typeof data !== 'object' || data === null) return undefined;
  const { action, banner, caption, ctrl, dx, dy, mode, ms, on, share } = data as Record<string, unknown>;
  // Converts nothing, so the string "5" is no number here.
  const isFinite = (value: unknown): value is number => Number.isFinite(value);
  switch (banner) {
    case 'action':
      // One small letter, then up to 60 small letters, digits or hyphens; anything else drops the
      // whole message.
      if (typeof action !== 'string' || !/^[a-z][a-z\d-]{0,60}$/.test(action)) return undefined;
      // A caption that is no string is left out, and the action still counts.
      return { banner, action, ...(typeof caption === 'string' && { caption }) };
    case 'progress':
      if (!isFinite(share) || share < 0 || share > 1) return undefined;
      // The demo's last progress comes without ms; that becomes 0, as do negative values.
      return { banner, share, ms: isFinite(ms) && ms > 0 ? ms : 0 };
    case 'done':
      return { banner };
    case 'focus':
    case 'press':
      return typeof on === 'boolean' ? { banner, on } : undefined;
    case 'wheel':
      if (!isFinite(dx) || !isFinite(dy)) return undefined;
      // An unreadable mode counts as 0, which is pixels.
      return { banner, dx, dy, mode: isFinite(mode) ? mode : 0, ctrl: ctrl === true };
    default:
      return undefined;
  }
}
