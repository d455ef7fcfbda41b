import type { BrandKit, ListedKit } from '../../brandKits/brandKit.ts';
import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

/** `revision` is the one that the caller shows; a kit that has moved on refuses the change. Null: cancelled. */
export const brandKitsBridge = {
  'brandKits:list': call<() => { kits: ListedKit[]; pinned_brand_kit_id: string | null }>({ tab: true }),
  'brandKits:changed': event<{ kitId?: string }>({ tab: true }),
  'brandKits:read': call<(kitId: string) => BrandKit>({ tab: true }),
  'brandKits:create': call<(site: string) => { brand_kit_id: string; job_id: string }>({ tab: true }),
  'brandKits:createFromPdf': call<() => { brand_kit_id: string } | null>(),
  'brandKits:scan': call<(kitId: string, site: string) => { job_id: string }>({ tab: true }),
  /** `reason`: as the kit's own record of its scan has it. */
  'brandKits:job': call<
    (jobId: string) => { job_id: string; status: string; progress?: number; detail?: string; reason?: string }
  >({ tab: true }),
  'brandKits:remove': call<(kitId: string, confirmed: true) => { at: 'done' | 'gone' }>({ tab: true }),
  /** `text` tells the person how it went. */
  'brandKits:setDefault': call<(kitId: string) => { text: string; bad: boolean }>({ tab: true }),

  // The project's kit; null: the person wants none, `WORKSPACE_KIT`: nobody has chosen
  'brandKits:picked': call<(project: Folder) => string | null>({ tab: true }),
  'brandKits:pick': call<(project: Folder, kitId: string | null) => void>({ tab: true }),

  // Changes
  /** The person has looked over what was found: from now on the kit's `setup_status` is "success". */
  'brandKits:finish': call<(kitId: string, revision: number) => BrandKit>({ tab: true }),
  'brandKits:add': call<(kitId: string, revision: number, fields: Record<string, unknown>) => BrandKit>({ tab: true }),
  'brandKits:addFile':
    call<
      (
        kitId: string,
        revision: number,
        file: { category: string; kind?: string; role?: string; label?: string },
      ) => BrandKit | null
    >(),
  'brandKits:addFont': call<(kitId: string, revision: number) => BrandKit | null>(),
  'brandKits:addContext': call<
    (kitId: string, revision: number, files: string[] | 'folder' | 'files') => BrandKit | null
  >({ tab: true }),
  'brandKits:setColorRole': call<(kitId: string, revision: number, color: string, role: string | null) => BrandKit>({
    tab: true,
  }),
  'brandKits:setRules': call<(kitId: string, revision: number, rules: string[]) => BrandKit>({ tab: true }),
  'brandKits:verdict': call<(kitId: string, revision: number, itemId: string, as: 'keep' | 'drop') => BrandKit>({
    tab: true,
  }),

  // Pictures and fonts
  /** An address that the page can load. */
  'brandKits:media': call<(path: string) => string | null>({ tab: true }),
  'brandKits:fontName': call<(kitId: string, hostedUrl: string) => string | null>({ tab: true }),
  'brandKits:siteIcon': call<(site: string) => string | null>({ tab: true }),
};
