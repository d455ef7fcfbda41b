/** What the injected scripts use of a page; Node's types know no pages. */
export interface PageWorld {
  document: PageDocument;
  location: { origin: string; host: string; href: string };
  history: { replaceState(data: unknown, title: string, address: string): void };
  WebSocket: typeof WebSocket;
  /**
   * Null tells the page that it got no window to hold; the bridge's replacement posts the resolved
   * address to the shell instead.
   */
  open: (address?: string | URL) => null;
  removeEventListener(type: string, hear: (event: PageEvent) => void): void;
  addEventListener(
    type: string,
    hear: (event: PageEvent) => void,
    options?: { capture?: boolean; passive?: boolean },
  ): void;
  removeEventListener(type: string, hear: (event: PageEvent) => void): void;
  setTimeout: typeof setTimeout;
  setInterval: typeof setInterval;
  clearInterval: typeof clearInterval;
  /**
   * Optional because a browser may lack the Navigation API.
   */
  navigation?: {
    addEventListener(type: 'navigate', hear: (event: { hashChange: boolean; downloadRequest: unknown }) => void): void;
  };
}

interface PageDocument {
  hasFocus(): boolean;
  readonly fullscreenElement: unknown;
  readonly baseURI: string;
}

export interface PageElement {
  /**
   * An event's path also holds the document and the window, which have no closest; the watcher
   * takes the first entry that has it.
   */
  closest?(selector: string): PageElement | null;
  readonly href?: string;
  readonly target?: string;
  readonly isContentEditable?: boolean;
  hasAttribute(name: string): boolean;
  getAttribute(name: string): string | null;
}

export interface PageEvent {
  readonly type: string;
  /**
   * False for events that a page's script dispatches itself; the watcher reports no input from
   * those.
   */
  readonly isTrusted: boolean;
  readonly defaultPrevented: boolean;
  readonly button: number;
  readonly clientX: number;
  readonly clientY: number;
  readonly key: string;
  /**
   * Names the key's place on the keyboard whatever the layout, while key is what was typed.
   */
  readonly code: string;
  readonly repeat: boolean;
  readonly ctrlKey: boolean;
  readonly shiftKey: boolean;
  readonly altKey: boolean;
  readonly metaKey: boolean;
  composedPath(): PageElement[];
  preventDefault(): void;
}
