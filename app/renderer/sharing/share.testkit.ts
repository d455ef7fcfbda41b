/*
 * Stands in for the desktop bridge so that sharing code can run without the app. `playBridge` puts
 * the fake on `globalThis.desktop` and returns it with `house`, the one object its calls read and
 * write: a test sets fields there to decide the answers, and reads `steps` for the noted calls in
 * their order. The page and video builders supply a filled record, of which a test names just what
 * differs.
 */
import type { Desktop } from '@vantora/studio-contracts/bridge/desktop.ts';
import type { LastExport } from '@vantora/studio-contracts/exports/exportRecords.ts';
import type { ReviewGrant, ReviewProgress, ReviewStatus } from '@vantora/studio-contracts/sharing/reviewRecords.ts';
import { useAccount } from '../account/accountStore.ts';

type Ended = Parameters<Parameters<Desktop['renders']['onEnded']>[0]>[0];

export const film = '/films/holm';

export const signIn = (name: string) => useAccount.setState({ account: { state: 'signed-in', email: name, name } });

/**
 * The merge is shallow: a `version` or `space` given in `more` replaces the default one whole.
 */
export const page = (more: Partial<ReviewStatus> = {}): ReviewStatus => ({
  projectId: 'r1',
  url: 'https://holm.example/first-boat',
  access: 'public',
  role: 'commenter',
  space: { id: 's1', name: 'Holm Ferries' },
  entitlements: { workspace_id: 's1', allowed_collaborative_access_modes: ['team', 'invite'], can_offer_edit: true },
  version: { last: { exportedAt: 0, current: true }, source: 'ready', exporting: null, failure: null },
  ...more,
});

export const video = (more: Partial<LastExport> = {}): LastExport => ({
  id: 'e0',
  filename: 'holm.mp4',
  current: true,
  settings: null,
  ...more,
});

function channel<Told>() {
  const hearers = new Set<(told: Told) => void>();
  return {
    // Works on a copy, so a hearer that leaves or joins during the telling does not change who is
    // told this time.
    tell: (told: Told) => [...hearers].forEach((hear) => hear(told)),
    listen(hear: (told: Told) => void) {
      hearers.add(hear);
      return () => void hearers.delete(hear);
    },
  };
}

/** The bridge as one project's sharing needs it, with a page that keeps what it is told. */
export function playBridge() {
  const progress = channel<ReviewProgress>();
  const ended = channel<Ended>();
  const house = {
    page: null as ReviewStatus | null,
    last: null as LastExport | null,
    storyboard: false,
    grants: [] as ReviewGrant[],
    steps: [] as string[],
    tell: progress.tell,
    endRender: (more: Partial<Ended>) =>
      ended.tell({ id: 'e1', projectPath: film, complete: true, cancelled: false, entry: 'panel', ...more }),
  };
  const note = (step: string) => void house.steps.push(step);
  // Stores and answers the same record, so a later `status` gives back what `share` or
  // `addVersion` returned. A page the test had put there is replaced by the default one, whatever
  // access was asked for.
  const published = () => (house.page = page());
  const review = {
    onProgress: progress.listen,
    status: async () => house.page,
    issue: async () => null,
    refusal: async () => null,
    destination: async () => ({ id: 's1', name: 'Holm Ferries', signedIn: true, entitlements: null }),
    storyboardReady: async () => house.storyboard,
    share: async (_project: string, _space: undefined, access: string) => {
      note(`share ${access}`);
      return published();
    },
    addVersion: async () => {
      note('addVersion');
      return published();
    },
    grants: async () => ({ items: house.grants }),
    createGrant: async (_project: string, grant: { email: string }) => {
      note(`invite ${grant.email}`);
      return { grant: { id: grant.email, revision: 1, role: 'commenter', ...grant } };
    },
  };
  const bridge = {
    review,
    render: { lastExport: async () => house.last },
    renders: { onEnded: ended.listen },
    usage: { reportUsageLine: note },
    clipboard: { write: async (text: string) => note(`copied ${text}`) },
  };
  // The cast is needed because just a part of the bridge is built; code that reaches for another
  // area finds undefined there. Each call installs a new house in place of the former.
  globalThis.desktop = bridge as unknown as Desktop;
  return { ...bridge, house };
}
