import type { JobTable } from './jobTable.ts';

/** The job in which a request began: it goes on in another one after a break, and is still the same request. */
export function originOf(table: Pick<JobTable, 'find'>, id: string): string {
  const before = table.find(id)?.continues;
  return before === undefined ? id : originOf(table, before);
}
