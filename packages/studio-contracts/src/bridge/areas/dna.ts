import { call } from '../entry.ts';

export const dnaBridge = {
  'dna:create': call<(name: string) => unknown>({ tab: true }),
  'dna:edit': call<(id: string, details: { name: string }) => unknown>({ tab: true }),
  'dna:page': call<(cursor?: unknown) => unknown>({ tab: true }),
  'dna:remove': call<(id: string) => void>({ tab: true }),
};
