/*
 * Chooses the title, sign, menu and content of the sync panel from the sync status. Short panels
 * are built in place; the longer ones come from other components and functions, and their buttons
 * call the actions passed through. `me` goes to senderOf, which settles whether a version came
 * from the person, from someone with a name or from someone unknown. The result depends on the
 * arguments alone, so a new status simply gives a new panel.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { SyncStatus } from '@vantora/studio-contracts/sync/syncStatus.ts';
import { systemWords } from '../../frame/platform.ts';
import { changeCount } from '../syncWords.ts';
import { senderOf, senderWords, sentAgo } from '../versionSender.ts';
import { BothChanged } from './BothChanged.tsx';
import { offPanel } from './offPanel.tsx';
import { CheckAgain, Say, StepButton } from './PanelParts.tsx';
import { SendChanges } from './SendChanges.tsx';
import { StartSync } from './StartSync.tsx';
import type { SyncActions, SyncPanel } from './syncActions.ts';
import { Failed } from './trouble.tsx';
import { workingPanel } from './workingPanel.tsx';

export function syncPanelOf(status: SyncStatus, actions: SyncActions, me: string | undefined): SyncPanel {
  switch (status.at) {
    // A panel must have a title and a sign, so even this state gives both; it has no content.
    case 'hidden':
      return { title: 'Sync', sign: { icon: 'cloud' } };
    case 'not-synced':
      return { title: 'Sync this project', sign: { icon: 'laptop' }, content: <StartSync actions={actions} /> };
    case 'up-to-date':
      return {
        title: 'Up to date',
        sign: { icon: 'cloudCheck' },
        more: 'all',
        content: (
          <>
            <Say>
              Nothing to send or get. Vantora looks for new versions when you open this project, after it sends or gets,
              and when you press Check again.
            </Say>
            <CheckAgain actions={actions} />
          </>
        ),
      };
    case 'changes-to-send':
      return {
        title: 'Send your changes',
        sign: { icon: 'cloudUp' },
        more: 'all',
        content: <SendChanges actions={actions} changes={status.changes} />,
      };
    case 'update-available':
      return updatePanel(status, actions, me);
    case 'both-changed': {
      // Without a latest version there is nobody to name, so the sender is “someone”. The const
      // assertion keeps that a literal type, which the lookup in titles needs.
      const sender = status.latest ? senderOf(status.latest, me) : ({ at: 'someone' } as const);
      // All three titles are built before one is picked, so senderWords is called here for unnamed
      // senders too.
      const titles = {
        named: `${senderWords(sender).who} changed it too`,
        you: 'You changed it elsewhere too',
        someone: 'Someone changed it too',
      };
      return {
        title: titles[sender.at],
        sign: { icon: 'compare', tone: 'waiting' },
        more: 'all',
        content: <BothChanged actions={actions} status={status} me={me} />,
      };
    }
    case 'offline': {
      // Missing changes and a count of 0 are treated alike: the panel then has no `detail` at all,
      // instead of one that says nothing is waiting.
      const waiting = status.changes?.count ? status.changes : null;
      return {
        title: 'You’re offline',
        ...(waiting && { detail: `${changeCount(waiting)} waiting` }),
        sign: { icon: 'cloudOff' },
        content: (
          <>
            <Say>Your work is safe on this {systemWords.computer}. Sync when you’re back online.</Say>
            <CheckAgain actions={actions} />
          </>
        ),
      };
    }
    case 'failed':
      return {
        title: 'Sync didn’t finish',
        sign: { icon: 'warn', tone: 'failed' },
        more: 'all',
        content: <Failed actions={actions} failure={status.failure} />,
      };
    case 'off':
      return offPanel(status, actions);
    // Takes the states without a case above. One added to SyncStatus later lands in workingPanel
    // too, unless it gets its own case here.
    default:
      return workingPanel(status, actions);
  }
}

/**
 * The text promises that there are no unsent changes. Changes on both sides have a status of their
 * own, both-changed, with a different panel.
 */
function updatePanel(
  { latest }: Extract<SyncStatus, { at: 'update-available' }>,
  actions: SyncActions,
  me: string | undefined,
): SyncPanel {
  const sender = senderOf(latest, me);
  const { theirs, who } = senderWords(sender);
  // Title and button words are picked together by sender.at, so they can't disagree about who sent
  // the version.
  const words = {
    named: { title: `${who} sent a version`, get: `Get ${theirs} version` },
    you: { title: 'You sent a version', get: 'Get your version' },
    someone: { title: 'Someone in this workspace sent a version', get: 'Get the new version' },
  }[sender.at];
  // `detail` joins only the parts that apply: one's own version gives “From your other computer ·
  // ” and the time, another's just the time. Only a named sender can stand as a person in the
  // sign; the others get an icon.
  return {
    title: words.title,
    detail: [sender.at === 'you' && 'From your other computer', sentAgo(latest)].filter(Boolean).join(' · '),
    sign: sender.at === 'named' ? { person: sender.name } : { icon: sender.at === 'you' ? 'laptop' : 'person' },
    more: 'all',
    content: (
      <>
        {latest.summary && <p className="mb-2 text-body leading-[21px] wrap-anywhere">{latest.summary}</p>}
        <Say>You have no unsent changes, so this only brings your copy up to date.</Say>
        <StepButton actions={actions} icon={<Icon name="cloudDown" size={15} />} onClick={actions.get}>
          <span className="truncate">{words.get}</span>
        </StepButton>
      </>
    ),
  };
}
