/*
 * Lists example films, installs or cancels one, and reports the bytes received. The `slug` ties a
 * progress event to its film.
 */
import type { OpenedProject } from '../../projects/projectRecords.ts';
import { call, event } from '../entry.ts';

export interface ExampleFilm {
  slug: string;
  name: string;
  state: 'there' | 'installing' | 'offered';
  /**
   * Further fields come as `unknown` and need a type check before use.
   */
  [detail: string]: unknown;
}

export const filmsBridge = {
  'films:list': call<() => ExampleFilm[]>({ tab: true }),
  /** Null: cancelled. */
  'films:install': call<(slug: string) => OpenedProject | null>({ tab: true }),
  'films:cancel': call<(slug: string) => boolean>({ tab: true }),
  /** Bytes. */
  'films:progress': event<{ slug: string; received: number; total: number }>({ tab: true }),
};
