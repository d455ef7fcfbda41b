/*
 * Lists records page by page and creates, renames or removes them by id; `next` of one page is the
 * `cursor` for the following one.
 */
import { call } from '../entry.ts';

export interface CreativeDna {
  id: string;
  name: string;
  [detail: string]: unknown;
}

export const dnaBridge = {
  'dna:page': call<(cursor?: string) => { items: CreativeDna[]; next?: string }>({ tab: true }),
  'dna:create': call<(name: string) => CreativeDna>({ tab: true }),
  'dna:edit': call<(id: string, change: { name: string }) => CreativeDna>({ tab: true }),
  'dna:remove': call<(id: string) => void>({ tab: true }),
};
