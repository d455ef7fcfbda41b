import type { UpdateStatus } from '@vantora/studio-contracts/updates/updateStatus.ts';

export type Installing = Extract<UpdateStatus, { state: 'installing' }>;
type Spoken = Omit<Installing, 'percent'> & { percent?: number | undefined };
type Available = Extract<UpdateStatus, { state: 'available' }>;
/** With these there is a ring at the top of the window. */
export type GlyphStatus = Extract<UpdateStatus, { state: 'installing' | 'error' | 'browser-download' }>;

/** What the button does that starts it. */
export function offerName({ rollback, version }: Available): string {
  if (rollback) return `Go back to ${version || 'the last good version'}`;
  return version ? `Update to ${version}` : 'Update Vantora';
}

const phases: Record<string, string> = {
  preparing: 'Getting ready',
  checking: 'Checking the download',
  gatekeeper: 'Checking the download',
  extracting: 'Unpacking',
  authorizing: 'Waiting for your password',
  waiting: 'Waiting to restart',
  quitting: 'Restarting',
};

/** "Downloading b119 · 42%"; `percent` is left out where it would be read aloud. */
export function installWords({ percent, phase, rollback, stalled, version }: Spoken): string {
  if (stalled) return 'The update has stopped moving';
  if (phase in phases) return phases[phase]!;
  const doing = rollback ? `Going back to ${version}` : `Downloading ${version || 'the update'}`;
  return percent === undefined ? doing : `${doing} · ${Math.round(percent)}%`;
}

export const hasGlyph = (status: UpdateStatus): status is GlyphStatus =>
  status.state === 'installing' || status.state === 'error' || status.state === 'browser-download';

export function glyphName(status: GlyphStatus): string {
  if (status.state === 'installing') return installWords(status);
  if (status.state === 'browser-download') return `Your browser has ${status.version || 'the new version'}`;
  return status.retry ? 'The update didn’t install' : 'Vantora couldn’t look for updates';
}

/** Not only that it has not looked yet. */
export const isUnavailable = (status: UpdateStatus): boolean =>
  status.state === 'idle' && Boolean(status.reason ?? status.disabled);

/** In the settings, under the version. `pinned`: the build that the person stays on. */
export function statusLine(status: UpdateStatus, pinned: string | undefined): string {
  switch (status.state) {
    case 'idle':
      return isUnavailable(status) ? 'Updates are not available in this build.' : '';
    case 'checking':
      return 'Checking for updates…';
    case 'up-to-date':
      return pinned ? `Staying on ${pinned}` : 'You’re on the latest';
    case 'available':
      return `${status.version || 'An update'} is ready. Restart to apply.`;
    case 'installing':
    case 'error':
    case 'browser-download':
      return glyphName(status);
  }
}

/** 0 to 1: how full the ring is. Once all is here it stays full. */
export function filledTo({ percent, phase }: Installing): number {
  if (percent !== undefined && !(phase in phases)) return percent / 100;
  return phase === 'downloading' || phase === 'preparing' ? 0 : 1;
}

/** By the kind of work, as the quit knows it. */
const holding: Record<string, (film?: string) => string> = {
  agents: (film = 'a film') => `An agent is writing ${film}`,
  exports: (film = 'A film') => `${film} is exporting`,
  imports: (film = 'a film') => `Media is coming into ${film}`,
  publishing: (film = 'A film') => `${film} is being uploaded`,
  styles: () => 'The style of a film is being saved',
  recordings: () => 'The camera or the microphone is on',
  backgrounds: () => 'A background is being removed',
  'moving projects': () => 'Projects are being moved',
  'stream clips': () => 'Your stream is being watched for clips',
  'stream posts': () => 'Clips of your stream are about to be posted',
};

/** What the restart waits for, of one film or of none in particular. */
export const holderWords = (kind: string, film?: string): string =>
  holding[kind]?.(film) ?? `Something still works on ${film ?? 'your films'}`;

/** How the person installs what their browser has fetched. */
export const browserDownloadWords = {
  linux: 'Quit Vantora, then open the download (the AppImage or the .deb); your films stay as they are.',
  windows: 'Unzip the download into a new folder and open Vantora from there from now on; your films stay as they are.',
  mac: 'Open the download and run Install Vantora; it replaces this copy, and your films stay as they are.',
};
