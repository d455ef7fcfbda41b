import type { Folder } from '../../units.ts';
import { call } from '../entry.ts';

export const wordsBridge = {
  'words:edit': call<
    (
      project: Folder,
      html: string,
      details: { kind: unknown; src: string; from: unknown; to: unknown; take?: unknown; purpose?: unknown },
      details3: { file: unknown },
    ) => { html: unknown; files: unknown; was: unknown }
  >({ tab: true }),
  'words:fix': call<
    (
      project: Folder,
      html: string,
      details: { src: string; from: unknown; to: unknown; audio: unknown; duration: unknown; take?: unknown },
    ) => { html: unknown; files?: unknown }
  >({ tab: true }),
  'words:speak': call<
    (
      project: Folder,
      details: { src: string; from: unknown; to: unknown; text: string },
    ) => { audio: unknown; duration: unknown }
  >({ tab: true }),
  'words:speakers': call<
    (project: Folder, html: string, details: { names: unknown; into: unknown }) => Record<string, unknown>
  >({ tab: true }),
};
