/**
 * What the concerns of the main process bring to each other where no import may lead: to one that stands below, or that
 * was there before them. This page is the whole of it. `Provided` has one provider for each name, `Heard` any number of
 * listeners. All are asked for lazily, at the moment of use: their owners install in an order of their own, and some come
 * with a later subsystem. Until then `ask` answers nothing, and whoever asks does without.
 */
import type { ReadAccess } from '@vantora/account/access.ts';
import type { GuidedRun } from '@vantora/agents/skills/runGuides.ts';
import type { ToolNames } from '@vantora/agents/skills/markMissingTools.ts';
import type { FlattenCameras } from '@vantora/exports/renderJob.ts';
import type { FindFastRoute } from '@vantora/projects/firstTitle.ts';
import type { FilmProject } from '@vantora/making/references/publishedProject.ts';
import type { MoveParticipant } from '@vantora/projects/moving/folderMoves.ts';
import type { OpenProjects } from '@vantora/projects/openProjects.ts';
import type { WorkspaceSession } from '@vantora/projects/workspaces/workspacePlacement.ts';
import type { SwitchingAccount } from '@vantora/projects/workspaces/workspaceSwitch.ts';
import type { JobRecord } from '@vantora/runs/jobRecord.ts';
import type { JobTable } from '@vantora/runs/jobTable.ts';
import type { AgentRuns } from '@vantora/runs/agentRuns.ts';
import type { RunTools } from '@vantora/runs/planTurn.ts';
import type { RequestStep } from '@vantora/runs/prepareRequest.ts';
import type { AccountState } from '@vantora/studio-contracts/account/accountState.ts';
import type { Moment } from '@vantora/studio-contracts/bridge/areas/moments.ts';
import type { ReferenceExample } from '@vantora/studio-contracts/flags/flagAnswer.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import type { FileWrite } from '@vantora/studio-contracts/history/write.ts';
import type { HistoryStep } from '@vantora/studio-contracts/history/historyStep.ts';
import type { CreationRow } from '@vantora/studio-contracts/making/creations.ts';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { WhatsNewFilm } from '@vantora/studio-server/films/whatsNewFilm.ts';
import type { Registry } from '@vantora/studio-server/routes/registryRoutes.ts';
import type { StepNeighbours } from '@vantora/tools/steps/stepNeighbours.ts';
import { noteError } from '@vantora/system/reports/noteError.ts';
import type { Launch } from './launchArguments.ts';

/**
 * The person's account with the maker. There is one where the maker's services are set up, also while nobody is signed
 * in. Without them nobody is asked to sign in, and what is paid or in the cloud is not offered.
 */
export interface Account {
  signedIn: () => Promise<boolean>;
  /** The refusal for tabs and agents while nobody is signed in. */
  signInFirst: string;
  /** The name of the account that work is paid from, as the person knows it. Nothing while nobody is signed in. */
  payer: () => string | undefined;
  /** As the cloud names who made something. Nothing while it is not known. */
  userId: () => string | undefined;
  /**
   * The service, and the proof of who asks; nothing while nobody is signed in. The address ends without a slash. `fresh`:
   * for a program of its own, which works for long and cannot renew the proof.
   */
  access: (how?: { fresh: boolean }) => Promise<{ address: string; token: string } | undefined>;
  /** For `signedInRequest`, which renews what is refused. */
  readAccess: ReadAccess;
  /** The workspaces that projects lie in; nothing while nobody is signed in. */
  workspaces: () => (WorkspaceSession & SwitchingAccount) | undefined;
  /** A small model for a word or two that nobody waits for. */
  findFastRoute?: FindFastRoute;
  offersCloudExport: () => Promise<boolean>;
  /** The services that people use, or those that are being worked on. */
  backend: 'prod' | 'dev';
}

/** What the catalogue knows of its items. */
export interface CatalogItems {
  /** The file of an item's picture, of the given state. */
  still: (name: string, key: string) => Promise<string | undefined>;
  /** Where an item lies that has been fetched. */
  installed: (name: string) => Promise<Folder | undefined>;
  /** An item's page with the variant that was picked; nothing for one that it does not have. */
  picked?: (page: string, name: string, pick: string) => string | undefined;
  /** For agents and other programs. */
  registry: Registry;
}

