import { call, event } from '../entry.ts';

/** Somebody else's project that a link asks to open, and how far that is. */
export type ShareOpening = { id: string } & (
  | { at: 'loading' }
  | {
      at: 'choose';
      projectId: string;
      title: string;
      owner: string | null;
      space: string | null;
      versionLabel: string;
      /** It can only be copied. */
      copyOnly: boolean;
      work: WorkCard | null;
      /** Null: there is no version with files to copy. */
      copy: { versionId: string; label: string } | null;
    }
  | { at: 'linking'; title: string; owner: string | null }
  /** `fraction`: from 0 to 1. */
  | { at: 'copying'; title: string; label: string; fraction: number }
  | { at: 'failed'; sentence: string; offers: 'try_again' | 'sign_in' | 'update' | 'none' }
);

/** Working on the owner's project itself. */
export type WorkCard =
  /** The person already does; `unsent`: with changes that the owner does not have. */
  | { at: 'linked'; unsent: boolean }
  /** `newer`: the owner has gone on since the version of the link. */
  | { at: 'open'; newer: boolean };

export const shareOpenBridge = {
  'shareOpen:current': call<() => ShareOpening | null>({ tab: true }),
  'shareOpen:changed': event<ShareOpening | null>({ tab: true }),
  'shareOpen:linked': event<void>({ tab: true }),
  'shareOpen:work': call<(id: string) => void>({ tab: true }),
  'shareOpen:copy': call<(id: string, versionId: string) => void>({ tab: true }),
  'shareOpen:retry': call<(id: string) => void>({ tab: true }),
  'shareOpen:dismiss': call<(id: string) => void>({ tab: true }),
};
