import { noteRecord, type ReportFields } from '@vantora/system/reports/record.ts';

/** Events with fields that are not known yet. Each keeps its own time, and is noted when its fields have come. */
export function createHeldEvents() {
  const held = new Set<Promise<void>>();
  return {
    track(name: string, fields: ReportFields, ...fills: Promise<ReportFields | undefined>[]): void {
      const at = Date.now();
      const noted = Promise.allSettled(fills).then((settled) => {
        const more = settled.flatMap((fill) => Object.entries((fill.status === 'fulfilled' && fill.value) || {}));
        const known = [...Object.entries(fields), ...more].filter(([, value]) => value !== undefined);
        noteRecord({ kind: 'event', at, name, fields: Object.fromEntries(known) });
        held.delete(noted);
      });
      held.add(noted);
    },
    /** For whoever sends what was noted. */
    settled: (): Promise<unknown> => Promise.all(held),
  };
}
