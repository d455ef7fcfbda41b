/**
 * Declares types for the parts of the `x11` package used through it, and adds nothing at run time.
 * Requests that have a reply take an `Answer` callback, while the others return nothing and report
 * trouble through the client's 'error' event. The file must stay without top-level imports or
 * exports, or this block would extend an existing module and no longer declare one.
 */
declare module 'x11' {
  // Look at `failure` first: the value counts when it is null.
  type Answer<Value> = (failure: Error | null, value: Value) => void;

  export interface XClient {
    /**
     * With `onlyIfExists` set, an unknown name answers atom 0 and creates none.
     */
    InternAtom(onlyIfExists: boolean, name: string, answer: Answer<number>): void;
    GetAtomName(atom: number, answer: Answer<string>): void;
    /**
     * `offset` and `length` count units of four bytes, not bytes, whatever the format of the
     * property.
     */
    GetProperty(
      remove: 0 | 1,
      window: number,
      name: number,
      type: number,
      offset: number,
      length: number,
      answer: Answer<{ type: number; data: Buffer }>,
    ): void;
    ChangeProperty(mode: number, window: number, name: number, type: number, bits: 8 | 16 | 32, data: Buffer): void;
    DeleteProperty(window: number, name: number): void;
    SendEvent(window: number, propagate: boolean, mask: number, event: Buffer): void;
    MapWindow(window: number): void;
    UnmapWindow(window: number): void;
    CreateWindow(id: number, parent: number, x: number, y: number, width: number, height: number): void;
    DestroyWindow(window: number): void;
    /**
     * Has no callback because the result arrives later as an event, after the owner has written it
     * to `property` of the requestor.
     */
    ConvertSelection(requestor: number, selection: number, target: number, property: number, time: number): void;
    /**
     * Ids are handed out on the client's side; `CreateWindow` takes one as its first argument.
     */
    AllocID(): number;
    require(
      extension: 'screen-saver',
      answer: Answer<{ QueryInfo(window: number, answer: Answer<{ idle: number }>): void }>,
    ): void;
    require(
      extension: 'xinerama',
      answer: Answer<{ QueryScreens(answer: Answer<{ x: number; y: number; width: number; height: number }[]>): void }>,
    ): void;
    require(extension: 'shape', answer: Answer<XShape>): void;
    /**
     * Which of the optional fields are present depends on the kind of event, so check `name`
     * before using them.
     */
    on(
      name: 'event',
      hear: (event: { name: string; property?: number; requestor?: number; atom?: number; state?: number }) => void,
    ): void;
    off(name: 'event', hear: (event: never) => void): void;
    on(name: 'error' | 'end', hear: (failure?: Error) => void): void;
    terminate(): void;
  }
  export interface XShape {
    Kind: { Bounding: number };
    Op: { Set: number };
    Rectangles(
      op: number,
      kind: number,
      window: number,
      x: number,
      y: number,
      rectangles: [number, number, number, number][],
    ): void;
  }
  export function createClient(answer: Answer<{ client: XClient; screen: { root: number }[] }>): {
    on(name: 'error', hear: (failure: Error) => void): void;
  };
}
