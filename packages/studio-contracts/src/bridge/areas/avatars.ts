import type { PaidAnswer } from '../../account/paidAnswer.ts';
import type { Epoch, Folder, ProjectPath, Seconds } from '../../units.ts';
import { call, event } from '../entry.ts';

export type AvatarPhase = 'consent' | 'preparing' | 'ready' | 'failed' | 'gone';

/** One of the person's own. */
export interface Avatar {
  id: string;
  name: string;
  /** How many there are of them. */
  looks?: number | undefined;
  createdAt?: Epoch | undefined;
  state: AvatarPhase;
}

export interface AvatarProgress {
  group: string;
  state: AvatarPhase;
  /** The page where the person in it agrees. */
  consentUrl?: string;
  /** A sentence, while it is not ready. */
  message?: string;
}

type Refusal = Extract<PaidAnswer<never>, { at: 'refused' }>;

export const avatarsBridge = {
  'avatars:list': call<() => { avatars: Avatar[] } | Refusal>({ tab: true }),
  'avatars:changed': event<void>({ tab: true }),
  /** Of a photo or a recording; the same again is paid once. `consent`: the person said that whoever is in it agrees. */
  'avatars:create': call<
    (
      what: { name: string; consent: boolean } & (
        | { bytes: Uint8Array; type: string }
        | { project: Folder; footage: ProjectPath }
      ),
    ) => AvatarProgress | Refusal
  >({ tab: true }),
  /** `newLink`: the page of consent is wanted once more. */
  'avatars:state': call<(group: string, options?: { newLink?: boolean }) => AvatarProgress | Refusal>({ tab: true }),
  /** In credits of the plan. */
  'avatars:price': call<() => number>({ tab: true }),
  /** A code that the person's phone opens; `seconds` until it ends. */
  'avatars:phoneCode': call<(options: { lang: string }) => { code: string; url: string; seconds: Seconds } | Refusal>({
    tab: true,
  }),
  'avatars:phoneStatus': call<
    (options: { code: string }) => { state: 'waiting' | 'recording' | 'done' | 'ended' } | Refusal
  >({
    tab: true,
  }),
  'avatars:phoneTake': call<
    (options: {
      projectPath: Folder;
      code: string;
    }) => { relPath: ProjectPath; path: string; seconds: Seconds } | Refusal
  >({ tab: true }),
  /** A script in words that are easier to say. `strength`: from 0, hardly changed, to 1. `id`: to stop it by. */
  'avatars:fitDelivery': call<
    (options: {
      projectPath: Folder;
      script: string;
      strength: number;
      id: string;
    }) => { text: string } | { refused: string }
  >({ tab: true }),
  'avatars:stopFit': call<(options: { id: string }) => { stopped: boolean }>({ tab: true }),
};
