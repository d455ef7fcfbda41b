import type { Entry, EntryKind, Payloads } from './entry.ts';
import { pageName, type PageName } from './names.ts';
import { type bridgeTable, type surfaceTable } from './table.ts';

type PageMethod<One> =
  One extends Entry<infer Kind, infer Shape>
    ? Shape extends (...args: infer Args) => infer Answer
      ? Kind extends 'event'
        ? (listener: (...payload: Args) => void) => () => void
        : Kind extends 'send'
          ? (...args: Args) => void
          : (...args: Args) => Promise<Answer>
      : never
    : never;

type KindOf<One> = One extends { kind: infer Kind } ? Kind : never;

/** One area as its page sees it: calls answer promises, `onX(listener)` answers the function that stops listening. */
export type PageArea<Table> = {
  [Channel in keyof Table as PageName<Channel & string, KindOf<Table[Channel]>>]: PageMethod<Table[Channel]>;
};

type PageAreas<Tables> = { [Area in keyof Tables]: PageArea<Tables[Area]> };

/** What the shell adds to the page's object without a channel. */
interface ShellFields {
  assets: {
    /** Path on disk of a file that was dropped or chosen; empty when it has none. */
    pathOf(file: File): Promise<string>;
  };
  omniRefSupported: boolean;
  computerUseSupported: boolean;
  review: { asksBeforeRemoving: boolean };
}

/** `desktop.AREA.NAME(...)` in every page of the app. In a browser tab the calls that need a window are missing. */
export type Desktop = PageAreas<typeof bridgeTable> & ShellFields;

export type SurfaceDesktop<Surface extends keyof typeof surfaceTable> = PageArea<(typeof surfaceTable)[Surface]>;

type Tables = typeof bridgeTable & typeof surfaceTable;

type Merged<Union> = (Union extends unknown ? (one: Union) => void : never) extends (all: infer All) => void
  ? All
  : never;

/** Every event of the bridge with what it carries. */
export type BridgeEvents = Merged<{ [Area in keyof Tables]: Payloads<Tables[Area]> }[keyof Tables]>;

export interface BridgeMethod {
  area: string;
  /** As the page calls it. */
  name: string;
  channel: string;
  kind: EntryKind;
  tab: boolean;
}

/** What a page's object is built from, and what the registry refuses anything else by. */
export function listBridgeMethods(
  tables: Record<string, Record<string, { kind: EntryKind; tab: boolean }>>,
): BridgeMethod[] {
  return Object.entries(tables).flatMap(([area, table]) =>
    Object.entries(table).map(([channel, { kind, tab }]) => ({
      area,
      name: pageName(channel, kind),
      channel,
      kind,
      tab,
    })),
  );
}
