import type {
  EngineModel,
  EnginePick,
  EngineRow,
  EngineUsage,
  ExternalSession,
  SetupResult,
  SkillRow,
} from '../../agents/engineList.ts';
import type { Outcome } from '../../answers.ts';
import type { ChatState } from '../../chat/chatState.ts';
import type { CanStep, HistoryRow, StepAnswer } from '../../history/historyStep.ts';
import type { AgentJob, JobEvent } from '../../runs/agentJob.ts';
import type { RequestDetails } from '../../runs/requestDetails.ts';
import type { Answers } from '../../runs/question.ts';
import type { RequestTarget } from '../../stage/requestTarget.ts';
import type { Folder, Seconds } from '../../units.ts';
import { call, event } from '../entry.ts';

type Engine = string;
type Side = 'before' | 'after';

export const agentBridge = {
  // Requests
  'agent:run': call<
    (
      project: Folder,
      instruction: string,
      engine: Engine,
      target: RequestTarget | null,
      details: RequestDetails,
    ) => string
  >({ tab: true }),
  'agent:jobs': call<(project: Folder) => AgentJob[]>({ tab: true }),
  'agent:jobEvent': event<JobEvent>({ tab: true }),
  /** Null: the job takes no correction; send it as a request behind the job. */
  'agent:steer': call<
    (
      jobId: string,
      text: string,
      details?: RequestDetails,
      pick?: EnginePick,
      mode?: 'queue' | 'restart',
    ) => string | null
  >({ tab: true }),
  'agent:answer': call<(jobId: string, questionId: string, answers: Answers) => boolean>({ tab: true }),
  'agent:cancel': call<(jobId: string) => boolean>({ tab: true }),
  'agent:promote': call<(jobId: string) => boolean>({ tab: true }),
  'agent:unqueue': call<(jobId: string) => boolean>({ tab: true }),
  /** A request that a usage limit holds back stays as it is, and does not go again. */
  'agent:cancelHeld': call<(jobId: string) => boolean>({ tab: true }),
  'agent:closeHoldingPreview': call<(jobId: string) => 'closed' | 'failed' | 'gone'>({ tab: true }),
  'agent:startPlan': call<
    (jobId: string, project: Folder, names?: string[]) => { name: string; projectPath: Folder; jobId: string }[]
  >({ tab: true }),
  'agent:openChatOffer': call<(jobId: string) => ChatState>({ tab: true }),
  'agent:tryPlugin': call<(jobId: string) => string>({ tab: true }),
  'agent:savePageSkill': call<(project: Folder, page: string, name: string, engine: Engine) => void>(),

  // Chats of a project
  'agent:chatState': call<(project: Folder) => ChatState>({ tab: true }),
  'agent:newChat': call<(project: Folder) => ChatState>({ tab: true }),
  /** A copy of the current chat goes on as a new one, under `id` where one is given. */
  'agent:forkChat': call<(project: Folder, id?: string) => ChatState>({ tab: true }),
  /** Null: the first chat. */
  'agent:selectChat': call<(project: Folder, chatId: string | null) => ChatState>({ tab: true }),

  // History
  /** `off`: why the project's history does not open, as a sentence. */
  'agent:canStep': call<(project: Folder) => CanStep | null>({ tab: true }),
  'agent:stepHistory': call<(project: Folder, direction: 'undo' | 'redo') => StepAnswer>({ tab: true }),
  'agent:goToStep': call<(project: Folder, stepId: string, side: Side) => StepAnswer>({ tab: true }),
  'agent:historySteps': call<(project: Folder) => HistoryRow[]>({ tab: true }),
  'agent:historyChanged': event<{ projectPath: Folder }>({ tab: true }),
  /** Address of a picture. */
  'agent:stepStill': call<(project: Folder, stepId: string, side: Side, at: Seconds) => string | null>({ tab: true }),
  'agent:undo': call<(jobId: string) => StepAnswer>({ tab: true }),
  'agent:redo': call<(jobId: string) => StepAnswer>({ tab: true }),
  'agent:undoChange': call<(project: Folder, historyEntryId: string) => StepAnswer>({ tab: true }),
  'agent:undoLastRun': call<(project: Folder) => StepAnswer>(),
  'agent:undoReference': call<(jobId: string, folder: Folder) => Outcome>({ tab: true }),

  // Engines
  /** `atOnce`: those that are plainly there, before any of them has been asked. */
  'agent:engines': call<
    (options?: { atOnce?: boolean; fresh?: boolean; projectPath?: Folder }) => { rows: EngineRow[] }
  >({ tab: true }),
  'agent:recheck': call<(options?: { fresh?: boolean; projectPath?: Folder }) => { rows: EngineRow[] }>({ tab: true }),
  'agent:models': call<(engine: Engine) => EngineModel[]>({ tab: true }),
  'agent:choose-engine': call<
    (
      engine: Engine,
      place: string,
      pick?: EnginePick,
      options?: { fromBrowser?: boolean; projectPath?: Folder },
    ) => void
  >({ tab: true }),
  'agent:chosen': event<Engine>({ tab: true }),
  /** What was answered from memory is otherwise now: the models of this agent, or without one the list of agents. */
  'agent:listChanged': event<Engine | null>({ tab: true }),
  'agent:add-custom':
    call<(engine: { label: string; command: string; args: string[] | string }) => Outcome<{ id: string }>>(),
  'agent:remove-custom': call<(id: string) => boolean>({ tab: true }),
  'agent:reinstall': call<() => boolean>({ tab: true }),
  'agent:updateAgent': call<
    (
      engine: Engine,
    ) =>
      | { ok: true; version: string; already?: boolean }
      | { ok: false; kind: string; message?: string; command?: string }
  >({ tab: true }),
  'agent:updateOffer': call<(engine: Engine) => { state: string; version?: { behind: boolean; latest?: string } }>({
    tab: true,
  }),
  'agent:usageLimits': call<() => Record<Engine, EngineUsage>>({ tab: true }),

  // Installing and signing in
  'agent:setup': call<(step: string) => SetupResult>({ tab: true }),
  'agent:setupJoin': call<(step: string) => SetupResult>({ tab: true }),
  'agent:setupRunning': call<() => string | null>({ tab: true }),
  'agent:cancelSetup': call<() => void>({ tab: true }),
  'agent:setup-confirmed': event<{ step: string }>({ tab: true }),
  'agent:setup-slow': event<{ step: string; slow: boolean }>({ tab: true }),
  'agent:signInCode': call<() => { code: string; url: string } | null>({ tab: true }),
  'agent:signInLink': call<() => string | null>({ tab: true }),
  /** "earlier": the code belongs to an earlier sign-in than the one that runs. */
  'agent:pasteSignInCode': call<(code: string) => 'taken' | 'earlier' | 'none'>({ tab: true }),
  'agent:openSignInPage': call<() => boolean>({ tab: true }),
  'agent:openTerminal': call<() => boolean>(),
  'agent:retryCodexSignIn': call<() => void>({ tab: true }),
  'agent:beginAddAccount': call<(engine: Engine) => void>({ tab: true }),
  'agent:finishAddAccount': call<(engine: Engine, added: boolean) => void>({ tab: true }),
  'agent:switchAccount': call<(engine: Engine, accountId: string) => void>({ tab: true }),
  /** Answers the choice before; null when the person declined. */
  'agent:setBilling': call<(engine: Engine, choice: string, key?: string) => string | null>(),

  // What agents may do
  'agent:access': call<() => 'auto' | 'full'>({ tab: true }),
  'agent:setAccess': call<(choice: 'auto' | 'full') => 'auto' | 'full'>({ tab: true }),
  'agent:requestsUnasked': call<() => boolean>({ tab: true }),
  'agent:setRequestsUnasked': call<(on: boolean) => boolean>(),
  'agent:forgetGitFolders': call<() => { forgotten: number }>({ tab: true }),
  'agent:skills': call<
    (
      project: Folder | null,
      engine?: Engine,
    ) => { formats: SkillRow[]; workflows: SkillRow[]; yours: SkillRow[]; app: string[]; appState: 'ready' | 'failed' }
  >({ tab: true }),
  'agent:skill': call<(id: string, engine: Engine) => { text: string; files: string[]; more: boolean } | null>({
    tab: true,
  }),
  'agent:setSkill': call<(project: Folder, skillId: string, on: boolean, engine?: Engine) => void>({ tab: true }),

  // Other programs in the open project
  'agent:external-start': call<(project: Folder) => ExternalSession>({ tab: true }),
  'agent:external-stop': call<() => boolean>({ tab: true }),
  'agent:externalSession': event<ExternalSession>({ tab: true }),
};
