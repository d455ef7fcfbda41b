import type { BridgeEvents } from '@vantora/studio-contracts/bridge/desktop.ts';
import type { AppWindow, Shell } from '@vantora/shell/types.ts';
import type { Registry } from './bridge/registry.ts';
import type { Links } from './bridge/links.ts';
import type { Joints } from './joints.ts';
import type { Quit } from './quit/quit.ts';
import type { LocalPreviews } from './server/localPreviews.ts';
import type { ServedFiles } from './server/servedFiles.ts';
import type { StudioServer } from './server/studioServer.ts';
import type { TellFailure } from './shell/failureDialog.ts';
import type { MainWindow } from './shell/mainWindow.ts';
import type { OpenExternal } from './shell/openExternal.ts';
import type { AppPaths } from './paths.ts';

/** To every app window and every browser tab that may hear it, or to one window. */
export type Emit = <Channel extends keyof BridgeEvents>(
  channel: Channel,
  payload: BridgeEvents[Channel],
  to?: AppWindow,
) => void;

/** What a concern of the main process gets; it keeps only what it uses. */
export interface Host {
  paths: AppPaths;
  /** What the concerns bring to each other where no import may lead. */
  joints: Joints;
  /** One area's handlers, typed `Handlers<typeof exportsBridge>`. */
  handlers: { add: (table: object) => void } & Pick<Registry, 'onCall'>;
  server: StudioServer;
  files: ServedFiles;
  /** Addresses under which a page may show a video or picture of the disk. */
  previews: Pick<LocalPreviews, 'openVideo' | 'openLook' | 'release'>;
  /** Opens a web page in the person's browser. */
  openExternal: OpenExternal;
  emit: Emit;
  shell: Shell;
  /** The window with the app's page; there is none without a display. */
  mainWindow: MainWindow;
  /** A failure in the person's own words, in a dialog. */
  tellFailure: TellFailure;
  /** Links that open the app in a browser tab of this computer: once, within two minutes. */
  links: Links;
  /** Questions before the quit, and what ends during it. */
  quit: Pick<Quit, 'hold' | 'holding' | 'step' | 'ask' | 'mayQuit' | 'now' | 'begun' | 'onHidden' | 'onMark'>;
  /** Stops that take no time; they run in the quit's first phase, last begun first. */
  cleanup: { add: (stop: () => void) => void };
  /** To the log file. Queries of addresses are left out; never log a secret. */
  log: (line: string) => void;
}

export type Install = (host: Host) => void | Promise<void>;

/** A concern that Home needs. */
export interface InstallStep {
  name: string;
  install: Install;
}

/** Any other: its code is read and installed once Home is painted, or as soon as somebody wants more than Home. */
export interface LaterStep {
  name: string;
  load: () => Promise<Install>;
  /** One that has no part in any joint waits for its first use: the first of these calls or requests. */
  firstUse?: {
    /** Channels, or how they begin: "fonts:". */
    calls: string[];
    paths?: RegExp;
  };
}
