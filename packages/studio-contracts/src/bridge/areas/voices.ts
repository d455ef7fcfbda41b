import type { PaidAnswer } from '../../account/paidAnswer.ts';
import type { Folder, ProjectPath } from '../../units.ts';
import type { HeardSpeaker } from '../../words/heardSpeaker.ts';
import { call } from '../entry.ts';

export interface Voice {
  voice_id: string;
  name: string;
  preview_audio_url?: string;
  type?: string;
  status?: string;
  [detail: string]: unknown;
}

export const voicesBridge = {
  /** `next`: by type, the token of the next page. */
  'voices:list': call<
    (page: { type?: string; token?: string }) => PaidAnswer<Voice[]> & { next?: Record<string, string | null> }
  >({
    tab: true,
  }),
  'voices:avatar': call<(avatarId: string) => PaidAnswer<Voice>>({ tab: true }),
  'voices:clone': call<
    (
      what: { at: 'recording'; bytes: Uint8Array; name: string; consent: boolean } | { at: 'resume'; voice_id: string },
    ) => PaidAnswer<Voice>
  >({ tab: true }),
  'voices:mirror': call<
    (what: { projectPath: Folder; voice_id: string; bytes: Uint8Array }) => PaidAnswer<{ path: ProjectPath }>
  >({ tab: true }),
  /**
   * A video of the project in which people speak with another voice; without `speakers` all of them. `isCut`: it holds only
   * the beginning of the recording.
   */
  'voices:mirrorVideo': call<
    (what: {
      projectPath: Folder;
      recording: ProjectPath;
      voice_id: string;
      speakers?: string[];
    }) => PaidAnswer<{ path: ProjectPath; isCut: boolean }>
  >({ tab: true }),
  /** `refused`: why nobody in the recording can have another voice. */
  'voices:speakers': call<
    (project: Folder, recording: ProjectPath) => { speakers: HeardSpeaker[] } | { refused: string }
  >({ tab: true }),
};
