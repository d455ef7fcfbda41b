import { type ReportFields, noteRecord } from './record.ts';

/** Notes that something was used: `track('desktop_export_done', { took_ms: 1200 })`. Never a name, a path or a text of the person's. */
export function track(name: string, fields: ReportFields = {}): void {
  noteRecord({ kind: 'event', at: Date.now(), name, fields });
}