/** For a copy of the app that fetches FFmpeg after its first start. */
export interface VideoTools {
  areReady: () => boolean;
  /** Somebody needs them now. Settles when they are there, or have failed to come. */
  need: () => Promise<unknown>;
  whyNot: () => string;
}

/** The Moments that films can borrow from. */
export interface MomentLibrary {
  list: () => Promise<Moment[]>;
  /** Puts its code beside a film, and answers the folder there. */
  fetch: (project: Folder, moment: Moment) => Promise<ProjectPath>;
}

interface Provided {
  // Account and reports
  account: Account;
  /** The person's consent: reports may carry words of programs. */
  mayTellWords: () => boolean;
  /** The person's side of the trial of films that are remade after others. */
  reverseVariant: () => string | undefined;
  /** The videos that a new film can follow. */
  referenceExamples: () => ReferenceExample[];

  /** Tells the person of something also while they look elsewhere. */
  notifyPerson: (
    notice: { title: string; body: string },
    kind: 'avatar_ready' | 'stream_post' | 'update_ready' | 'zozirirud_added',
  ) => void;

  // Updates and packs
  /** The launch before this one had no proper end. */
  hasCrashed: () => boolean;
  videoTools: VideoTools;
  /** Lets agents use this computer. */
  computerUse: { ensureDriver: () => Promise<unknown> };
  /** From the notes of a release. */
  whatsNewFilm: (build: string | undefined) => Promise<WhatsNewFilm | undefined>;

  // Studio
  /** How long the launch's first preview took to build; told once. The reports on usage will ask for it. */
  takeBuildTimes: () => Record<string, number>;

  // Projects
  /** The person's projects, for what serves and follows them. */
  projects: Pick<OpenProjects, 'all' | 'byId' | 'check'> & {
    nameOf: (project: Folder) => Promise<string | undefined>;
    /** A page shows it. */
    isWatched: (project: Folder) => boolean;
  };
  /** Whether the project on the screen is somebody else's that the person works on; nothing while that is not known. */
  asEditor: () => Promise<'yes' | 'no' | undefined>;
  /** Gives a project's copy in the cloud its new name. False: it has none there. */
  renameInCloud: (project: Folder, name: string) => Promise<boolean>;
  /** The lesson that is done in a project, once a page has asked for it. */
  lessonOf: (project: Folder) => string | undefined;
  /** The guided way of working that a project was begun with, where its files do not tell. */
  workflowOf: (project: Folder) => Promise<'edit-footage' | undefined>;
  /** By project folder: the workspace that owns its copy in the cloud. */
  cloudOwners: () => Promise<ReadonlyMap<Folder, string>>;

  // Words
  /** What else is written in the step that gives a film other captions. `page`: the film's. */
  besideCaptions: (project: Folder, style: string, page: { before: string; after: string }) => Promise<FileWrite[]>;
  /** A project is opened, or begins with media: its speech is wanted as words. */
  transcribeProject: (project: Folder) => void;
  /** Writes down what is said in one file, for an agent. */
  transcribeFile: NonNullable<StepNeighbours['transcribe']>;

  // Media, footage, catalogue
  catalogItems: CatalogItems;
  /** Makes one video of an episode's cameras, for its export. */
  flattenCameras: FlattenCameras;
  /** Makes a video of a project that is none of the person's. */
  filmProject: FilmProject;
  momentLibrary: MomentLibrary;
  /** The library's Moments in the order for this person; `exposed`: they have seen that order. */
  momentFeed: { moments: () => Promise<Moment[]>; exposed: (owner: string, personalized: boolean) => void };

  // History
  /** The person's rename, which an undo can take back. */
  renameWithUndo: (project: Folder, name: string) => Promise<void>;
  /** Nobody has named the project: its first request may. */
  expectTitle: (project: Folder) => void;

  // Agents
  /** What agents work on, and have worked on. */
  jobs: Pick<JobTable, 'all' | 'find' | 'hasActive' | 'keep' | 'list' | 'publish'> & Pick<AgentRuns, 'open'>;

