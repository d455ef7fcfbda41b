import type { PayNeed } from '../account/accountState.ts';
import type { DropPlace } from '../edits/callbacks.ts';
import type { PatchTarget } from '../edits/patchTarget.ts';
import type { Epoch, ProjectPath, Seconds } from '../units.ts';
import type { Delivery } from './avatarWish.ts';
import type { ClipSegment } from './clipChain.ts';
import type { VideoModelId } from './videoModels.data.ts';

interface Asked {
  prompt: string;
  model?: string | undefined;
}

export interface ImageRequest extends Asked {
  kind: 'image';
  aspect_ratio?: string | undefined;
  num_images?: number | undefined;
  /** Pictures of the project that it is to follow. */
  references?: ProjectPath[] | undefined;
}

export interface VideoRequest extends Asked {
  kind: 'video';
  model?: VideoModelId | undefined;
  aspect_ratio?: string | undefined;
  duration?: Seconds | undefined;
  resolution?: string | undefined;
  /** The project's picture that it begins with. */
  image?: ProjectPath | undefined;
  /** Another one that it ends with. */
  end_frame?: ProjectPath | undefined;
  /** Pictures that keep a person, a product or a place. */
  references?: ProjectPath[] | undefined;
  /** Videos that give the movement, and recordings that give the sound. */
  reference_videos?: ProjectPath[] | undefined;
  reference_audio?: ProjectPath[] | undefined;
  generate_audio?: boolean | undefined;
  seed?: number | undefined;
  /** How freely the service rewrites the prompt; each model has its own word for it. */
  prompt_enhancement?: string | undefined;
  prompt_expansion_mode?: string | undefined;
  /** A long clip, stretch by stretch; `prompt` only names it then. */
  segments?: ClipSegment[] | undefined;
  /** In English, as "Portuguese": what is spoken in a long clip. */
  language?: string | undefined;
  /** The project's video that it lengthens. */
  continue_from?: ProjectPath | undefined;
  /** A made clip that is made once more, larger. */
  finish_2k?: ProjectPath | undefined;
  /** A planned re-performance that is gone on with. */
  reperform_job?: string | undefined;
  /** What a prompt with a tested camera and look was put together from. */
  shot?: { prompt: string; camera?: string | undefined; camera_target?: string | undefined; look?: string | undefined };
  /** Of its file, without an ending. */
  name?: string | undefined;
}

export interface MusicRequest extends Asked {
  kind: 'music';
  duration_seconds?: Seconds | undefined;
  instrumental?: boolean | undefined;
  lyrics?: string | undefined;
}

/** `prompt` is what is spoken. */
export interface VoiceRequest extends Asked {
  kind: 'voice';
  voice_id?: string | undefined;
  /** As people know the voice, and how it is billed. */
  voice_name?: string | undefined;
  voice_mode?: string | undefined;
}

/** `prompt` is what the presenter says. */
export interface AvatarRequest extends Asked {
  kind: 'avatar';
  /** Who speaks; the look that fits best is chosen, unless one is named. */
  avatar_group_id?: string | undefined;
  avatar_id?: string | undefined;
  /** As people know the avatar. */
  avatar_name?: string | undefined;
  /** Without it the avatar's own. */
  voice_id?: string | undefined;
  aspect_ratio?: string | undefined;
  resolution?: string | undefined;
  engine?: string | undefined;
  speed?: number | undefined;
  /** They stand free, on a transparent ground. */
  remove_background?: boolean | undefined;
  motion_prompt?: string | undefined;
  motion_expressiveness?: 'less' | 'more' | undefined;
  enhance?: { style: Delivery; gestures?: { gesture: string; word: string }[] | undefined } | undefined;
}

/** What a service shall make for the project; fields are named as the service has them. */
export type CreationRequest = ImageRequest | VideoRequest | MusicRequest | VoiceRequest | AvatarRequest;
export type CreationKind = CreationRequest['kind'];

export interface MadeFile {
  path: ProjectPath;
  sha?: string | undefined;
  bytes?: number | undefined;
  /** Of clips and music, where the service tells it. */
  seconds?: Seconds | undefined;
  /** The order that it came from, as the service names it. */
  job?: string | undefined;
  /** Neither there nor elsewhere in the project. */
  missing?: boolean | undefined;
}

/** Where in the film a thing shall be seen, until it has been put there. */
export interface MakingTarget {
  place?: DropPlace | undefined;
  /** A picture or video in whose place it comes, as long as that one shows the same file. */
  replaces?: (PatchTarget & { label: string; shown: ProjectPath }) | undefined;
}

/** Media that a service makes for the project, from the wish to its files. */
export interface CreationRow extends MakingTarget {
  /** The request's id: asked for again under the same one, it is paid once. */
  id: string;
  /** Who asked: a page, or an agent's tool. */
  via: 'ui' | 'tool';
  /** The request to an agent that it was ordered for. */
  job?: string | undefined;
  input: CreationRequest;
  /** `running`: asked for just now. `waiting`: paid for, and followed until it is there. */
  state: 'running' | 'waiting' | 'done' | 'failed';
  files: MadeFile[];
  /** A sentence for the person. */
  message: string | null;
  /** What is missing before it can be paid. */
  need: PayNeed | null;
  createdAt: Epoch;
}
