import type { CallEvent } from '@vantora/studio-contracts/bridge/entry.ts';
import type { Bounds, Size } from '@vantora/studio-contracts/units.ts';
import type { AnswerForm } from '@vantora/studio-contracts/answerForm.ts';
import type { IncomingMessage, Server } from 'node:http';
import type { GuestOptions } from './windows/guestWindow.ts';

// Sizes and bounds are in logical pixels; those of windows count from the top left corner of the primary display.

/** Ends what the call began; a second call does nothing. */
export type Off = () => void;

export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen';
type PictureType = 'png' | 'jpeg' | 'webp';
export type Theme = 'system' | 'light' | 'dark';

/** What not every system or desktop can do. Without it the call refuses; nothing is faked. */
export type Ability =
  | 'windows'
  | 'hiddenPages'
  | 'dialogs'
  | 'notices'
  | 'tray'
  | 'overlay'
  | 'transparentWindows'
  | 'hideWindows'
  | 'idle'
  | 'fileDrag';

/** The desktop as the app sees it: windows, hidden pages, the pages' bridge, dialogs and the system's services. */
export interface Shell {
  /**
   * The app's server must be listening and handed to `bridge.attach`. Without a display everything but windows works.
   * `begun` is called as soon as the browser's program runs, which then needs a second to itself.
   */
  start(begun?: () => void): Promise<Started>;
  /** Ends both browsers and every other process that the shell began; asks no page. */
  quit(): Promise<void>;
  /** The window browser ended by itself; its windows are closed. `start` may be called again. */
  onBrowserLost(hear: () => void): Off;
  can(what: Ability): boolean;
  readonly windows: Windows;
  readonly hidden: HiddenPages;
  readonly bridge: Bridge;
  readonly dialogs: Dialogs;
  readonly menus: Menus;
  readonly desktop: Desktop;
}
export type Started = { windows: true } | { windows: false; reason: string };

// ------------------------------------------------------------------ windows

export interface Windows {
  open(options: WindowOptions): Promise<AppWindow>;
  /**
   * A page of the web as a stranger sees it, in a window of its own: it finds nobody signed in, and has no bridge and no
   * rights. What it keeps goes with the window, and an earlier one closes first.
   */
  openGuest(options: GuestOptions): Promise<void>;
  /** In the order of their opening. */
  all(): AppWindow[];
  focused(): AppWindow | undefined;
  /** What the app's pages may do; all else is refused unasked. Taking a right back ends what runs by it: a recording. */
  permit(right: Right, allowed: boolean): Promise<void>;
  onDownload(hear: (download: Download) => void): Off;
  /** What the graphics card does for the windows, as in `{ webgl: 'enabled' }`; empty without windows. */
  graphics(): Promise<Record<string, string>>;
  processes(): Promise<BrowserProcess[]>;
}
interface BrowserProcess {
  pid: number;
  /** "browser", "renderer", "GPU" … */
  type: string;
  cpuSeconds: number;
}
export type Right =
  | 'camera'
  | 'microphone'
  | 'clipboard-read'
  | 'clipboard-write'
  | 'notifications'
  | 'window-management';
export interface Download {
  url: string;
  path: string;
  state: 'running' | 'done' | 'stopped';
}

export interface WindowOptions {
  /** Path and query on the app's origin, as in "/index.html?project=1". */
  path: string;
  bounds?: Partial<Bounds>;
  state?: WindowState;
  minimum?: Size;
  /** Which bridge the page gets; the small pages have their own. */
  bridge?: BridgeName;
  overlay?: Overlay;
  guard?: WindowGuard;
}
/** `desktop` for app windows; the others are the small pages beside them. */
export type BridgeName = 'desktop' | 'presence' | 'computerTag' | 'screenHelper';

/** A small window above all others, hidden until it is shown. Never transparent per pixel: `outline` cuts its shape instead. */
export interface Overlay {
  focusable?: boolean;
  /** What of the window there is: rounded rectangles, in logical pixels from its corner. The whole unless given. */
  outline?: (Bounds & { radius: number })[];
}

/** Decides at once, while the browser waits. Without a guard the page keeps to the app's origin and opens nothing. */
export interface WindowGuard {
  /** Real input only; a script's events never come here. Heard before the navigation that they cause. */
  input?(input: PageInput): void;
  /** `frameId` is set for sub-frames. False stops it and the page stays as it was. */
  navigate?(to: { url: string; frameId?: string }): boolean;
  /** A page asked for a new window; it never gets one. */
  newWindow?(url: string): void;
}
export interface PageInput {
  type: 'mouseDown' | 'mouseUp' | 'click' | 'rawKeyDown';
  button?: 'left' | 'middle' | 'right';
  /** As `KeyboardEvent.key`. */
  key?: string;
  repeat?: boolean;
  control?: boolean;
  shift?: boolean;
  alt?: boolean;
  /** Command on macOS. */
  meta?: boolean;
  /** The key went to a field that takes text. */
  inText?: boolean;
  /** The click was on a control that the page marks as one for the microphone, the camera or the camera with sound. */
  device?: 'microphone' | 'camera' | 'cameraSound';
}

