import type { Seconds } from '../units.ts';

export interface VideoModel {
  /** As people know it. */
  name: string;
  /** The smallest first. */
  resolutions: readonly string[];
  defaultResolution: string;
  aspects: readonly string[];
  /** Where it makes only some shapes: at which resolutions, and which. */
  narrow?: { resolutions: readonly string[]; aspects: readonly string[] };
  /** Takes parts of seconds. */
  fractional: boolean;
  min: Seconds;
  max: Seconds;
  /** Characters of a prompt. */
  prompt: number;
  /** The most references of each kind. */
  images: number;
  videos: number;
  audio: number;
  /** Takes an exact first and last frame. */
  frames: boolean;
}

const aspects = ['16:9', '9:16', '1:1', '4:3', '3:4', '21:9'];

export const videoModels = {
  'zentrik-tessel-1': {
    name: 'Tessel 1',
    resolutions: ['768p', '1080p', '2k'],
    defaultResolution: '768p',
    aspects,
    narrow: { resolutions: ['1080p', '2k'], aspects: ['16:9', '9:16'] },
    fractional: false,
    min: 5,
    max: 30,
    prompt: 5000,
    images: 9,
    videos: 1,
    audio: 0,
    frames: true,
  },
  'minimax-h3-max': {
    name: 'MiniMax H3 Max',
    resolutions: ['768p', '1080p'],
    defaultResolution: '768p',
    aspects,
    fractional: true,
    min: 0.92,
    max: 15,
    prompt: 5000,
    images: 9,
    videos: 3,
    audio: 3,
    frames: true,
  },
  'seedance-2.5': {
    name: 'Seedance 2.5',
    resolutions: ['480p', '720p', '1080p'],
    defaultResolution: '720p',
    aspects: [...aspects, 'adaptive'],
    fractional: false,
    min: 4,
    max: 30,
    prompt: 4000,
    images: 30,
    videos: 10,
    audio: 0,
    frames: false,
  },
} as const satisfies Record<string, VideoModel>;

export type VideoModelId = keyof typeof videoModels;
export const videoModelIds = Object.keys(videoModels) as VideoModelId[];
export const defaultVideoModel: VideoModelId = 'zentrik-tessel-1';
export const defaultAspect = '16:9';

export const isVideoModel = (id: string): id is VideoModelId => Object.hasOwn(videoModels, id);
