import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export const brandKitsBridge = {
  'brandKits:add': call<(kitId: string, revision: number, fields: unknown) => unknown>({ tab: true }),
  'brandKits:addContext': call<(kitId: string, revision: number, list: unknown) => unknown>({ tab: true }),
  'brandKits:addFile':
    call<
      (
        kitId: string,
        revision: number,
        details: { category: unknown; kind?: unknown; role?: unknown; label?: string },
      ) => unknown
    >(),
  'brandKits:addFont': call<(kitId: string, revision: number) => unknown>(),
  'brandKits:create': call<(site: string) => { brand_kit_id: string; job_id: string }>({ tab: true }),
  'brandKits:createFromPdf': call<() => { brand_kit_id: string } | null>(),
  'brandKits:fontName': call<(kitId: string, hosted_url: string) => unknown>({ tab: true }),
  'brandKits:job': call<(jobId: string) => { job_id: string; status: unknown; progress: unknown; detail: unknown }>({
    tab: true,
  }),
  'brandKits:list': call<() => { kits: unknown; default: unknown }>({ tab: true }),
  'brandKits:media': call<(project: Folder) => unknown>({ tab: true }),
  'brandKits:changed': event<unknown>({ tab: true }),
  'brandKits:pick': call<(project: Folder, kitId: string) => void>({ tab: true }),
  'brandKits:picked': call<(project: Folder) => unknown>({ tab: true }),
  'brandKits:read': call<(kitId: string) => unknown>({ tab: true }),
  'brandKits:remove': call<(kitId: string, confirmed: true) => { at: 'done' | 'gone' }>({ tab: true }),
  'brandKits:scan': call<(kitId: string, site: string) => { job_id: string }>({ tab: true }),
  'brandKits:setColorRole': call<(kitId: string, revision: number, color: string, roleOrNull: unknown) => unknown>({
    tab: true,
  }),
  'brandKits:setDefault': call<(kitId: string) => { text: string; bad: unknown }>({ tab: true }),
  'brandKits:setRules': call<(kitId: string, revision: number, list: string[]) => unknown>({ tab: true }),
  'brandKits:siteIcon': call<(site: string) => unknown>({ tab: true }),
  'brandKits:verdict': call<(kitId: string, revision: number, itemId: string, choice: 'keep' | 'drop') => unknown>({
    tab: true,
  }),
};
