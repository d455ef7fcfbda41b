import { platformWords } from '@vantora/studio-contracts/platformWords.ts';

/** How texts name the parts of this computer and its keys. */
export const systemWords = platformWords(navigator.userAgent);

export const isMac = systemWords.system === 'macOS';

/** Command on macOS, Control elsewhere. */
export function holdsCommand(event: { metaKey: boolean; ctrlKey: boolean }): boolean {
  return isMac ? event.metaKey && !event.ctrlKey : event.ctrlKey && !event.metaKey;
}
