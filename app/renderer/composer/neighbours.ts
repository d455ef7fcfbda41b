import type { CatalogItem } from '@vantora/studio-contracts/bridge/areas/catalog.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useSyncExternalStore, type ComponentType } from 'react';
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

export interface ChosenKit {
  id: string;
  name: string;
  /** The first few, as CSS knows them. */
  colours: string[];
}

export interface DictationProps {
  surface: 'home' | 'chat' | 'comment';
  disabled: boolean;
  /** Puts what was said at the caret. */
  insert: (words: string) => void;
}

/** Tells of its changes until the answered stop. */
type Subscribe = (listener: () => void) => () => void;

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
    avatarLibrary: {
      list: () => ReferenceOf<'avatar'>[];
      /** Null: the person has given up. */
      create: () => Promise<ReferenceOf<'avatar'> | null>;
    };
    brandKits: {
      read: () => void;
      subscribe: Subscribe;
      /** Of a project, or of Home; the same record until it changes. */
      chosen: (project: Folder | null) => ChosenKit | null;
      /** Opens the picker; null when it is closed without a choice. */
      choose: (project: Folder | null) => Promise<ChosenKit | null>;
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
    DictationControl: ComponentType<DictationProps>;
    /** Whether what is written in a project's box is meant for its people. */
    team: { subscribe: Subscribe; isTarget: (project: Folder) => boolean };
    /** Menus that Zibbo can open for the person. Answers how to take one off the list. */
    guideMenus: { register: (menu: { name: string; items: string[]; setOpen: (open: boolean) => void }) => () => void };
    linkedVideos: { save: (url: string) => Promise<void> };
  }
}

/** A part of the app that the composer leads to. What is not there is not offered. */
export function neighbour<Name extends keyof ChatHost>(name: Name): ChatHost[Name] | undefined {
  return name in chatHost ? chatHost[name] : undefined;
}

const never: Subscribe = () => () => {};

export function useChosenKit(project: Folder | null): ChosenKit | null {
  const kits = neighbour('brandKits');
  return useSyncExternalStore(kits?.subscribe ?? never, () => kits?.chosen(project) ?? null);
}

export function useIsToTeam(project: Folder): boolean {
  const team = neighbour('team');
  return useSyncExternalStore(team?.subscribe ?? never, () => team?.isTarget(project) ?? false);
}
