import type { CatalogItem } from '@vantora/studio-contracts/bridge/areas/catalog.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { chatHost, type ChatHost } from '../frame/hosts/hosts.ts';
import type { BrandReference, PromptMoment, PromptTemplate, ReferenceOf } from './references/referenceRecords.ts';

/** What a pill with a clip shows when it is pressed. */
export interface Idea {
  key: string;
  name: string;
  details: string;
  clip: string;
  still: string | undefined;
}

type Recipe = 'youtube' | 'podcast' | 'clips' | 'footage';

export interface RecipeState {
  name: string;
  /** It has the chat's drops for itself. */
  takesDrops: boolean;
  begun: boolean;
  phase: 'running' | 'stopped' | 'failed' | 'done';
  hasRecording: boolean;
  recordingFinished: boolean;
  needs: 'folder' | 'video';
}

export interface RecipeAsk {
  recipe: Recipe;
  words: string;
  video: ReferenceOf<'file'> | undefined;
}

export type ReferenceSource =
  | { kind: 'file'; path: string }
  | { kind: 'link'; path: string; url: string; items: { path: string }[] }
  | { kind: 'example'; id: string };

export interface ReferenceStart {
  source: ReferenceSource | null;
  idea: string;
  link: string;
}

declare module '../frame/hosts/hosts.ts' {
  interface ChatHost {
    ideas: {
      moments: () => PromptMoment[];
      templates: () => PromptTemplate[];
      momentPicked: (moment: PromptMoment, origin: 'home' | 'chat') => void;
      preview: (ideas: Idea[], index: number, at: HTMLElement) => void;
    };
    catalog: { list: () => Promise<CatalogItem[]> };
    voiceLibrary: { list: () => ReferenceOf<'voice'>[] };
    avatarLibrary: { list: () => ReferenceOf<'avatar'>[] };
    brandKits: {
      read: () => void;
      /** Null: Home. */
      chosen: (project: Folder | null) => string | null;
      /** Opens the picker; null when it is closed without a choice. */
      choose: (project: Folder | null) => Promise<{ id: string; name: string } | null>;
      apply: (project: Folder, kit: string | null) => Promise<void>;
      show: (brand: BrandReference) => void;
    };
    referenceVideos: {
      examples: () => { id: string; name: string; clip?: string; still?: string }[];
      /** Whether somebody pays for what it makes. */
      canGoAhead: (hasOwnKey: boolean) => Promise<boolean>;
      open: (start: ReferenceStart, surface?: string) => void;
      bringExample: (project: Folder, id: string) => Promise<ProjectPath[]>;
    };
    recipes: {
      fromRequest: (words: string, options: { wide: boolean; recording: boolean }) => Recipe | null;
      isAvailable: (recipe: Recipe, project: Folder | null) => boolean;
      stateOf: (project: Folder) => RecipeState | undefined;
      /** `draft`: as it was typed, to be given back. */
      open: (project: Folder | null, ask: RecipeAsk & { draft: string }) => void;
    };
    footage: { start: (video: ReferenceOf<'file'>) => Promise<boolean> };
    linkedVideos: { save: (url: string) => Promise<void> };
  }
}

/** A part of the app that the composer leads to. What is not there is not offered. */
export function neighbour<Name extends keyof ChatHost>(name: Name): ChatHost[Name] | undefined {
  return name in chatHost ? chatHost[name] : undefined;
}
