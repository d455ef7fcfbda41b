import type { PageInput, WindowGuard } from '@vantora/shell/types.ts';

const pressLifeMs = 1000;
const communityPauseMs = 3000;

/** A mouse button or key that a person used to press something; typing and moving do not count. */
export function isPress(input: PageInput, pending: boolean): boolean {
  if (input.type === 'rawKeyDown') return !input.repeat && (input.key === 'Enter' || input.key === ' ');
  return input.button === 'left' && (input.type === 'mouseDown' || pending);
}

export interface GuardParts {
  /** The origin of the page that the window shows. */
  origin: string;
  openOutside: (address: string) => void;
  /** Invitations of the app's own; they open without a press, but not in a row. */
  communityLinks?: readonly string[];
  now?: () => number;
}

const pageHost = (url: URL | null) =>
  url && /^[a-z0-9-]+\.page\.localhost$/.test(url.hostname) ? url.hostname : undefined;
const parse = (address: string) => (URL.canParse(address) ? new URL(address) : null);

/** The page stays on the app's address; a link leaves for the person's browser right after a real press, one a press. */
export function keepToAppOrigin({ origin, openOutside, communityLinks = [], now = Date.now }: GuardParts): WindowGuard {
  let pressedAt: number | undefined;
  let communityAt = -Infinity;
  const firstHosts = new Map<string, string>();

  function leave(address: string) {
    if (communityLinks.includes(address)) {
      if (now() - communityAt < communityPauseMs) return;
      communityAt = now();
      openOutside(address);
    } else if (address.startsWith('https://') && pressedAt !== undefined && now() - pressedAt <= pressLifeMs) {
      pressedAt = undefined;
      openOutside(address);
    }
  }

  return {
    input(input) {
      if (isPress(input, pressedAt !== undefined)) pressedAt = now();
    },
    navigate({ url, frameId }) {
      const to = parse(url);
      if (frameId === undefined) {
        if (to?.origin === origin) return true;
        leave(url);
        return false;
      }
      const host = pageHost(to);
      // A frame that shows a project's page must not carry its view of the project elsewhere.
      const first = firstHosts.get(frameId);
      if (first !== undefined) return host === first;
      if (host !== undefined) firstHosts.set(frameId, host);
      return true;
    },
    newWindow: leave,
  };
}
