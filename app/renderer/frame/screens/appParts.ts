import type { KeyActionId } from '@vantora/kit/keys/keyActions.data.ts';
import type {
  PromptMoment,
  PromptReference,
  PromptTemplate,
  ReferenceOf,
} from '@vantora/studio-contracts/chat/promptReferences.ts';
import type { BannerPrefill } from '@vantora/studio-contracts/flags/flagAnswer.ts';
import type { ComponentType, ReactNode } from 'react';
import type { HomeTarget, SettingsTarget } from '../navigation/viewStore.ts';
import type { PathKeyed } from '../project/renames.ts';
import type { ProjectScreenLoader } from './projectScreen.ts';

/** Everything that stands inside the frame. A screen that is missing has no row and no command that leads to it. */
export interface AppParts {
  project: ProjectScreenLoader;
  home: ComponentType;
  /** Pages in Home's place, beside the same list of projects. */
  homePages: { [Kind in HomePageKind]?: HomePage<Extract<HomeTarget, { kind: Kind }>> };
  /** Buttons at the right end of Home's top bar. */
  topBar: Record<string, ComponentType>;
  /** Other people's films beside the person's own. */
  homeFeed?: HomeFeed;
  /** Lies over whatever screen is shown. */
  settings?: ComponentType<{ target: SettingsTarget }>;
  /** Mounted once for the window: viewers, dialogs and popups that any screen may open. */
  overlays: Record<string, ComponentType>;
  commands: PaletteCommand[];
  /** Start with the page, whatever it shows; each answers its own stop. */
  effects: (() => () => void)[];
  /** What is kept by a project's path, and moves with its folder. */
  pathKeyed: PathKeyed[];
}

export interface HomeFeed {
  /** Whether there is anything to show: without it, Home has the person's projects alone. */
  useIsThere: () => boolean;
  /** What has come since the person last looked. */
  useUnseen: () => { count: number; markSeen: () => void };
  /**
   * Fills the column. `live`: the person sees it. `alone`: there are no projects yet, so it stands without tabs, with its
   * own heading and the banners on top.
   */
  Feed: ComponentType<{ live: boolean; alone: boolean; prompt: HomePrompt }>;
  /** Stand above the column where there are projects; they draw nothing when there is none. */
  Banners: ComponentType<{ live: boolean; prompt: HomePrompt }>;
  /** Stand beside the tabs while the feed is shown. */
  Tools: ComponentType;
}

/** Puts things into the prompt on Home. */
export interface HomePrompt {
  remixMoment: (moment: PromptMoment) => void;
  pickStyle: (style: Omit<ReferenceOf<'style'>, 't'>) => void;
  pickTemplate: (template: PromptTemplate) => void;
  /** Anything else that a prompt can name. */
  add: (reference: PromptReference) => void;
  /** The request that a banner offers, before what the person has written. */
  prefillBanner: (prefill: BannerPrefill) => void;
}

export type HomePageKind = Exclude<HomeTarget['kind'], 'home'>;

interface HomePage<Target> {
  screen: ComponentType<{ target: Target }>;
  /** Its row in the list beside Home. */
  label: string;
  icon: ReactNode;
  place: 'top' | 'foot';
  /** Without it, always. */
  useIsThere?: () => boolean;
  /** What the row shows at its side while the pointer rests on it. */
  Peek?: ComponentType<{ onChosen: () => void }>;
  /** A count or a mark at the row's end. */
  note?: ComponentType;
}

export interface PaletteCommand {
  id: string;
  section: 'Quick actions' | 'Settings';
  label: string;
  icon: ReactNode;
  /** Whose keys run it too. */
  keys?: KeyActionId;
  onlyInProject?: boolean;
  onlyInWindow?: boolean;
  run: (tellError: (sentence: string) => void) => unknown;
}