  // Tools of agents
  /** The app's tools for an agent's process. */
  agentTools: RunTools;
  /** Which of the app's tools a run would have; texts for agents name no others as if they were there. */
  toolNames: (run: GuidedRun) => Promise<ToolNames>;
  /** Looks at what an agent has done; words with which it goes on in the same job. */
  checkTurn: (job: JobRecord) => Promise<string | undefined>;
  /** What the app knows about a request beyond what the person has pointed at. */
  promptContext: (job: JobRecord) => Promise<string[]>;
  /** Whether the app offers its tools to the person's chat apps. */
  sharesTools: () => boolean;
}

interface Heard {
  /** Every concern is there that has a part in any joint: what goes through all of them may begin. */
  complete: () => void;
  /** Each change of who is signed in, and of a sign-in under way. */
  account: (state: AccountState) => void;
  /** What goes on for the person who is signed in, and ends when they sign out or change the workspace. */
  accountWork: () => {
    kind: 'runs' | 'exports';
    count: number;
    /** The only one, in words that follow "this stops". */
    only?: () => Promise<string | undefined>;
    stop: () => Promise<unknown>;
  };
  /**
   * This launch, or a later one that found the app running, was given folders, films or links. Answers the page that
   * shall show them, as "/?project=1"; a `Refusal` reaches the person.
   */
  launch: (launch: Launch) => Promise<string | undefined>;
  /** Each change of what agents work on. */
  job: (job: AgentJob) => void;
  /** No agent works in the project any more. */
  idle: (project: Folder) => void;
  /** An agent's program is about to be replaced: whoever has it running lets go of it. */
  agentUpdate: (engine: string) => Promise<void>;
  /** Work that may use the app's own folders just now, in the words of a refusal. */
  work: () => string | undefined;
  /** A project's folder moves, or goes away. */
  projectMove: MoveParticipant;
  /** The person has given a project another name. */
  projectNamed: () => void;
  /** A project has a new step, which `by` has made, or its steps stand otherwise than before. */
  historyChanged: (project: Folder, by?: HistoryStep['who']) => void;
  /** Media that was ordered before the app was closed is gone after again. */
  creationResumed: (project: Folder, row: CreationRow) => void;
  /** The person edits a film by its words. */
  wordsEdited: (project: Folder) => void;
  /** A project is opened, and its film not yet shown: time to make both fit for each other. */
  projectOpening: (project: Folder) => Promise<void>;
  /** Adds to a request what another concern knows of it, before it is sent. */
  request: RequestStep;
  /** Whether the project may not be changed just now: the sentence that says why. */
  lock: (project: Folder) => string | undefined;
  /** Adds to Home's list: brand kits, pictures of reviews. */
  projectList: (list: RecentProject[]) => Promise<RecentProject[]>;
}

export interface Joints {
  /** Once for each name. */
  provide: <Name extends keyof Provided>(name: Name, value: Provided[Name]) => void;
  ask: <Name extends keyof Provided>(name: Name) => Provided[Name] | undefined;
  hear: <Name extends keyof Heard>(name: Name, listener: Heard[Name]) => void;
  /** To all who listen. What fails for one of them is noted, and the others hear it all the same. */
  tell: <Name extends keyof Heard>(name: Name, ...told: Parameters<Heard[Name]>) => void;
  /** For what they answer; in the order in which they came. */
  listeners: <Name extends keyof Heard>(name: Name) => readonly Heard[Name][];
}

export function createJoints(): Joints {
  const provided: Partial<Provided> = {};
  const heard = new Map<keyof Heard, unknown[]>();
  const listeners = <Name extends keyof Heard>(name: Name) => (heard.get(name) ?? []) as Heard[Name][];
  return {
    provide(name, value) {
      if (name in provided) throw new Error(`"${name}" has a provider already.`);
      provided[name] = value;
    },
    ask: (name) => provided[name],
    hear: (name, listener) => void heard.set(name, [...(heard.get(name) ?? []), listener]),
    tell(name, ...told) {
      for (const hear of listeners(name)) {
        try {
          (hear as (...told: unknown[]) => unknown)(...told);
        } catch (failure) {
          noteError(failure, name);
        }
      }
    },
    listeners,
  };
}
