import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export const onboardingBridge = {
  'onboarding:firstRun': call<() => boolean>({ tab: true }),
  'onboarding:handbackDone': call<(project: Folder) => void>({ tab: true }),
  'onboarding:event': event<{
    state: unknown;
    projectPath?: Folder;
    replay: unknown;
    sections: unknown;
    total: unknown;
    message: unknown;
  }>({ tab: true }),
  'onboarding:replayReady': call<(project: Folder) => void>({ tab: true }),
  'onboarding:saveSurvey': call<(details: { make: unknown; other: unknown }, engineRows?: unknown) => unknown>({
    tab: true,
  }),
  'onboarding:skip': call<(project: Folder) => void>({ tab: true }),
  'onboarding:status': call<() => unknown>({ tab: true }),
  'onboarding:stop': call<(project: Folder) => void>({ tab: true }),
  'onboarding:survey': call<() => unknown>({ tab: true }),
  'onboarding:zibbo': call<() => { zibbo: unknown; lead: unknown; asksAgent: unknown }>({ tab: true }),
};
