/*
 * Types the calls that list, extract, rename and remove saved styles. An extraction reports
 * through `styles:progress` while its call is still pending, and `styles:running` lets a page ask
 * for that progress without having started it. Cancelling goes by project, whereas renaming and
 * removing go by style id.
 */
import type { SavedStyle, StyleProgress, StyleSources } from '../../styles/savedStyle.ts';
import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export const stylesBridge = {
  'styles:list': call<() => SavedStyle[]>({ tab: true }),
  'styles:ofProject': call<(project: Folder) => SavedStyle[]>({ tab: true }),
  'styles:sources': call<(project: Folder) => StyleSources>({ tab: true }),
  /** Answers after minutes, with the last progress. */
  'styles:extract': call<(project: Folder, name: string, replaceId?: string) => StyleProgress>({ tab: true }),
  'styles:progress': event<StyleProgress>({ tab: true }),
  'styles:running': call<() => StyleProgress | null>({ tab: true }),
  'styles:cancel': call<(project: Folder) => void>({ tab: true }),
  'styles:rename': call<(styleId: string, name: string) => SavedStyle>({ tab: true }),
  'styles:remove': call<(styleId: string) => void>({ tab: true }),
};
