import { type ReportFields, noteRecord } from './record.ts';

/** Notes a failure that the app got over. `place` is a short word for where: "recentsRead". */
export function noteError(error: unknown, place: string, fields: ReportFields = {}): void {
  noteRecord({ kind: 'error', at: Date.now(), place, error, fields });
}
