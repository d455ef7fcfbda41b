import type { CatalogItem } from '@vantora/studio-contracts/bridge/areas/catalog.ts';
import type { Feedback } from '@vantora/studio-contracts/bridge/areas/feedback.ts';
import type { Voice } from '@vantora/studio-contracts/bridge/areas/voices.ts';
import type {
  BrandReference,
  PromptMoment,
  PromptTemplate,
  ReferenceOf,
} from '@vantora/studio-contracts/chat/promptReferences.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { LogEntry } from '@vantora/studio-contracts/runs/logEntry.ts';
import type { StillMark } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { Folder, Point, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { ComponentType } from 'react';
import { createHostSlot } from './hostSlot.ts';

/** Tells of its changes until the answered stop. */
export type Subscribe = (listener: () => void) => () => void;

/** What the frame needs of the screens that stand in it. */
interface AppHost {
  /** Sends a request once more. */
  resend: (job: AgentJob) => Promise<void>;
}

/** What a pill with a clip shows when it is pressed. */
export interface Idea {
  key: string;
  name: string;
  details: string;
  clip: string;
  still: string | undefined;
  /** Width over height, until its picture tells. */
  shape?: number | undefined;
  /** The page that it comes from. */
  link?: string | undefined;
}

export interface ViewerFile {
  path: ProjectPath;
  label?: string | undefined;
  /** Numbers on a picture that was kept with a request. */
  marks?: readonly StillMark[];
  /** A page begins with what it is written in. */
  inCode?: true;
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
  /** `project`: what it was filmed from, where that is somebody's published project. */
  | { kind: 'link'; path: string; url: string; items: { path: string }[]; project?: Folder }
  | { kind: 'example'; id: string };

export interface ReferenceStart {
  source: ReferenceSource | null;
  idea: string;
  link: string;
}

export interface ChosenKit {
  id: string;
  name: string;
  /** As "#12343b"; the brand's main one is the first. */
  colours: readonly { name: string; hex: string }[];
  /** The families of its fonts. */
  fonts: readonly string[];
}

export interface DictationProps {
  surface: 'home' | 'chat' | 'comment';
  disabled: boolean;
  /** Puts what was said at the caret. */
  insert: (words: string) => void;
}

interface GuideVisit {
  target: HTMLElement;
  /** The visit ends when the person turns to something outside this. */
  keptBy: HTMLElement;
  /** It travels there in view, rather than appearing. */
  trip: boolean;
  /** Asked anew whenever the target may have moved. In the window's pixels. */
  pose: () => Point & { angle: number; size: number };
  wayHome: () => Point | null;
  onLanded: () => void;
  onAway: () => void;
}

/** The character that flies about the page. */
export interface Guide {
  /** Where its tip lies in its picture, as shares of its size. */
  tip: Point;
  restingAngle: number;
  visit: (visit: GuideVisit) => { fadeTo: (opacity: number) => void; end: () => void };
}

/**
 * Parts of the app to which the composer and the chat lead, and which a copy of the app may lack. Each is bound by its
 * owner as the page begins; what is not bound is not offered.
 */
export interface ChatHost {
  /** Shows all projects on Home, for one of them to be chosen; null when the person goes without. */
  pickProject: () => Promise<Pick<RecentProject, 'path' | 'name'> | null>;

  // Ideas and the catalogue
  ideas: {
    moments: () => PromptMoment[];
    templates: () => PromptTemplate[];
    momentPicked: (moment: PromptMoment, origin: 'home' | 'chat') => void;
  };
  catalog: { list: () => Promise<CatalogItem[]> };

  // Voices
  VoiceMaker: ComponentType<{ onBack: () => void; onMade: (voice: Voice) => void }>;
  DictationControl: ComponentType<DictationProps>;

  // Brand kits
  brandKits: {
    read: () => void;
    subscribe: Subscribe;
    /** What is chosen for a project, or on Home; the same record until it changes. */
    chosen: (project: Folder | null) => ChosenKit | null;
    /** Opens the picker; null when it is closed without a choice. */
    choose: (project: Folder | null) => Promise<ChosenKit | null>;
    /** For a new project. Without a kit, what is chosen on Home. */
    apply: (project: Folder, kit: string | undefined) => Promise<void>;
    /** What a request can name: all kits, and each colour, text style and logo of the chosen one. `of`: its kit. */
    things: (project: Folder | null) => (BrandReference & { of: string })[];
    show: (brand: BrandReference) => void;
    /** The mark of a kit that is known by its id. */
    Thumb: ComponentType<{ kitId: string; name: string; className: string }>;
  };

  // Special ways to make films
  /** Videos of others that a new film can follow. */
  referenceExamples: {
    list: () => { id: string; name: string; clip?: string; still?: string }[];
    /** Answers the video, and the folder of what it is built from, where there is such. */
    bring: (project: Folder, id: string) => Promise<{ video: ProjectPath; template?: ProjectPath }>;
  };
  referenceVideos: {
    /** Whether somebody pays for what it makes. */
    canGoAhead: (hasOwnKey: boolean) => Promise<boolean>;
    open: (start: ReferenceStart, surface?: string) => void;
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
  /** What other parts of the page hand to a project's chat, and the recipes that take it from there. */
  handOffs: {
    onFolder: (project: Folder, take: (folder: Folder) => Promise<'not-handed' | undefined>) => () => void;
    onAbility: (project: Folder, take: (recipe: string, held?: unknown) => void) => () => void;
    cutFootage: (project: Folder, folder: Folder) => Promise<void>;
    keepError: (project: Folder, error: { message: string; folder: '' }) => void;
    openRecipe: (project: Folder, recipe: string, how: { origin: 'chat'; from: 'ability'; held?: unknown }) => void;
  };
  storyboard: {
    /** Whether the board shows this file. */
    handles: (path: ProjectPath) => boolean;
    open: (project: Folder, path: ProjectPath) => void;
    /** For a project in which nothing was asked yet. */
    offer?: (project: Folder) => Promise<void>;
  };
  /** Draws nothing while the project has no storyboard to decide on. */
  StoryboardCard: ComponentType<{ project: Folder }>;

  // Files and pictures
  /** Shows files large, one of a set at a time. Without it they show in the film's place. */
  viewer: {
    open: (project: Folder, files: readonly ViewerFile[], index: number) => void;
  };
  /** Rows of a file's menu for what can be made from it, and for what can be done to it. */
  MediaActions: ComponentType<{ path: ProjectPath; group: 'create' | 'edit' }>;
  /** Answers what came of it, in a few words; nothing when the person leaves it as it was. */
  refinePicture: (project: Folder, picture: Extract<LogEntry, { kind: 'picture' }>) => Promise<string | undefined>;

  // The account, and others who work on a film
  /** Bound where work needs an account; done once there is one. */
  whenSignedIn: () => Promise<void>;
  /** Whether what is written in a project's box is meant for its people. */
  team: { subscribe: Subscribe; isTarget: (project: Folder) => boolean };

  // The guide and lessons
  guide: Guide;
  /** The guide's own pointer on the page, in the window's pixels. */
  guidePointer: {
    place: () => { x: number; y: number };
    moveTo: (x: number, y: number) => Promise<void>;
    rest: () => void;
  };
  /** Menus that Zibbo can open for the person. Answers how to take one off the list. */
  guideMenus: { register: (menu: { name: string; items: string[]; setOpen: (open: boolean) => void }) => () => void };
  /** Bound only where there is somebody to hear it. */
  feedback: { send: (feedback: Feedback) => Promise<{ sent: boolean }> };
  /** Draws nothing unless this run has made one film of two versions, which nobody else has yet. */
  CombinedVersion: ComponentType<{ job: AgentJob }>;
  /** Draws nothing unless a lesson follows from this run. */
  LearnCard: ComponentType<{ job: AgentJob }>;
  /** Tells where else on the page the project's composer is wanted; null: nowhere. Answers the stop. */
  followComposerHost: (project: Folder, moved: (host: HTMLElement | null) => void) => () => void;
}

export const { host: appHost, bind: bindAppHost } = createHostSlot<AppHost>(
  (member) => `The app root reads ${member} only after its app binds it (bindAppHost).`,
);
export const { host: chatHost, bind: bindChatHost } = createHostSlot<ChatHost>(
  (member) => `chatHost.${member} is read before anything binds it.`,
);
