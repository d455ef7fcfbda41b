import type { IconName } from '@vantora/kit/icons/icons.data.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { ReactNode } from 'react';

/** What the sync panel leads to. A state that an action answers takes the panel's place. */
export interface SyncActions {
  project: Folder;
  /** Why none of them can begin now. */
  blocked: string | null;
  /** Begins to sync the project with the workspace that the person is in, and sends it. */
  startAndSend: () => void;
  send: (note?: string) => void;
  get: () => void;
  check: () => void;
  cancel: () => void;
  /** The project keeps its files and loses its tie to the cloud. */
  stop: () => void;
  signIn: () => void;
  /** Settles once the person is there, or has given up. */
  switchWorkspace: (id: string) => Promise<void>;
  /** Opens the form for a copy that does not sync. */
  copy: () => void;
  compare?: () => void;
  sendCombined?: () => void;
}

/** What the sync panel shows of one state. */
export interface SyncPanel {
  title: string;
  detail?: string;
  /** Beside the title. A person stands there for what they have sent. */
  sign: { person: string } | { icon: IconName | 'spinner'; tone?: 'waiting' | 'failed' };
  content?: ReactNode;
  /** Behind the dots: for a project that has a copy in the cloud. "local": one that cannot reach it. */
  more?: 'all' | 'local';
}
