/*
 * Carries the survey and the onboarding status. `onboarding:status` answers a list, while
 * `onboarding:event` brings a single status of the same type, so a page that keeps the list has to
 * fit each event into it. The calls that take a project's folder answer nothing.
 */
import type { EngineRow } from '../../agents/engineList.ts';
import type { OnboardingStatus } from '../../onboarding/onboardingStatus.ts';
import type { Folder } from '../../units.ts';
import { call, event } from '../entry.ts';

export interface Survey {
  make: string[];
  other?: string;
  /**
   * Answers under other keys are allowed but untyped; check them before use.
   */
  [answer: string]: unknown;
}

export const onboardingBridge = {
  'onboarding:firstRun': call<() => boolean>({ tab: true }),
  'onboarding:zibbo': call<() => { zibbo: boolean; lead: boolean; asksAgent: boolean }>({ tab: true }),
  'onboarding:survey': call<() => Survey | null>({ tab: true }),
  'onboarding:saveSurvey': call<(survey: Survey, engines?: EngineRow[]) => Survey>({ tab: true }),
  'onboarding:status': call<() => OnboardingStatus[]>({ tab: true }),
  'onboarding:event': event<OnboardingStatus>({ tab: true }),
  'onboarding:replayReady': call<(project: Folder) => void>({ tab: true }),
  'onboarding:handbackDone': call<(project: Folder) => void>({ tab: true }),
  'onboarding:skip': call<(project: Folder) => void>({ tab: true }),
  'onboarding:stop': call<(project: Folder) => void>({ tab: true }),
};
