import type { Folder, Seconds } from '../../units.ts';
import { call, event } from '../entry.ts';

export const agentBridge = {
  'agent:access': call<() => unknown>({ tab: true }),
  'agent:add-custom': call<(details: { label: string; command: unknown; args: unknown }) => { reason: string }>(),
  'agent:answer': call<(jobId: string, questionId: string, details: { itemId: string[] }) => boolean>({ tab: true }),
  'agent:beginAddAccount': call<(engine: string) => void>({ tab: true }),
  'agent:cancel': call<(jobId: string) => unknown>({ tab: true }),
  'agent:cancelSetup': call<() => void>({ tab: true }),
  'agent:canStep': call<(project: Folder) => { undo: unknown; redo: unknown } | null>({ tab: true }),
  'agent:chatState': call<(project: Folder) => { starts: unknown; current: unknown }>({ tab: true }),
  'agent:choose-engine': call<(engine: string, place: string, pick?: unknown, optionsFrombrowser?: unknown) => void>({
    tab: true,
  }),
  'agent:closeHoldingPreview': call<(jobId: string) => unknown>({ tab: true }),
  'agent:engines': call<(options?: unknown) => { rows: unknown }>({ tab: true }),
  'agent:external-start': call<(project: Folder) => { state: unknown; projectPath: Folder }>({ tab: true }),
  'agent:external-stop': call<() => boolean>({ tab: true }),
  'agent:finishAddAccount': call<(engine: string, ok: boolean) => void>({ tab: true }),
  'agent:forgetGitFolders': call<() => unknown>({ tab: true }),
  'agent:forkChat': call<(project: Folder, id?: string) => unknown>({ tab: true }),
  'agent:goToStep': call<
    (project: Folder, stepId: string, choice: 'before' | 'after') => { reason: string; refusal?: unknown }
  >({ tab: true }),
  'agent:historySteps': call<(project: Folder) => unknown>({ tab: true }),
  'agent:jobs': call<(project: Folder) => unknown>({ tab: true }),
  'agent:models': call<(engine: string) => unknown>({ tab: true }),
  'agent:newChat': call<(project: Folder) => unknown>({ tab: true }),
  'agent:chosen': event<unknown>({ tab: true }),
  'agent:externalSession': event<{ state: unknown; projectPath: Folder }>({ tab: true }),
  'agent:historyChanged': event<{ projectPath: Folder }>({ tab: true }),
  'agent:jobEvent': event<{ type: 'job'; job: unknown }>({ tab: true }),
  'agent:setup-confirmed': event<unknown>({ tab: true }),
  'agent:setup-slow': event<unknown>({ tab: true }),
  'agent:openChatOffer': call<(jobId: string) => unknown>({ tab: true }),
  'agent:openSignInPage': call<() => boolean>({ tab: true }),
  'agent:openTerminal': call<() => boolean>(),
  'agent:pasteSignInCode': call<(code: string) => unknown>({ tab: true }),
  'agent:promote': call<(jobId: string) => unknown>({ tab: true }),
  'agent:recheck': call<(options?: unknown) => { rows: unknown }>({ tab: true }),
  'agent:redo': call<(jobId: string) => { reason: string }>({ tab: true }),
  'agent:reinstall': call<() => boolean>({ tab: true }),
  'agent:remove-custom': call<(id: string) => boolean>({ tab: true }),
  'agent:requestsUnasked': call<() => boolean>({ tab: true }),
  'agent:retryCodexSignIn': call<() => void>({ tab: true }),
  'agent:run': call<
    (project: Folder, instruction: string, engine: string, target: unknown, options: unknown) => string
  >({ tab: true }),
  'agent:savePageSkill': call<(project: Folder, pagePath: string, name: string, engine: string) => void>(),
  'agent:selectChat': call<(project: Folder, chatId: string) => unknown>({ tab: true }),
  'agent:setAccess': call<(choice: string) => unknown>({ tab: true }),
  'agent:setBilling': call<(engine: string, choice: string, key?: string) => unknown>(),
  'agent:setRequestsUnasked': call<(on: boolean) => unknown>(),
  'agent:setSkill': call<(project: Folder, skillId: string, on: boolean, engine?: string) => void>({ tab: true }),
  'agent:setup': call<(step: string) => { ok: boolean; cancelled: unknown; message: unknown; command: unknown }>(),
  'agent:setupJoin': call<(step: string) => unknown>({ tab: true }),
  'agent:setupRunning': call<() => unknown>({ tab: true }),
  'agent:signInCode': call<() => { code: unknown; url: string } | null>({ tab: true }),
  'agent:signInLink': call<() => unknown>({ tab: true }),
  'agent:skill': call<(id: string, engine: string) => { text: string; files: unknown; more: unknown } | null>({
    tab: true,
  }),
  'agent:skills': call<(project: Folder, engine?: string) => unknown>({ tab: true }),
  'agent:startPlan': call<(jobId: string, project: Folder, names?: unknown) => unknown>({ tab: true }),
  'agent:steer': call<(jobId: string, text: string, details?: unknown, pick?: unknown, mode?: string) => unknown>({
    tab: true,
  }),
  'agent:stepHistory': call<
    (project: Folder, choice: 'undo' | 'redo') => { ok: boolean; files: unknown; reason: string }
  >({ tab: true }),
  'agent:stepStill': call<(project: Folder, stepId: string, choice: 'before' | 'after', seconds: Seconds) => unknown>({
    tab: true,
  }),
  'agent:switchAccount': call<(engine: string, accountId: string) => void>({ tab: true }),
  'agent:tryPlugin': call<(jobId: string) => string>({ tab: true }),
  'agent:undo': call<(jobId: string) => { reason: string; undone?: unknown }>({ tab: true }),
  'agent:undoChange': call<(project: Folder, historyEntryId: string) => { reason: string }>({ tab: true }),
  'agent:undoLastRun': call<(project: Folder) => { reason: string }>(),
  'agent:undoReference': call<(jobId: string, folder: string) => { reason: string }>({ tab: true }),
  'agent:unqueue': call<(jobId: string) => unknown>({ tab: true }),
  'agent:updateAgent': call<(engine: string) => { ok: boolean; version: unknown; kind: unknown; command?: unknown }>({
    tab: true,
  }),
  'agent:updateOffer': call<(engine: string) => { state: unknown; version: { behind: unknown } }>({ tab: true }),
  'agent:usageLimits': call<() => { engine: { windows: unknown; hitResetsAt: unknown; hitWindow?: unknown } }>({
    tab: true,
  }),
};
