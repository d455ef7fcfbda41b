/** What the app notes about itself. It stays on this computer until a listener is told otherwise by the person. */
export type ReportRecord =
  | { kind: 'event'; at: number; name: string; fields: ReportFields }
  | { kind: 'error'; at: number; place: string; error: unknown; fields: ReportFields };

export type ReportFields = Record<string, unknown>;
type Listener = (record: ReportRecord) => void;

const mostHeld = 200;
const held: ReportRecord[] = [];
const listeners = new Set<Listener>();

/** Never throws: what is noted must not change what happens. */
export function noteRecord(record: ReportRecord): void {
  if (held.push(record) > mostHeld) held.shift();
  for (const listener of listeners) tell(listener, record);
}

/** Gives a log or a sender all records, the latest 200 from before included. Answers the stop. */
export function hearReports(listener: Listener): () => void {
  for (const record of held) tell(listener, record);
  listeners.add(listener);
  return () => listeners.delete(listener);
}

function tell(listener: Listener, record: ReportRecord) {
  try {
    listener(record);
  } catch {
    // A report about a failed report would go round in circles.
  }
}
