import type { PaidAnswer } from '../../account/paidAnswer.ts';
import type { Folder, ProjectPath, Seconds } from '../../units.ts';
import { call } from '../entry.ts';

export interface Avatar {
  id: string;
  name: string;
  createdAt?: string;
  state: string;
}

type Refusal = Extract<PaidAnswer<never>, { at: 'refused' }>;

export const avatarsBridge = {
  'avatars:list': call<() => { avatars: Avatar[] } | Refusal>({ tab: true }),
  /** A code that the person's phone opens; `seconds` until it ends. */
  'avatars:phoneCode': call<(options: { lang: string }) => { code: string; url: string; seconds: Seconds } | Refusal>({
    tab: true,
  }),
  'avatars:phoneStatus': call<(options: { code: string }) => Record<string, unknown>>({ tab: true }),
  'avatars:phoneTake': call<
    (options: {
      projectPath: Folder;
      code: string;
    }) => { relPath: ProjectPath; path: string; seconds: Seconds } | Refusal
  >({ tab: true }),
  'avatars:fitDelivery': call<
    (options: {
      projectPath: Folder;
      script: string;
      strength: number;
      id: string;
    }) => { text: string } | { refused: string }
  >({ tab: true }),
  'avatars:stopFit': call<(options: { id: string }) => { stopped: boolean }>({ tab: true }),
  'avatars:render': call<
    (options: {
      projectPath: Folder;
      /** The same id is paid once. */
      requestId: string;
      ask: Record<string, unknown>;
      like?: { src: ProjectPath; at: Seconds; to: Seconds; punch?: boolean };
    }) => PaidAnswer<{ path: ProjectPath; joins?: boolean }>
  >({ tab: true }),
};