export interface WindowEvents {
  /** Moved, resized, or another state. A move alone is noticed within two seconds. */
  placed: Bounds & { state: WindowState };
  focus: undefined;
  blur: undefined;
  /** The main frame has finished loading. */
  loaded: undefined;
  /** An element of the page entered or left full screen. */
  pageFullscreen: boolean;
  /** The page's process ended, or it answers nothing for some seconds; `answering` follows a hang that ended. */
  crashed: undefined;
  hung: undefined;
  answering: undefined;
  closed: undefined;
}

export interface AppWindow {
  readonly id: string;
  readonly closed: boolean;
  readonly focused: boolean;
  readonly visible: boolean;
  /** As last heard; `place` and the person change it. */
  readonly placed: Bounds & { state: WindowState };
  /** The bounds when neither maximised nor minimised nor full screen. */
  readonly normalBounds: Bounds;
  on<Name extends keyof WindowEvents>(name: Name, hear: (value: WindowEvents[Name]) => void): Off;

  place(to: Partial<Bounds> | { state: WindowState }): Promise<void>;
  setMinimum(size: Size): void;
  setZoom(factor: number): Promise<void>;
  setOverlay(overlay: Overlay): Promise<void>;
  /** Restores it when minimised or hidden. */
  show(options?: { focus: boolean }): Promise<void>;
  hide(): Promise<void>;

  /** Asked when the person or `close` closes the window; false keeps it open. One question at a time. */
  askBeforeClose(ask: () => Promise<boolean>): void;
  /** True when the window is gone. */
  close(options?: { ask: boolean }): Promise<boolean>;

  /** When the main frame has finished loading; at once when it has. */
  loaded(): Promise<void>;
  reload(): Promise<void>;
  /** `pressed`: counts as done by the person, for full screen and the like. */
  run<Answer>(script: string, options?: { pressed: boolean }): Promise<Answer>;
  /** The browser's own command on the focused text field or selection. */
  textStep(step: TextStep): Promise<void>;
  /** Also works for a covered window. */
  capture(type?: PictureType): Promise<Uint8Array>;
  metrics(): Promise<{ cpuSeconds: number; heapBytes: number }>;
}

// ------------------------------------------------------------- hidden pages

/** Pages that nobody sees, in a browser of their own, started with the first of them. They have no bridge and no rights. */
export interface HiddenPages {
  /** Own cookies and storage. */
  session(): Promise<HiddenSession>;
  open(options: HiddenOptions): Promise<HiddenPage>;
}
interface HiddenSession {
  open(options: HiddenOptions): Promise<HiddenPage>;
  /** Closes its pages too. */
  close(): Promise<void>;
}
export interface HiddenOptions extends Size {
  url: string;
  scale?: number;
  transparent?: boolean;
  /** The only addresses, by their beginning, that the page may go to. */
  staysIn?: string;
  /** For the load and for each later call; 20 seconds unless given. */
  timeoutMs?: number;
  /** Ending it closes the page. */
  signal?: AbortSignal;
  /** Each answer the page got, for those who judge whether it is whole. `from` is the server's address. */
  onAnswer?: (answer: { url: string; status: number; kind: string; from?: string }) => void;
  /** With `onAnswer`: the requests that are under way, whenever that changes. */
  onLoading?: (requests: { url: string; kind: string }[]) => void;
}
export interface HiddenPage {
  /** Waits for a promise that the script gives. What it answers may be anything: see `ask`. */
  run(script: string): Promise<unknown>;
  /** The answer of a page that may be a stranger's, in the form that is expected. */
  ask<Answer>(form: AnswerForm<Answer>, script: string): Promise<Answer>;
  capture(options?: { type?: PictureType; clip?: Bounds; quality?: number }): Promise<Uint8Array>;
  /** Pictures as the page changes, until the way out is called. */
  watch(options: Size & { type?: 'jpeg' | 'png' }, hear: (picture: Uint8Array) => void): Promise<Off>;
  resize(size: Size): Promise<void>;
  /** Loads its address anew. */
  reload(): Promise<void>;
  onGone(hear: (why: 'crashed' | 'closed') => void): Off;
  close(): Promise<void>;
}

// ------------------------------------------------------------------- bridge

// oxlint-disable-next-line typescript/no-explicit-any -- the tables' own types check each handler
export type BridgeHandler = (event: CallEvent, ...args: any[]) => unknown;

export interface Bridge {
  /** The app's one loopback server, already listening. Upgrades of other addresses are left alone. */
  attach(server: Server): void;
  /** Whether a request brings the launch's key and the windows' Host name; nothing of that host is served without it. */
  admits(request: IncomingMessage): boolean;
  /** The windows' origin, the same at every launch. */
  readonly origin: string;
  /** Adds handlers by channel; a channel has one handler. */
  serve(handlers: Record<string, BridgeHandler>): void;
  /** To every window, or to one. */
  emit(channel: string, payload: unknown, to?: AppWindow): void;
}

// ------------------------------------------------------------------ dialogs

