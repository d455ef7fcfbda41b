import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import { systemWords } from '../../frame/platform.ts';
import { agentRowView, type AgentAction } from '../agents/agentRowView.ts';

export type SetupAction =
  | 'turnOnNotice'
  | 'openNoticeSettings'
  | 'testNotice'
  | 'guideOn'
  | 'guideOff'
  | 'checkAgents'
  | 'addFolder'
  | 'openChatApps';

export interface SetupRow {
  id: string;
  name: string;
  line: string;
  /** Work waits for it. */
  needs?: boolean;
  isOn?: boolean;
  /** The action stands beside the mark that it is on, not behind it. */
  besideOn?: true;
  /** Of the action; none where there is nothing to press. */
  label?: string;
  action: SetupAction;
  /** Why an agent does not start. */
  detail?: string | undefined;
  agent?: EngineRow;
  /** What the app does for an agent that is not ready. */
  setup?: AgentAction | undefined;
  /** What the person can do for it, where the app cannot. */
  getIt?: AgentAction[];
}

interface SetupFacts {
  /** Nothing where the page cannot ask for notices. */
  notices: 'shown' | 'refused' | 'unasked' | 'unknown' | undefined;
  /** Whether Zibbo comes to the desktop; nothing where he cannot. */
  guide: boolean | undefined;
  agents: readonly EngineRow[];
  access: 'auto' | 'full' | undefined;
  /** Whether every usual folder has been looked through; nothing while that is not known. */
  foldersSearched: boolean | undefined;
  /** How many chat apps are connected; nothing while that is not known. */
  chatApps: number | undefined;
}

export function setupRows({ access, agents, chatApps, foldersSearched, guide, notices }: SetupFacts): SetupRow[] {
  // Whoever works with another agent is not told for ever to set this one up.
  const canWork = agents.some(({ state }) => state === 'ready');
  return [
    ...(notices ? [noticeRow(notices)] : []),
    ...(guide === undefined ? [] : [guideRow(guide)]),
    ...agents.map((row) => agentRow(row, access, canWork)),
    {
      id: 'folders',
      name: 'Project folders',
      line: 'Find projects in Documents, Desktop and Downloads',
      isOn: foldersSearched === true,
      ...(foldersSearched !== true && { label: 'Allow' }),
      action: 'addFolder',
    },
    ...(chatApps === undefined
      ? []
      : [
          {
            id: 'chat-apps',
            name: 'Chat apps',
            line: chatApps > 0 ? `${chatApps} can ask Vantora for films` : 'Ask for films where you already chat',
            isOn: chatApps > 0,
            label: chatApps > 0 ? 'Change' : 'Connect',
            action: 'openChatApps' as const,
          },
        ]),
  ];
}

function guideRow(isOn: boolean): SetupRow {
  const row = { id: 'guide', name: 'Zibbo on your desktop', line: 'See what your agent is doing' };
  return isOn
    ? { ...row, isOn, label: 'Turn off', action: 'guideOff' }
    : { ...row, label: 'Turn on', action: 'guideOn' };
}

function noticeRow(notices: NonNullable<SetupFacts['notices']>): SetupRow {
  const row = { id: 'notifications', name: 'Notifications', besideOn: true } as const;
  const line = 'Know when a video is ready';
  if (notices === 'refused') {
    // Not every system has a page for it that the app could open.
    const way = systemWords.noticeSettings
      ? ({ label: 'Turn on', action: 'openNoticeSettings' } as const)
      : ({ label: 'Send a test', action: 'testNotice' } as const);
    return { ...row, line: systemWords.noticeOff, needs: true, ...way };
  }
  if (notices === 'shown') return { ...row, line, isOn: true, label: 'Send a test', action: 'testNotice' };
  return { ...row, line, label: 'Turn on', action: 'turnOnNotice' };
}

const accessLabels = { auto: 'Auto', full: 'Full access' };

function agentRow(agent: EngineRow, access: SetupFacts['access'], canWork: boolean): SetupRow {
  const { id, label: name, plan, state, version, whyFullAccess, needsFullAccess } = agent;
  const { actions, detail, line, status } = agentRowView(agent);
  if (status === 'Ready' && state !== 'could-not-check') {
    const isAlwaysFull = needsFullAccess || whyFullAccess;
    const parts = [version && `v${version}`, plan, !isAlwaysFull && access && accessLabels[access]];
    return { id, name, line: parts.filter(Boolean).join(' · '), isOn: true, action: 'checkAgents', agent };
  }
  const setup = actions.find(({ kind }) => kind === 'setup' || kind === 'update');
  const getIt = actions.filter(({ kind }) => kind === 'copy' || kind === 'docs');
  const needs = id === 'claude' && state !== 'checking' && !canWork;
  return {
    id,
    name,
    line: detail ? status : line,
    detail,
    needs,
    label: 'Check again',
    action: 'checkAgents',
    agent,
    setup,
    getIt,
  };
}
