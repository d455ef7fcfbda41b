import type { Epoch } from '../units.ts';

export interface EngineAccount {
  id: string;
  label: string;
  current?: boolean;
}

export interface EngineRow {
  id: string;
  label: string;
  state: 'ready' | 'signed-out' | 'could-not-check' | 'not-installed' | 'checking';
  installed: boolean;
  /** The app can start it. */
  runnable: boolean;
  selected: boolean;
  custom?: true;
  version?: string;
  startError?: string;
  /** It crashes as it starts, and is left alone until its file changes. */
  startCrashed?: true;
  /** The folder that its settings name as its own is not there. */
  homeMissing?: true;
  /** The chosen way to pay cannot work; a sentence. */
  billingProblem?: string;
  billsApiKey?: true;
  /** Signed out, and the person's terminal has a key that they could enter. */
  keyToSave?: true;
  /** It loads the person's own skills. */
  loadsSkills?: boolean;
  /** It can be handed no skills of the app's. */
  loadsNoSkills?: true;
  /** The person may have skills for it, and the app's runs do without them. */
  leavesOwnSkills?: true;
  /** It sums up a long chat when it is told "/compact". */
  compacts?: true;
  /** It can use this computer as a person does. */
  drivesComputer?: true;
  /** The app's own agent. */
  bundled?: true;
  lastRunSignedOut?: boolean;
  /** It works only with full access, which the person has not given. */
  needsFullAccess?: true;
  /** Why, as a part of a sentence, where it is not for want of checks of its own. */
  whyFullAccess?: string;
  /** Who pays for its work, where the person can choose. */
  billing?: { choice: string; choices: readonly string[]; hasKey: boolean };
  canAddAccount?: true;
  /** What the person pays with, as the agent words it. */
  plan?: string;
  /** Codex: by what it is signed in: "chatgpt", "api_key", "app_key", "env" or "other". */
  login?: string;
  /** The line that installs it by hand; the app can run it too. */
  installCommand?: string;
  docsUrl?: string;
  signInCommand?: string;
  /** It signs in through the browser alone. Others ask their questions in a terminal. */
  signsInByBrowser?: true;
  /** A code from the browser may have to be typed back. */
  takesSignInCode?: true;
  accounts?: EngineAccount[];
}

export interface EngineModel {
  id: string;
  name: string;
  effortOptions: string[];
  /** One of `effortOptions`. */
  defaultEffort?: string;
  isDefault?: boolean;
  fast?: boolean;
  harnessPicks?: boolean;
  runsByDefault?: boolean;
}

export interface EnginePick {
  model?: string;
  effort?: string;
  fast?: boolean;
}

export interface UsageWindow {
  label: string;
  /** 0 to 100. */
  usedPercent: number;
  resetsAt?: Epoch;
}

export interface EngineUsage {
  windows: UsageWindow[];
  /** Set while the engine refuses work. */
  hitResetsAt?: Epoch;
  hitWindow?: string;
}

/** How an installation or a sign-in ended. */
export interface SetupResult {
  ok: boolean;
  /** The person gave up; no failure. */
  cancelled?: boolean;
  message?: string;
  /** What the person can run by hand; empty when that would not help. */
  command?: string;
  /** The command clears away what was in the way; then the step can be tried again. */
  mends?: true;
  /** Where to run it. */
  shell?: string;
  /** The vendor refuses the download in the person's region. */
  region?: boolean;
  noRoom?: boolean;
}

export interface SkillRow {
  id: string;
  name: string;
  description: string;
  on: boolean;
  /** For the person's own: a plugin brings skills, and cannot be named in a message. */
  kind?: 'skill' | 'plugin';
}

/** A session of an outside program that works in the open project. */
export interface ExternalSession {
  state: string;
  projectPath: string;
  [fact: string]: unknown;
}
