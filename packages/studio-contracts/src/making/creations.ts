import type { PayNeed } from '../account/accountState.ts';
import type { DropPlace } from '../edits/callbacks.ts';
import type { Epoch, ProjectPath, Seconds } from '../units.ts';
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
  generate_audio?: boolean | undefined;
  seed?: number | undefined;
}

export interface MusicRequest extends Asked {
  kind: 'music';
  duration_seconds?: Seconds | undefined;
  instrumental?: boolean | undefined;
  lyrics?: string | undefined;
}

/** What a service shall make for the project; fields are named as the service has them. */
export type CreationRequest = ImageRequest | VideoRequest | MusicRequest;
export type CreationKind = CreationRequest['kind'];

export interface MadeFile {
  path: ProjectPath;
  sha?: string | undefined;
  bytes?: number | undefined;
  /** Of clips and music, where the service tells it. */
  seconds?: Seconds | undefined;
  /** Neither there nor elsewhere in the project. */
  missing?: boolean | undefined;
}

/** Media that a service makes for the project, from the wish to its files. */
export interface CreationRow {
  /** The request's id: asked for again under the same one, it is paid once. */
  id: string;
  /** Who asked: a page, or an agent's tool. */
  via: 'ui' | 'tool';
  input: CreationRequest;
  /** `running`: asked for just now. `waiting`: paid for, and followed until it is there. */
  state: 'running' | 'waiting' | 'done' | 'failed';
  files: MadeFile[];
  /** A sentence for the person. */
  message: string | null;
  /** What is missing before it can be paid. */
  need: PayNeed | null;
  createdAt: Epoch;
  /** Where in the film it shall stand, until it has been put there. */
  place?: DropPlace | undefined;
}