export interface Dialogs {
  message(options: MessageOptions): Promise<{ button: number }>;
  /** Empty when the person cancelled. */
  open(options?: OpenOptions): Promise<string[]>;
  save(options: SaveOptions): Promise<string | undefined>;
}
export interface MessageOptions {
  kind?: 'info' | 'question' | 'warning' | 'error';
  message: string;
  detail?: string;
  /** The first is the default; "OK" alone when there are none. */
  buttons?: string[];
  /** What closing the dialog answers; the last button unless given. */
  cancel?: number;
  window?: AppWindow;
  signal?: AbortSignal;
}
export interface OpenOptions {
  title?: string;
  folder?: boolean;
  many?: boolean;
  /** Where it begins. */
  at?: string;
  filters?: FileFilter[];
}
export interface SaveOptions {
  title?: string;
  /** Full path, or a file name alone. */
  at: string;
  filters?: FileFilter[];
}
export interface FileFilter {
  name: string;
  /** Without the dot. */
  extensions: string[];
}

// -------------------------------------------------------------------- menus

export interface MenuItem {
  kind?: 'item' | 'separator' | 'header' | 'checkbox' | 'radio';
  id?: string;
  label?: string;
  /** As in "CommandOrControl+Shift+P"; pressed in a window, it picks the item. */
  key?: string;
  /** Shown, but pressing it does nothing. */
  keyShownOnly?: boolean;
  visible?: boolean;
  enabled?: boolean;
  checked?: boolean;
  /** PNG, for the tray. */
  icon?: Uint8Array;
  /** What the browser or the shell itself does. */
  role?: MenuRole;
  items?: MenuItem[];
  pick?: (window: AppWindow | undefined) => void;
}
type TextStep = 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'delete' | 'selectAll';
export type MenuRole = TextStep | 'reload' | 'forceReload' | 'fullscreen' | 'minimize' | 'close';

/** Drawn inside the page: the browser offers no native menus. */
export interface Menus {
  /** The keys of its items work in every app window. Items may be changed in place. */
  setApplication(items: MenuItem[]): void;
  application(): MenuItem[];
  find(id: string): MenuItem | undefined;
  /** At a point of the page, else at the pointer; ends when an item is picked or the menu is left. */
  popUp(window: AppWindow, items: MenuItem[], at?: { x: number; y: number }): Promise<void>;
}

// ------------------------------------------------------------------ desktop

export interface Desktop {
  notify(notice: Notice): NoticeFate;
  /** One tray icon; a second call replaces the first. */
  tray(tray: Tray): Promise<TrayIcon>;
  /** https, http, mailto and the system's settings pages only. */
  openOutside(address: string): Promise<void>;
  /** A file or folder in the program that the person uses for it. */
  openPath(path: string): Promise<void>;
  /** Shows it in the file manager. */
  reveal(path: string): Promise<void>;
  trash(path: string): Promise<void>;
  keepAwake(why: string): Off;
  /** Since the last input anywhere; undefined when the system does not tell. */
  idleMs(): Promise<number | undefined>;
  onWake(hear: () => void): Off;
  displays(): Promise<Display[]>;
  setTheme(theme: Theme): Promise<void>;
  /** What the windows show, the system's choice included. */
  dark(): boolean;
  onDark(hear: (dark: boolean) => void): Off;
  /** Both on the app's icon, where the desktop draws them. From 0 to 1, or nothing. */
  iconProgress(fraction?: number): void;
  iconCount(count: number): void;
  clipboard: Clipboard;
}
export interface Notice {
  title: string;
  body: string;
}
export interface NoticeFate {
  shown: Promise<'shown' | 'refused'>;
  /** Settles once; never, while the notice stands in the system's list. */
  ended: Promise<'clicked' | 'closed' | 'refused'>;
  close(): void;
}
export interface Tray {
  icon: Uint8Array;
  tooltip: string;
  items: MenuItem[];
  click?: () => void;
  /** The person is about to see the menu: what has changed with time alone is told now. */
  opening?: () => void;
}
export interface TrayIcon {
  update(tray: Partial<Tray>): Promise<void>;
  setVisible(visible: boolean): void;
  remove: Off;
}
export interface Display {
  bounds: Bounds;
  /** Without panels and docks. */
  workArea: Bounds;
  primary: boolean;
}
export interface Clipboard {
  writeText(text: string): Promise<void>;
  /** Undefined when the clipboard holds nothing of that format ("text/uri-list", "image/png" …). */
  read(format: string): Promise<Uint8Array | undefined>;
}

/** `createShell(options)` of `shell.ts`; `createRecordingShell(options)` of `recordingShell.ts` takes the same. */
export interface ShellOptions {
  /** In window classes, notices and dialogs. */
  appName: string;
  /** The browsers' profiles and what the shell remembers lie below it. */
  dataFolder: string;
  /** Which browser to use; found when none is given. */
  browser?: string;
  /** PNG of the app, for notices. */
  icon?: string;
  /** Plain values that `desktop` offers beside its methods. */
  pageFields?: { omniRefSupported?: boolean; computerUseSupported?: boolean; review?: { asksBeforeRemoving: boolean } };
  log: (line: string) => void;
  /** The person has dropped or picked a file in a page, which now knows its path. */
  onFile?: (path: string) => void;
}
